// The door through which a subsystem offers its classes to the scripts:
//
//   void BindThings(lua::Registry& r) {
//     r.cls<Counter>("Game.Counter").ctor<int>(0).fn<&Counter::Add>("Add", 1).prop<&Counter::total>("total");
//   }
//
// Trailing values are the defaults of trailing parameters. The same name again adds an overload, chosen by count, then
// by types. Classes may be extended by other units, in any order: all is merged before scripts see it.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "lua/thunk.h"

namespace lua {

struct ClassRecord {
  struct Property {
    const Member* get = nullptr;
    const Member* set = nullptr;
    bool isStatic = false;
  };
  TypeInfo* type = nullptr;
  std::string path;
  std::map<std::string, std::vector<Member*>> functions;
  std::map<std::string, Property> properties;
  const Member *getItem = nullptr, *setItem = nullptr, *length = nullptr;
  std::map<std::string, double> constants;
  bool isCallback = false;
};

// Records are values: scripts get a table.
template <class T, class... A>
auto Make(A... arguments) {
  if constexpr (Record<T>) return T{std::forward<A>(arguments)...};
  else return std::make_shared<T>(std::forward<A>(arguments)...);
}

template <class T>
class Class {
 public:
  explicit Class(ClassRecord& record) : _record(record) {}

  // Offered as `New`.
  template <class... A, class... D>
  Class& ctor(D... defaults) {
    return fn<&Make<T, A...>>("New", std::move(defaults)...);
  }

  // A member function, a free function or a capture-free lambda; one whose first parameter is the object serves as a
  // method.
  template <auto F, class... D>
  Class& fn(const char* name, D... defaults) {
    _record.functions[name].push_back(Add<Named<F>>(name, std::move(defaults)...));
    return *this;
  }

  // A data member, a static variable, or a getter with or without a setter. What takes no object is static.
  template <auto Get, auto Set = nullptr>
  Class& prop(const char* name) {
    using G = decltype(Get);
    auto& property = _record.properties[name];
    if constexpr (std::is_member_object_pointer_v<G>) {
      using Field = std::remove_reference_t<decltype(std::declval<T&>().*Get)>;
      property.get = Add<Named<[](T& self) -> std::remove_const_t<Field> { return self.*Get; }>>(name);
      if constexpr (!std::is_const_v<Field>)
        property.set = Add<Named<[](T& self, std::remove_const_t<Field> value) { self.*Get = std::move(value); }>>(name);
    } else if constexpr (std::is_pointer_v<G> && !std::is_function_v<std::remove_pointer_t<G>>) {
      using Field = std::remove_pointer_t<G>;
      property.isStatic = true;
      property.get = Add<Named<[]() -> std::remove_const_t<Field> { return *Get; }>>(name);
      if constexpr (!std::is_const_v<Field>)
        property.set = Add<Named<[](std::remove_const_t<Field> value) { *Get = std::move(value); }>>(name);
    } else {
      property.isStatic = std::tuple_size_v<typename Signature<G>::Arguments> == 0;
      property.get = Add<Named<Get>>(name);
      if constexpr (!std::is_null_pointer_v<decltype(Set)>) property.set = Add<Named<Set>>(name);
    }
    return *this;
  }
  // Write-only.
  template <auto Set>
  Class& setter(const char* name) {
    auto& property = _record.properties[name];
    property.isStatic = std::tuple_size_v<typename Signature<decltype(Set)>::Arguments> == 1;
    property.set = Add<Named<Set>>(name);
    return *this;
  }

  // object[number] and #object.
  template <auto Get, auto Length, auto Set = nullptr>
  Class& items() {
    _record.getItem = Add<Named<Get>>("[]");
    _record.length = Add<Named<Length>>("#");
    if constexpr (!std::is_null_pointer_v<decltype(Set)>) _record.setItem = Add<Named<Set>>("[]");
    return *this;
  }

  Class& constant(const char* name, double value) {
    _record.constants[name] = value;
    return *this;
  }

 private:
  friend class Registry;
  template <class Target, class... D>
  Member* Add(const char* name, D... defaults) {
    using Call = Thunk<Target, D...>;
    std::shared_ptr<const void> stored;
    if constexpr (sizeof...(D) > 0) stored = std::make_shared<const std::tuple<D...>>(std::move(defaults)...);
    return &_members->emplace_back(Member{_record.path, name, std::move(stored), &Call::Call, &Call::Fits});
  }
  ClassRecord& _record;
  std::deque<Member>* _members = nullptr;
};

class Registry {
 public:
  // Base classes are named so that their members are found too; each must be registered as well.
  template <class T, class... Bases>
  Class<T> cls(std::string path) {
    ClassRecord& record = RecordOf(TypeOf<T>());
    record.path = TypeOf<T>().path = std::move(path);
    TypeOf<T>().bases = {TypeInfo::Base{&TypeOf<Bases>(), [](void* object) -> void* {
      return static_cast<Bases*>(static_cast<T*>(object));
    }}...};
    return Open<T>(record);
  }
  // Further members for a class that another unit registers.
  template <class T>
  Class<T> extend() { return Open<T>(RecordOf(TypeOf<T>())); }

  template <class E>
  void enumeration(std::string path, std::initializer_list<std::pair<const char*, E>> values) {
    ClassRecord& record = _classes.emplace_back();
    record.path = std::move(path);
    for (const auto& [name, value] : values) record.constants[name] = double(value);
  }

  // A callback type. Scripts may wrap a function in it, `Path(f)` or `Path.New(f)`, or pass the function itself.
  template <class Signature>
  void callback(std::string path) {
    ClassRecord& record = _classes.emplace_back();
    record.path = std::move(path);
    record.isCallback = true;
  }

  size_t Count() const { return _classes.size(); }

 private:
  friend class State;
  template <class T>
  Class<T> Open(ClassRecord& record) {
    Class<T> opened(record);
    opened._members = &_members;
    return opened;
  }
  ClassRecord& RecordOf(TypeInfo& type);
  // The class and its bases, nearest first: the nearest member of a name counts.
  std::vector<const ClassRecord*> Line(const ClassRecord& record) const;

  std::deque<ClassRecord> _classes;
  std::map<TypeInfo*, ClassRecord*> _byType;
  std::deque<Member> _members;
};

}  // namespace lua
