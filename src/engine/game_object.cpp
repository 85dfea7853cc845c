#include "engine/game_object.h"

#include "engine/console.h"
#include "engine/player.h"

namespace engine {

GameObject::GameObject(std::string name, bool isTemplate) : _isTemplate(isTemplate) {
  SetName(std::move(name));
  auto transform = std::make_unique<Transform>();
  _transform = transform.get();
  Attach(std::move(transform), ComponentType::Of<Transform>());
}

GameObject::~GameObject() = default;

GameObject& GameObject::Create(std::string name, Transform* parent) {
  const bool isTemplate = parent && parent->Owner().IsTemplate();
  std::unique_ptr<GameObject> object(new GameObject(std::move(name), isTemplate));
  GameObject& created = *object;
  created._transform->_parent = parent;
  created._transform->Siblings().push_back(std::move(object));
  created.RefreshActivity(parent ? parent->Owner().ActiveInHierarchy() : true);
  return created;
}

std::unique_ptr<GameObject> GameObject::CreateTemplate(std::string name) {
  return std::unique_ptr<GameObject>(new GameObject(std::move(name), true));
}

GameObject* GameObject::ParentObject() const {
  Transform* parent = _transform->Parent();
  return parent ? &parent->Owner() : nullptr;
}

void GameObject::Attach(std::unique_ptr<Component> component, const ComponentType& type) {
  component->_owner = this;
  component->_type = &type;
  _components.push_back(std::move(component));
}

void GameObject::Awaken(Component& component) {
  if (!_activeInHierarchy) return;
  component.Create();
  component.UpdateActivity(_activeInHierarchy);
}

Component* GameObject::AddComponent(std::string_view typeName) {
  const ComponentType* type = ComponentType::Find(typeName);
  if (!type) {
    Console::Error("no component type \"" + std::string(typeName) + "\"");
    return nullptr;
  }
  auto component = type->make();
  Component& added = *component;
  Attach(std::move(component), *type);
  Awaken(added);
  return &added;
}

Component* GameObject::GetComponent(std::string_view typeName) const {
  for (const auto& component : _components)
    if (component->Type().name == typeName) return component.get();
  return nullptr;
}

void GameObject::SetActive(bool active) {
  if (active == _activeSelf) return;
  _activeSelf = active;
  const GameObject* parent = ParentObject();
  RefreshActivity(parent ? parent->_activeInHierarchy : !_isTemplate);
}

// Hooks may change the very lists that are walked: both are read anew at each step.
void GameObject::RefreshActivity(bool parentActive) {
  const bool active = parentActive && _activeSelf && !_isTemplate && !_dying;
  if (active == _activeInHierarchy) return;
  _activeInHierarchy = active;
  if (active)
    for (size_t i = 0; i < _components.size() && _activeInHierarchy; ++i) _components[i]->Create();
  for (size_t i = 0; i < _components.size() && _activeInHierarchy == active; ++i)
    _components[i]->UpdateActivity(active);
  for (size_t i = 0; i < _transform->_children.size() && _activeInHierarchy == active; ++i)
    _transform->_children[i]->RefreshActivity(active);
}

void GameObject::Visit(const std::function<void(const GameObject&)>& visitor, bool includeInactive) const {
  if (!includeInactive && !_activeSelf) return;
  visitor(*this);
  for (const auto& child : _transform->_children) child->Visit(visitor, includeInactive);
}

namespace {
// Pairs every object and component of a tree with its copy; both trees have the same shape.
void Pair(const GameObject& from, GameObject& to, CopyMap& map) {
  map[&from] = &to;
  for (size_t i = 0; i < from.Components().size(); ++i) map[from.Components()[i].get()] = to.Components()[i].get();
  for (int i = 0; i < from.GetTransform().ChildCount(); ++i)
    Pair(from.GetTransform().GetChild(i)->Owner(), to.GetTransform().GetChild(i)->Owner(), map);
}
}  // namespace

GameObject& GameObject::Instantiate(const GameObject& original, Transform* parent) {
  struct Copier {
    static std::unique_ptr<GameObject> Shape(const GameObject& from) {
      std::unique_ptr<GameObject> copy(new GameObject(from.Name(), false));
      copy->_layer = from._layer;
      copy->_activeSelf = from._activeSelf;
      for (const auto& component : from._components) {
        if (component.get() != from._transform) copy->Attach(component->Type().make(), component->Type());
        copy->_components.back()->_enabled = component->_enabled;
      }
      for (const auto& child : from._transform->_children) {
        auto childCopy = Shape(*child);
        childCopy->_transform->_parent = copy->_transform;
        copy->_transform->_children.push_back(std::move(childCopy));
      }
      return copy;
    }
  };
  auto copy = Copier::Shape(original);
  CopyMap map;
  Pair(original, *copy, map);
  for (const auto& [from, to] : map)
    if (const auto* component = dynamic_cast<const Component*>(from))
      component->Type().copy(*component, static_cast<Component&>(*to), map);

  GameObject& placed = *copy;
  placed.SetName(original.Name() + "(Clone)");
  placed._transform->_parent = parent;
  placed._transform->Siblings().push_back(std::move(copy));
  placed.RefreshActivity(parent ? parent->Owner()._activeInHierarchy : true);
  return placed;
}

void GameObject::Destroy(Object* object) {
  if (object) Player::Current()._toDestroy.push_back(AnyRef(object));
}

void GameObject::DestroyNow(Object* object) {
  if (!object || !AnyRef(object)) return;
  auto& graveyard = Player::Current()._graveyard;
  if (auto* whole = dynamic_cast<GameObject*>(object)) {
    if (whole->_dying) return;
    whole->_dying = true;
    whole->RefreshActivity(false);
    whole->Bury();
    if (auto owned = whole->_transform->Detach()) graveyard.push_back(std::move(owned));
  } else if (auto* component = dynamic_cast<Component*>(object)) {
    GameObject& owner = component->Owner();
    if (component == owner._transform || owner._dying) return;
    component->UpdateActivity(false);
    if (component->_created) component->OnDestroy();
    component->Forget();
    auto& list = owner._components;
    const auto found = std::find_if(list.begin(), list.end(), [&](const auto& c) { return c.get() == component; });
    if (found == list.end()) return;
    graveyard.push_back(std::move(*found));
    list.erase(found);
  }
}

// The hooks of the whole tree run while all of it still counts as alive.
void GameObject::Bury() {
  std::vector<GameObject*> tree;
  Visit([&](const GameObject& object) { tree.push_back(const_cast<GameObject*>(&object)); });
  for (GameObject* object : tree) {
    object->_dying = true;
    for (size_t i = 0; i < object->_components.size(); ++i)
      if (object->_components[i]->_created) object->_components[i]->OnDestroy();
  }
  for (GameObject* object : tree) {
    for (const auto& component : object->_components) component->Forget();
    object->Forget();
  }
}

void GameObject::DontDestroyOnLoad() {
  _transform->SetParent(nullptr);
  _persistent = true;
}

bool GameObject::IsPersistent() const { return _transform->Root().Owner()._persistent; }

bool GameObject::SendMessage(std::string_view message, std::string_view text) {
  bool understood = false;
  const Ref<GameObject> alive = this;
  for (size_t i = 0; alive && i < _components.size(); ++i) understood |= _components[i]->OnMessage(message, text);
  return understood;
}

}  // namespace engine
