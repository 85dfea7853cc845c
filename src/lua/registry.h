// The door through which a subsystem offers its classes to the scripts:
//
//   void BindThings(lua::Registry& r) {
//     r.cls<Counter>("Game.Counter")
//         .ctor<int>(0)
//         .members<&Counter::total, &Counter::Reset>()
//         .fn<&Counter::Add>("Add", 1);
//   }
//
// Trailing values are the defaults of trailing parameters; what has none must be passed, be it as nil where the
// parameter is optional. The same name again adds an overload, chosen by count, then by types. Classes may be extended
// by other units, in any order: all is merged before scripts see it.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/code_names.h"
#include "engine/scene/component_type.h"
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
  std::map<std::string, Member*> functions;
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

class AnyClass {
 public:
  AnyClass(ClassRecord& record, std::deque<Member>& members) : _record(record), _members(members) {}

 protected:
  Member* Add(const char* name, Member member);
  void AddFunction(const char* name, Member member);
  ClassRecord::Property& Property(const char* name, bool isStatic);
  ClassRecord& _record;

 private:
  std::deque<Member>& _members;
};

template <class T>
class Class : AnyClass {
 public:
  using AnyClass::AnyClass;

  // Offered as `New`.
  template <class... A, class... D>
  Class& ctor(D... defaults) {
    return fn<&Make<T, A...>>("New", std::move(defaults)...);
  }

  // Fields and functions under their own names.
  template <auto... M>
  Class& members() {
    (AddMember<M>(), ...);
    return *this;
  }

  // A member function, a free function or a capture-free lambda; one whose first parameter is the object serves as a
  // method.
  template <auto F, class... D>
  Class& fn(const char* name, D... defaults) {
    AddFunction(name, Bound<F, T>::Make(std::move(defaults)...));
    return *this;
  }

  // A data member, a static variable, or a getter with or without a setter. What takes no object is static.
  template <auto Get, auto Set = nullptr>
  Class& prop(const char* name) {
    using G = decltype(Get);
    if constexpr (std::is_member_object_pointer_v<G>) {
      using Field = std::remove_reference_t<decltype(std::declval<T&>().*Get)>;
      AddField<BoundField<Get, T, std::remove_const_t<Field>>, !std::is_const_v<Field>>(name, false);
    } else if constexpr (std::is_pointer_v<G> && !std::is_function_v<std::remove_pointer_t<G>>) {
      using Field = std::remove_pointer_t<G>;
      AddField<BoundVariable<Get, std::remove_const_t<Field>>, !std::is_const_v<Field>>(name, true);
    } else {
      auto& property = Property(name, Bound<Get, T>::count == 0);
      property.get = Add(name, Bound<Get, T>::Make());
      if constexpr (!std::is_null_pointer_v<decltype(Set)>) property.set = Add(name, Bound<Set, T>::Make());
    }
    return *this;
  }
  // Write-only.
  template <auto Set>
  Class& setter(const char* name) {
    Property(name, Bound<Set, T>::count == 1).set = Add(name, Bound<Set, T>::Make());
    return *this;
  }

  // object[number] and #object.
  template <auto Get, auto Length, auto Set = nullptr>
  Class& items() {
    _record.getItem = Add("[]", Bound<Get, T>::Make());
    _record.length = Add("#", Bound<Length, T>::Make());
    if constexpr (!std::is_null_pointer_v<decltype(Set)>) _record.setItem = Add("[]", Bound<Set, T>::Make());
    return *this;
  }

  Class& constant(const char* name, double value) {
    _record.constants[name] = value;
    return *this;
  }

 private:
  template <auto M>
  void AddMember() {
    static_assert(!engine::NameOf<M>().empty());
    const std::string name(engine::NameOf<M>());
    using Type = std::remove_pointer_t<decltype(M)>;
    constexpr bool isVariable = std::is_pointer_v<decltype(M)> && !std::is_function_v<Type>;
    if constexpr (std::is_member_object_pointer_v<decltype(M)> || isVariable) prop<M>(name.c_str());
    else fn<M>(name.c_str());
  }
  template <class Field, bool isWritable>
  void AddField(const char* name, bool isStatic) {
    auto& property = Property(name, isStatic);
    property.get = Add(name, Field::Getter());
    if constexpr (isWritable) property.set = Add(name, Field::Setter());
  }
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
    return Class<T>(record, _members);
  }
  // A component has one path for content and scripts.
  template <std::derived_from<engine::Component> T, class... Bases>
  Class<T> cls() { return cls<T, Bases...>(engine::ComponentType::Of<T>().name); }

  // Further members for a class that another unit registers.
  template <class T>
  Class<T> extend() { return Class<T>(RecordOf(TypeOf<T>()), _members); }

  template <class E>
  void enumeration(std::string path, std::initializer_list<std::pair<const char*, E>> values) {
    ClassRecord& record = _classes.emplace_back();
    record.path = TypeOf<E>().path = std::move(path);
    for (const auto& [name, value] : values) record.constants[name] = double(value);
  }
  // All values, under their own names; they lie between -8 and 64.
  template <class E>
  void enumeration(std::string path) {
    ClassRecord& record = _classes.emplace_back();
    record.path = TypeOf<E>().path = std::move(path);
    engine::ForEachName<E>(
        [&](std::string_view name, E value) { record.constants[std::string(name)] = double(value); });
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
  ClassRecord& RecordOf(TypeInfo& type);
  // The class and its bases, nearest first: the nearest member of a name counts.
  std::vector<const ClassRecord*> Line(const ClassRecord& record) const;

  std::deque<ClassRecord> _classes;
  std::map<TypeInfo*, ClassRecord*> _byType;
  std::deque<Member> _members;
};

}  // namespace lua
