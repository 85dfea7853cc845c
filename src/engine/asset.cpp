#include "engine/asset.h"

#include <cstring>
#include <unordered_map>

#include "engine/animation/animator.h"
#include "engine/animation/clip.h"
#include "engine/animation/particle_system.h"
#include "engine/asset_bundle.h"
#include "engine/collider.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/renderer.h"
#include "engine/graphics/sprite.h"
#include "engine/parts.h"
#include "engine/player.h"
#include "engine/polygon_collider_2d.h"
#include "engine/prefab.h"
#include "engine/ui/font.h"
#include "engine/ui/ui.h"
#include "engine/video_player.h"

namespace engine {

Shader* Shader::Find(std::string_view name) {
  const auto& assets = Part<Assets>()._assets;
  for (auto asset = assets.rbegin(); asset != assets.rend(); ++asset)
    if (auto* shader = dynamic_cast<Shader*>(asset->second.get()); shader && shader->Name() == name) return shader;
  return nullptr;
}

Assets::Assets() { RegisterComponents(); }

void Assets::RegisterComponents() {
  ComponentType::Register<Animation>("Animation");
  ComponentType::Register<Animator>("Animator");
  ComponentType::Register<AssetList>("AssetList");
  ComponentType::Register<BoxCollider>("BoxCollider");
  ComponentType::Register<Camera>("Camera");
  ComponentType::Register<LineRenderer>("LineRenderer");
  ComponentType::Register<MeshCollider>("MeshCollider");
  ComponentType::Register<MeshFilter>("MeshFilter");
  ComponentType::Register<MeshRenderer>("MeshRenderer");
  ComponentType::Register<ParticleSystem>("ParticleSystem");
  ComponentType::Register<PolygonCollider2D>("PolygonCollider2D");
  ComponentType::Register<Rigidbody>("Rigidbody");
  ComponentType::Register<SphereCollider>("SphereCollider");
  ComponentType::Register<SpriteRenderer>("SpriteRenderer");
  ComponentType::Register<Transform>("Transform");
  ComponentType::Register<UiParticle>("UIParticle");
  ComponentType::Register<VideoPlayer>("VideoPlayer");
  RegisterUi();
}

Assets::~Assets() {
  _bundles.clear();
  _assets.clear();
}

std::map<std::string, Assets::Maker, std::less<>>& Assets::Kinds() {
  static std::map<std::string, Maker, std::less<>> kinds = [] {
    const auto kind = []<class T>(std::type_identity<T>) {
      return std::pair<const std::string, Maker>(T::KindName, [] { return std::unique_ptr<Asset>(std::make_unique<T>()); });
    };
    return std::map<std::string, Maker, std::less<>>{
        kind(std::type_identity<TextAsset>()), kind(std::type_identity<Texture>()), kind(std::type_identity<Sprite>()),
        kind(std::type_identity<Shader>()), kind(std::type_identity<Material>()), kind(std::type_identity<Mesh>()),
        kind(std::type_identity<Prefab>()),
        kind(std::type_identity<Font>()), kind(std::type_identity<AnimationClip>())};
  }();
  return kinds;
}

void Assets::Adopt(std::unique_ptr<Asset> asset) {
  const int id = asset->Served().InstanceId();
  Part<Assets>()._assets.emplace(id, std::move(asset));
}

std::unique_ptr<Asset> Assets::Take(Object& served) {
  auto node = _assets.extract(served.InstanceId());
  if (node.empty()) return nullptr;
  node.mapped()->Forget();
  return std::move(node.mapped());
}

AsyncOperationPtr Assets::UnloadUnused() {
  struct Unload final : AsyncOperation {
    bool Poll() override {
      Part<Assets>().FreeUnused();
      return true;
    }
  };
  auto unload = std::make_shared<Unload>();
  Player::Current().Run(unload);
  return unload;
}

// Assets hold assets, in circles too, and the parts of a prefab hold each other. So count what each asset's fields hold:
// one with more holders than that is held from outside, and keeps all that it names.
void Assets::FreeUnused() {
  struct Node {
    int id;
    Asset* asset;
    int64_t outsideHolders = 0;
    std::vector<size_t> names;
    bool used = false;
  };
  struct Names final : RefCodec {
    Object* Read(const Json&) override { return nullptr; }
    Json Write(Object* object, JsonAllocator&) override {
      if (object) objects.push_back(object);
      return {};
    }
    std::vector<Object*> objects;
  };

  const auto root = [](Asset& asset) { return dynamic_cast<const GameObject*>(&asset.Served()); };
  std::vector<Node> nodes;
  std::unordered_map<const Object*, size_t> nodeOf;
  for (const auto& [id, asset] : _assets) {
    Node node{id, asset.get()};
    const auto add = [&](const Object& part) {
      nodeOf[&part] = nodes.size();
      node.outsideHolders += part.Holders();
    };
    add(*asset);
    if (const GameObject* tree = root(*asset))
      tree->Visit([&](const GameObject& object) {
        add(object);
        for (const auto& component : object.Components()) add(*component);
      });
    nodes.push_back(std::move(node));
  }
  for (Node& node : nodes) {
    JsonDocument scratch;
    Names names;
    if (const GameObject* tree = root(*node.asset))
      tree->Visit([&](const GameObject& object) {
        for (const auto& component : object.Components())
          component->Type().save(*component, scratch.GetAllocator(), names);
      });
    else if (node.asset->HoldsOthers())
      node.asset->Save(scratch.GetAllocator(), names);
    for (const Object* object : names.objects)
      if (const auto named = nodeOf.find(object); named != nodeOf.end()) {
        node.names.push_back(named->second);
        --nodes[named->second].outsideHolders;
      }
  }

  std::vector<size_t> toVisit;
  const auto use = [&](size_t index) {
    if (!std::exchange(nodes[index].used, true)) toVisit.push_back(index);
  };
  for (size_t i = 0; i < nodes.size(); ++i)
    if (nodes[i].outsideHolders > 0) use(i);
  while (!toVisit.empty()) {
    const size_t index = toVisit.back();
    toVisit.pop_back();
    for (const size_t named : nodes[index].names) use(named);
  }

  std::vector<std::unique_ptr<Asset>> unused;
  for (const Node& node : nodes)
    if (!node.used) unused.push_back(std::move(_assets.extract(node.id).mapped()));
}

}  // namespace engine
