// Turns the folder "assets" of a game into bundles: `PackGame` calls it. Each file is a resource by its path without
// the extension: "assets/ui/frame.png" is "ui/frame".
//
//   *.png, *.jpg   a texture, and a sprite of the whole of it
//   *.prefab       a prefab as written by hand, see engine/content/prefab_text.h
//   *.asset        an animation, a step of motion graphics or another asset made of fields, written likewise
//   *.ttf, *.otf   a font
//   *.mp4, *.m4v   a file as it is, which players open by its whole name
//   others         their bytes
//
// "ui/login.frame.png" is a part of the resource "ui/login": it lies in the same bundle, and prefabs call it
// "ui/login/frame".
// "ui/frame@hd.png" is "ui/frame" for devices with better graphics: they get a bundle of their own, "ui/frame.hd".
// An Image of the type "Sliced" stretches only the rows and columns in the middle of a picture that are all alike.
//
// The folder "FMOD" is left out: sound_packer.h makes banks of it.
// Pictures in a folder below "UI/Atlas/Asset", and sprites that are written as *.asset, are those of an atlas: one
// bundle that `SpriteManagerII` knows by the folder's path from there. What prefabs refer to is noted in the dependency
// table.
#pragma once

#include <filesystem>
#include <vector>

namespace app {

// A file of a later folder takes the place of the same resource from earlier ones. Throws PackError.
void PackContent(const std::vector<std::filesystem::path>& folders, const std::filesystem::path& package);

}  // namespace app
