#include "lua/type_info.h"

#include <algorithm>
#include <unordered_map>

#include "lua/thunk.h"

namespace lua {

const char Box::Mark = 0;

namespace {
std::vector<TypeInfo*> registered;                        // in order of registration
std::unordered_map<std::type_index, TypeInfo*> resolved;  // dynamic type -> the class that stands for it
std::vector<TypeInfo*> shown;                             // those with a metatable

int Collect(lua_State* L) {
  if (Box* box = Box::At(L, 1)) {
    box->mark = nullptr;
    box->~Box();
  }
  return 0;
}

int Describe(lua_State* L) {
  const Box* box = Box::At(L, 1);
  if (!box) return 0;
  const engine::Object* object = box->object.Target();
  std::string text = box->type->path.empty() ? "object" : box->type->path;
  if (object) text += ": " + object->Name();
  else if (box->object.WasSet()) text += ": destroyed";
  lua_pushlstring(L, text.data(), text.size());
  return 1;
}

// Classes that nobody registered still need to be collected and printed.
void EnsureMetatable(lua_State* L, TypeInfo& type) {
  if (type.metatable == LUA_NOREF) {
    lua_createtable(L, 0, 2);
    AdoptMetatable(L, type);
  }
  lua_rawgeti(L, LUA_REGISTRYINDEX, type.metatable);
}

// Pushes the userdata that stands for `key` already; false and nothing when there is none.
bool PushKnown(lua_State* L, const void* key, const TypeInfo* type) {
  luaL_checkstack(L, 6, nullptr);
  lua_rawgeti(L, LUA_REGISTRYINDEX, Core::current->objects);
  lua_pushlightuserdata(L, const_cast<void*>(key));
  lua_rawget(L, -2);
  const Box* box = Box::At(L, -1);
  if (box && (!type || box->type == type)) {
    lua_remove(L, -2);
    return true;
  }
  lua_pop(L, 2);
  return false;
}

void PushNew(lua_State* L, const void* key, Box box) {
  TypeInfo& type = *box.type;
  new (lua_newuserdata(L, sizeof(Box))) Box(std::move(box));
  EnsureMetatable(L, type);
  lua_setmetatable(L, -2);
  lua_rawgeti(L, LUA_REGISTRYINDEX, Core::current->objects);
  lua_pushlightuserdata(L, const_cast<void*>(key));
  lua_pushvalue(L, -3);
  lua_rawset(L, -3);
  lua_pop(L, 1);
}
}  // namespace

void AdoptMetatable(lua_State* L, TypeInfo& type) {
  if (!type.isRecord) {
    lua_pushcfunction(L, Collect);
    lua_setfield(L, -2, "__gc");
    lua_pushcfunction(L, Describe);
    lua_setfield(L, -2, "__tostring");
  }
  type.metatable = luaL_ref(L, LUA_REGISTRYINDEX);
  shown.push_back(&type);
}

void ForgetMetatables() {
  for (TypeInfo* type : shown) type->metatable = LUA_NOREF;
  shown.clear();
}

int TypeInfo::Depth() const {
  int depth = 0;
  for (const Base& base : bases) depth = std::max(depth, base.type->Depth() + 1);
  return depth;
}

void* Box::As(const TypeInfo& wanted) const {
  struct Climb {
    static void* Up(const TypeInfo& type, void* object, const TypeInfo& wanted) {
      if (&type == &wanted) return object;
      for (const TypeInfo::Base& base : type.bases)
        if (void* found = Up(*base.type, base.cast(object), wanted)) return found;
      return nullptr;
    }
  };
  return pointer ? Climb::Up(*type, pointer, wanted) : nullptr;
}

void RegisterType(TypeInfo& type) {
  if (std::find(registered.begin(), registered.end(), &type) == registered.end()) registered.push_back(&type);
  resolved.clear();
}

TypeInfo& MostDerived(const std::type_info& dynamic, TypeInfo& fallback) {
  if (dynamic == fallback.type) return fallback;
  const auto found = std::find_if(registered.begin(), registered.end(), [&](TypeInfo* t) { return t->type == dynamic; });
  return found == registered.end() ? fallback : **found;
}

void PushObject(lua_State* L, const engine::Object* object) {
  const engine::AnyRef ref(object);
  if (!ref) return lua_pushnil(L);  // being torn down
  if (PushKnown(L, ref.Identity(), nullptr)) return;
  TypeInfo*& type = resolved[typeid(*object)];
  if (!type) {
    type = &TypeOf<engine::Object>();
    for (TypeInfo* candidate : registered)
      if (candidate->describes && candidate->describes(*object) &&
          (type == &TypeOf<engine::Object>() || candidate->Depth() > type->Depth()))
        type = candidate;
  }
  PushNew(L, ref.Identity(), Box{&Box::Mark, type, nullptr, nullptr, ref});
}

void PushPlain(lua_State* L, void* object, std::shared_ptr<void> owner, TypeInfo& type) {
  if (PushKnown(L, object, &type)) return;
  PushNew(L, object, Box{&Box::Mark, &type, object, std::move(owner), {}});
}

}  // namespace lua
