// Makes asset bundles: for the pack command, the sample and every test that needs content.
//
//   BundleWriter("fx/spark")
//       .Texture("glow", picture)
//       .Prefab("spark", [](GameObject& root) { root.AddComponent<Spark>(); })
//       .Save(folder / "fx/spark.ab");
//
// Assets keep their order, so the last one is the main asset. Prefabs may refer to anything in this bundle and in those
// named with `DependsOn`; `Get` finds it. Mistakes of the author, such as a reference to an object that is in no
// bundle, throw std::invalid_argument.
#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/graphics/image.h"
#include "engine/scene/asset.h"
#include "engine/scene/game_object.h"

namespace engine {

class BundleWriter {
 public:
  explicit BundleWriter(std::string id);

  BundleWriter& Text(std::string name, std::string bytes);
  // The bytes of a font file.
  BundleWriter& Font(std::string name, std::string bytes);
  BundleWriter& Texture(std::string name, Image image, bool readable = true);
  // A part of a texture that was added before.
  BundleWriter& Sprite(std::string name, std::string_view texture, Rect rect);
  BundleWriter& Shader(std::string name, std::vector<std::string> passes = {});
  BundleWriter& Prefab(std::string name, const std::function<void(GameObject&)>& build = {});
  // As written by hand, see prefab_text.h. Its references lead to what was added before and to what this bundle depends
  // on.
  BundleWriter& PrefabText(std::string name, const std::string& text);
  // Assets that were added before; an empty name makes an empty entry.
  BundleWriter& List(std::string name, const std::vector<std::string>& assets);
  // Any asset or tree of game objects. It is written as it is when the bundle is, and must live until then.
  BundleWriter& Add(std::string name, Object& object);

  // References to assets of that bundle are allowed; it must live as long as this writer.
  BundleWriter& DependsOn(const BundleWriter& other);

  template <class T = Object>
  T& Get(std::string_view name) const { return dynamic_cast<T&>(Find(name)); }
  // By the asset's name, "logo", or as others say, "ui/common/logo"; the bundle's id alone is its main asset. Null when
  // none of those fits, nor a component of a prefab.
  Object* Find(std::string_view path, RefCodec::Fits fits) const;

  std::string Bytes() const;
  // Makes the folders on the way.
  bool Save(const std::filesystem::path& file, std::string* error = nullptr) const;

 private:
  struct Entry {
    std::string name;
    AnyRef object;
  };
  class References;

  BundleWriter& Own(std::string name, std::unique_ptr<Asset> asset);
  Object& Find(std::string_view name) const;

  std::string _id;
  std::vector<Entry> _entries;
  std::vector<std::unique_ptr<Asset>> _own;
  std::vector<const BundleWriter*> _dependencies;
};

}  // namespace engine
