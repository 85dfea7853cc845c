// A tree of game objects kept as content. Who loads it gets the root object, which stands in no scene;
// `GameObject::Instantiate` makes living copies of it.
#pragma once

#include <memory>
#include <vector>

#include "engine/scene/asset.h"
#include "engine/scene/game_object.h"

namespace engine {

class Prefab : public Asset {
 public:
  static constexpr const char* KindName = "prefab";
  Prefab() : Prefab(GameObject::CreateTemplate({})) {}
  explicit Prefab(std::unique_ptr<GameObject> root) : _root(std::move(root)) {}

  GameObject& Root() const { return *_root; }
  Object& Served() override { return *_root; }
  // The root's name is the prefab's.
  const std::string& Name() const override { return _root->Name(); }
  void SetName(std::string name) override { _root->SetName(std::move(name)); }

  std::string_view Kind() const override { return KindName; }
  Json Save(JsonAllocator& allocator, RefCodec& refs) const override { return Save(*_root, allocator, refs); }
  bool Read(const Json& fields, const Blob& data) override;
  void Link(const Json& fields, RefCodec& refs) override;

  // The form of `Save` for any tree, living ones included.
  static Json Save(const GameObject& root, JsonAllocator& allocator, RefCodec& refs);

 private:
  std::unique_ptr<GameObject> _root;
  // While it loads: the components by their places in the file; null for types that this build doesn't know.
  std::vector<std::vector<Component*>> _parts;
};

}  // namespace engine
