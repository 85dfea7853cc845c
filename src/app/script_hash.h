// Which of the script bundles holds a script: the loader and the producer of the bundles must agree on it for ever.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace app {

inline constexpr int LuaABCount = 13;
inline constexpr const char* ScrambledMark = "de";  // the asset that tells a scrambled bundle
inline constexpr const char* SchemaBundle = "Vesk/PB/pb";
inline constexpr const char* SchemaAsset = "proto.pb";

std::string LuaBundlePath(int index);
std::string LuaModuleBundlePath(std::string_view module);

// "Game/UI/Login.lua" is the asset "game.ui.login".
std::string LuaAssetName(std::string_view luaModule);

// The script's directory as written, four levels at most.
std::string GetHashSrcPath(std::string_view relativeFilePath);
int32_t HashText(std::string_view text);
int32_t GetHashCode(std::string_view text, int32_t salt);
int LuaBundleIndex(std::string_view luaModule);

}  // namespace app
