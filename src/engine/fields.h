// One field list for each component type serves asset loading, copying, animated properties and scripts:
//
//   static void Fields(auto& f) { f("speed", &Mover::speed); f("target", &Mover::target); }
//
// A type that derives from another names the base's list first: Base::Fields(f). Fields may be booleans, numbers,
// enumerations, texts, Refs, vectors of fields, and structs with a field list of their own.
#pragma once

#include <limits>
#include <string>
#include <type_traits>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "engine/json.h"
#include "engine/ref.h"

namespace engine {

// How references inside stored fields become objects and back; assets and prefabs each know their own.
class RefCodec {
 public:
  virtual ~RefCodec() = default;
  virtual Object* Read(const Json& value) = 0;
  virtual Json Write(Object* object, JsonAllocator& allocator) = 0;
};

// From the objects of a copied tree to their copies.
using CopyMap = std::unordered_map<const Object*, Object*>;

// A field of a living object, found by name.
struct FieldPointer {
  void* address = nullptr;
  std::type_index type = typeid(void);

  template <class T> T* As() const { return type == typeid(T) ? static_cast<T*>(address) : nullptr; }
  explicit operator bool() const { return address != nullptr; }
};

namespace fields {

struct Ignore { void operator()(const char*, auto) {} };
template <class T> concept Listed = requires(Ignore& f) { T::Fields(f); };
template <class T> struct IsVector : std::false_type {};
template <class T> struct IsVector<std::vector<T>> : std::true_type {};
template <class T> struct RefTarget { using Type = void; };
template <class T> struct RefTarget<Ref<T>> { using Type = T; };
template <class T> concept IsRef = std::derived_from<T, AnyRef>;

template <class T>
void Copy(const T& from, T& to, const CopyMap& map) {
  if constexpr (IsRef<T>) {
    const auto copy = map.find(from.Target());
    if (copy == map.end()) to = from;
    else to = static_cast<typename RefTarget<T>::Type*>(copy->second);
  } else if constexpr (IsVector<T>::value) {
    to.clear();
    for (const auto& item : from) {
      typename T::value_type value{};
      Copy<typename T::value_type>(item, value, map);
      to.push_back(std::move(value));
    }
  } else if constexpr (Listed<T>) {
    auto visit = [&](const char*, auto member) { Copy(from.*member, to.*member, map); };
    T::Fields(visit);
  } else {
    to = from;
  }
}

// Values of the wrong kind leave the field as it was: stored content may be older than the code.
template <class T>
void Load(T& to, const Json& from, RefCodec& refs) {
  if constexpr (IsRef<T>) {
    using Target = typename RefTarget<T>::Type;
    to = dynamic_cast<Target*>(refs.Read(from));
  } else if constexpr (IsVector<T>::value) {
    if (!from.IsArray()) return;
    to.clear();
    for (const Json& item : from.GetArray()) {
      typename T::value_type value{};
      Load(value, item, refs);
      to.push_back(std::move(value));
    }
  } else if constexpr (Listed<T>) {
    if (!from.IsObject()) return;
    auto visit = [&](const char* name, auto member) {
      if (const auto found = from.FindMember(name); found != from.MemberEnd()) Load(to.*member, found->value, refs);
    };
    T::Fields(visit);
  } else if constexpr (std::is_same_v<T, bool>) {
    if (from.IsBool()) to = from.GetBool();
  } else if constexpr (std::is_same_v<T, std::string>) {
    if (from.IsString()) to.assign(from.GetString(), from.GetStringLength());
  } else if constexpr (std::is_floating_point_v<T>) {
    if (from.IsNumber()) to = T(from.GetDouble());
  } else if constexpr (std::is_enum_v<T>) {
    if (from.IsInt()) to = T(from.GetInt());
  } else {
    static_assert(std::is_integral_v<T>, "no such kind of field");
    if (from.IsInt64() && std::in_range<T>(from.GetInt64())) to = T(from.GetInt64());
  }
}

template <class T>
Json Save(const T& from, JsonAllocator& allocator, RefCodec& refs) {
  if constexpr (IsRef<T>) {
    return refs.Write(from.Target(), allocator);
  } else if constexpr (IsVector<T>::value) {
    Json array(rapidjson::kArrayType);
    for (const auto& item : from) array.PushBack(Save<typename T::value_type>(item, allocator, refs), allocator);
    return array;
  } else if constexpr (Listed<T>) {
    Json object(rapidjson::kObjectType);
    auto visit = [&](const char* name, auto member) {
      object.AddMember(Json(name, allocator), Save(from.*member, allocator, refs), allocator);
    };
    T::Fields(visit);
    return object;
  } else if constexpr (std::is_same_v<T, std::string>) {
    return Json(from.data(), rapidjson::SizeType(from.size()), allocator);
  } else if constexpr (std::is_same_v<T, bool>) {
    return Json(from);
  } else if constexpr (std::is_floating_point_v<T>) {
    return Json(double(from));
  } else {
    return Json(int64_t(from));
  }
}

// `path` may go into nested structs: "color.r".
template <class T>
FieldPointer Find(T& object, std::string_view path) {
  FieldPointer result;
  if constexpr (Listed<T>) {
    const std::string_view head = path.substr(0, path.find('.'));
    auto visit = [&](const char* name, auto member) {
      if (name != head) return;
      auto& value = object.*member;
      if (head.size() == path.size()) result = {&value, typeid(value)};
      else result = Find(value, path.substr(head.size() + 1));
    };
    T::Fields(visit);
  }
  return result;
}

}  // namespace fields
}  // namespace engine
