// What the binding knows of each exposed class, and the userdata that stands for a native object in the scripts.
// Inner part of the binding.
#pragma once

#include <memory>
#include <string>
#include <typeindex>
#include <vector>

#include "engine/scene/fields.h"
#include "engine/scene/object.h"
#include "lua/core.h"

namespace lua {

// Structs that cross as tables with named fields.
template <class T>
concept Record = engine::fields::Listed<T> && std::is_default_constructible_v<T> &&
                 !std::is_base_of_v<engine::Object, T>;

struct TypeInfo {
  struct Base {
    TypeInfo* type;
    void* (*cast)(void*);
  };
  std::type_index type;
  std::string path;  // "GameEngine.Utils.UniqueIDHelper"; empty until the class is registered
  std::vector<Base> bases;
  bool (*describes)(const engine::Object&) = nullptr;  // engine objects only
  bool isRecord = false;
  // In the current machine. The second is a weak table: address -> the one userdata that stands for it.
  int metatable = LUA_NOREF;
  int objects = LUA_NOREF;

  int Depth() const;
};

template <class T>
TypeInfo& TypeOf() {
  static TypeInfo info = [] {
    TypeInfo made{typeid(T)};
    made.isRecord = Record<T>;
    if constexpr (std::is_same_v<engine::Object, T>)
      made.describes = [](const engine::Object&) { return true; };
    else if constexpr (std::is_base_of_v<engine::Object, T>)
      made.describes = [](const engine::Object& object) { return dynamic_cast<const T*>(&object) != nullptr; };
    return made;
  }();
  return info;
}

struct Box {
  const void* mark;  // tells our userdata from those of other modules
  TypeInfo* type;
  void* pointer;                // plain classes
  std::shared_ptr<void> owner;  // empty for singletons
  engine::AnyRef object;        // engine objects

  static const char Mark;
  // Null when the value at `index` is no object of ours.
  static Box* At(lua_State* L, int index) {
    if (lua_type(L, index) != LUA_TUSERDATA || lua_objlen(L, index) != sizeof(Box)) return nullptr;
    auto* box = static_cast<Box*>(lua_touserdata(L, index));
    return box->mark == &Mark ? box : nullptr;
  }
  // The address as seen through another class of the object; null when it is none.
  void* As(const TypeInfo& wanted) const;
};

// The same object is always the same userdata. One that gets an owner late is kept alive from then on.
void PushObject(lua_State* L, const engine::Object* object);
void PushPlain(lua_State* L, void* object, std::shared_ptr<void> owner, TypeInfo& type);
// The class registered for exactly this type; null when there is none.
TypeInfo* FindType(const std::type_info& type);
void RegisterType(TypeInfo& type);
// Takes the table on top of the stack as the class's metatable and adds what every class has.
void AdoptMetatable(lua_State* L, TypeInfo& type);
void ForgetMetatables();

}  // namespace lua
