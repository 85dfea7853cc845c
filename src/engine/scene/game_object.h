// A named place in the scene: components, children, a layer, an on/off switch. Made by `GameObject::Create` or by
// `Instantiate`; owned by its parent or by the scene.
#pragma once

#include <concepts>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/engine_fwd.h"
#include "engine/scene/component_type.h"
#include "engine/scene/transform.h"

namespace engine {

class GameObject : public NamedObject {
 public:
  // A root of the active scene, or below `parent`; switched on.
  static GameObject& Create(std::string name, Transform* parent = nullptr);
  // Outside every scene: no hook runs, nothing finds it. Prefabs are such trees; the caller owns it.
  static std::unique_ptr<GameObject> CreateTemplate(std::string name);
  ~GameObject() override;

  // Copies a game object with all below it, from a scene or a template. References inside the tree point into the
  // copy, others stay. The copy is named after the original with "(Clone)" behind.
  static GameObject& Instantiate(const GameObject& original, Transform* parent = nullptr);

  // At the end of the frame; until then the object counts as alive.
  static void Destroy(Object* object);
  // Whether it goes then, by itself or with an object around it.
  static bool IsDoomed(const Object& object);
  // Before the call returns. Hooks run, then every Ref reads as missing.
  static void DestroyNow(Object* object);

  // `prepare` sets fields before any hook runs.
  template <std::derived_from<Component> T>
  T& AddComponent(const std::function<void(T&)>& prepare = {}) {
    auto component = std::make_unique<T>();
    T& added = *component;
    Attach(std::move(component), ComponentType::Of<T>());
    if (prepare) prepare(added);
    Awaken(added);
    return added;
  }
  // By the registered name; null and an error line for an unknown one.
  Component* AddComponent(std::string_view typeName);

  // By class or base class, in order of addition.
  template <class T>
  T* GetComponent() const {
    for (const auto& component : _components)
      if (T* found = ComponentCast<T>(component.get())) return found;
    return nullptr;
  }
  template <class T>
  std::vector<T*> GetComponents() const {
    std::vector<T*> found;
    Collect(found);
    return found;
  }
  // By the registered name, or that of a base class.
  Component* GetComponent(std::string_view typeName) const;

  // This object, then downward in hierarchy order. Inactive objects only when asked.
  template <class T>
  std::vector<T*> GetComponentsInChildren(bool includeInactive = false) const {
    std::vector<T*> found;
    Visit([&](const GameObject& object) { object.Collect(found); }, includeInactive);
    return found;
  }
  template <class T>
  T* GetComponentInChildren(bool includeInactive = false) const {
    if (!includeInactive && !CountsAsActive()) return nullptr;
    if (T* found = GetComponent<T>()) return found;
    for (const auto& child : _children)
      if (T* found = child->GetComponentInChildren<T>(includeInactive)) return found;
    return nullptr;
  }
  // This object, then upward.
  template <class T>
  T* GetComponentInParent() const {
    for (const GameObject* object = this; object; object = object->ParentObject())
      if (T* found = object->GetComponent<T>()) return found;
    return nullptr;
  }

  Transform& GetTransform() const { return *_transform; }
  const std::vector<std::unique_ptr<Component>>& Components() const { return _components; }

  const bool& ActiveSelf() const { return _activeSelf; }
  bool ActiveInHierarchy() const { return _activeInHierarchy; }
  void SetActive(bool active);

  int Layer() const { return _layer; }
  void SetLayer(int layer) { _layer = int8_t(layer & 31); }

  // Null in a template.
  Scene* GetScene() const { return _transform->Root().Owner()._scene; }
  // Moves it, with all below it, to the roots of the persistent scene.
  void DontDestroyOnLoad();
  bool IsPersistent() const;
  bool IsTemplate() const { return _isTemplate; }

  // Calls each component of this object, whatever the calls do to them.
  void ForEachComponent(const std::function<void(Component&)>& call);
  // To every component of this object; false when none understood it.
  bool SendMessage(std::string_view message, std::string_view text = {});

  // This object and all below it, parents first.
  void Visit(const std::function<void(const GameObject&)>& visitor, bool includeInactive = true) const;

 private:
  friend class Transform;
  friend class Component;
  friend class Player;
  friend class Scenes;
  explicit GameObject(std::string name, bool isTemplate);

  template <class T>
  void Collect(std::vector<T*>& found) const {
    for (const auto& component : _components)
      if (T* match = ComponentCast<T>(component.get())) found.push_back(match);
  }
  GameObject* ParentObject() const;
  // A second transform takes the place of the first.
  void Attach(std::unique_ptr<Component> component, const ComponentType& type);
  void ReplaceTransform(Transform& next);
  void Awaken(Component& component);
  static GameObject& Place(std::unique_ptr<GameObject> object, Transform* parent);
  void RefreshActivity();
  // Whether anybody in it has to be told.
  bool MarkActive(bool active);
  void TellActive();
  // Inside a template all that is switched on counts.
  bool CountsAsActive() const { return _isTemplate ? _activeSelf : _activeInHierarchy; }
  // Last hooks, then every Ref into the tree reads as missing; the owner still has to let go.
  void End();

  // In this order, as whole trees are switched on and off: what that reads and writes lies together.
  int8_t _layer = 0;
  bool _activeSelf = true, _activeInHierarchy = false, _isTemplate = false, _dying = false;
  bool _toldActive = false;  // as long as it differs, the tree has to be told
  std::vector<std::unique_ptr<GameObject>> _children;
  std::vector<std::unique_ptr<Component>> _components;
  Transform* _transform = nullptr;
  Scene* _scene = nullptr;  // where it is a root; means nothing below another
};

}  // namespace engine
