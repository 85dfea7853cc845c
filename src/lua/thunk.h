// Turns a native function, known at compile time, into a function for scripts: checks the arguments, converts them,
// calls, converts the results. A native failure becomes a script error. Inner part of the binding.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <tuple>
#include <type_traits>

#include "lua/any.h"

namespace lua {

// One way to call a bound function; reached by its thunk through the first upvalue.
struct Member {
  const std::string& owner;              // path of the class
  std::string name;
  std::shared_ptr<const void> defaults;  // a tuple of the trailing parameters' values
  lua_CFunction call;
  bool (*fits)(lua_State* L, bool exact);

  std::string Path() const { return owner + "." + name; }
  static const Member& Of(lua_State* L) {
    return *static_cast<const Member*>(lua_touserdata(L, lua_upvalueindex(1)));
  }
};

// Leaves the script error on the stack.
void PushFailure(lua_State* L, const std::exception& failure);
[[noreturn]] void ThrowUnfit(lua_State* L);
[[noreturn]] void ThrowMissingObject(lua_State* L, int index);

template <class Body>
int Guard(lua_State* L, Body&& body) {
  try {
    Running running(L);
    return body();
  } catch (const std::exception& failure) {  // never all: script errors pass through here as exceptions too
    PushFailure(L, failure);
  }
  return lua_error(L);
}

template <class F> struct Signature;
template <class R, class... A> struct Signature<R (*)(A...)> { using Result = R; using Arguments = std::tuple<A...>; };
template <class R, class... A> struct Signature<R (*)(A...) noexcept> : Signature<R (*)(A...)> {};
template <class R, class C, class... A> struct Signature<R (C::*)(A...)> {
  using Result = R;
  using Arguments = std::tuple<C&, A...>;
  using Plain = Signature<R (*)(A...)>;
};
template <class R, class C, class... A> struct Signature<R (C::*)(A...) const> : Signature<R (C::*)(A...)> {};
template <class R, class C, class... A> struct Signature<R (C::*)(A...) noexcept> : Signature<R (C::*)(A...)> {};
template <class R, class C, class... A> struct Signature<R (C::*)(A...) const noexcept> : Signature<R (C::*)(A...)> {};
template <class F> requires requires { &F::operator(); }
struct Signature<F> : Signature<decltype(&F::operator())>::Plain {};

template <class T> concept Convertible = requires { &Convert<T>::Read; };
// Classes that scripts hold by handle rather than by value.
template <class T> concept Boxed = std::is_class_v<T> && !Convertible<T>;

template <class T> struct IsOut : std::false_type {};
template <class T> struct IsOut<Out<T>> : std::true_type {};
template <class T> struct IsOut<StrictOut<T>> : std::true_type {};
template <class T> constexpr bool isStrictOut = false;
template <class T> constexpr bool isStrictOut<StrictOut<T>> = true;
template <class T> constexpr bool isOptional = false;
template <class T> constexpr bool isOptional<std::optional<T>> = true;

// One parameter of a bound function, holding the converted argument during the call.
template <class P, class Value = std::remove_cvref_t<P>>
struct Parameter {
  static constexpr bool mayMiss = isOptional<Value>;
  static bool Fits(lua_State* L, int i, bool exact) { return Convert<Value>::Fits(L, i, exact); }
  Parameter(lua_State* L, int i) : value(Fits(L, i, false) ? Convert<Value>::Read(L, i) : (ThrowUnfit(L), Convert<Value>::Read(L, i))) {}
  explicit Parameter(Value given) : value(std::move(given)) {}
  P Get() { return static_cast<P>(value); }
  Value value;
};

template <class P, Boxed Value> requires(!IsOut<Value>::value && !std::same_as<Value, Rest>)
struct Parameter<P, Value> {
  static constexpr bool mayMiss = false;
  static bool Fits(lua_State* L, int i, bool exact) {
    return !lua_isnoneornil(L, i) && Convert<Value*>::Fits(L, i, exact);
  }
  Parameter(lua_State* L, int i) : value(Convert<Value*>::Read(L, i)) {
    if (!value) ThrowMissingObject(L, i);
  }
  Value& Get() { return *value; }
  Value* value;
};

template <class P, class Value> requires IsOut<Value>::value
struct Parameter<P, Value> {
  static constexpr bool mayMiss = !isStrictOut<Value>;
  static bool Fits(lua_State*, int, bool) { return true; }
  Parameter(lua_State*, int) {}
  Value& Get() { return value; }
  Value value;
};

template <class P>
struct Parameter<P, Rest> {
  static constexpr bool mayMiss = true;
  static bool Fits(lua_State*, int, bool) { return true; }
  Parameter(lua_State* L, int i) {
    for (const int count = lua_gettop(L); i <= count; ++i) value.push_back(Any::Read(L, i));
  }
  Rest& Get() { return value; }
  Rest value;
};

template <class R>
int PushResult(lua_State* L, R&& result) {
  using Value = std::remove_cvref_t<R>;
  if constexpr (requires { std::tuple_size<Value>::value; }) {
    return std::apply([L](auto&&... items) { return (0 + ... + PushResult(L, items)); }, result);
  } else if constexpr (!Boxed<Value>) {
    Convert<Value>::Push(L, result);
  } else if constexpr (std::is_lvalue_reference_v<R>) {
    Convert<Value*>::Push(L, const_cast<Value*>(&result));
  } else {
    Convert<std::shared_ptr<Value>>::Push(L, std::make_shared<Value>(std::move(result)));
  }
  return 1;
}

template <class Target, class... Defaults>
struct Thunk {
  using Types = typename Signature<std::remove_cv_t<decltype(Target::function)>>::Arguments;
  using Result = typename Signature<std::remove_cv_t<decltype(Target::function)>>::Result;
  static constexpr int count = int(std::tuple_size_v<Types>);
  static constexpr int firstDefault = count - int(sizeof...(Defaults));
  template <int I> using At = Parameter<std::tuple_element_t<size_t(I), Types>>;

  template <int I = count>
  static constexpr int Minimum() {
    if constexpr (I == 0) return 0;
    else if constexpr (I > firstDefault || At<I - 1>::mayMiss) return Minimum<I - 1>();
    else return I;
  }
  static constexpr bool open = [] {
    if constexpr (count > 0) return std::same_as<std::remove_cvref_t<std::tuple_element_t<size_t(count - 1), Types>>, Rest>;
    else return false;
  }();
  static bool CountFits(int given) { return given >= Minimum() && (given <= count || open); }

  static bool Fits(lua_State* L, bool exact) {
    const int given = lua_gettop(L);
    return CountFits(given) && [&]<int... I>(std::integer_sequence<int, I...>) {
      return ((I >= given || At<I>::Fits(L, I + 1, exact)) && ...);
    }(std::make_integer_sequence<int, count>());
  }

  static int Call(lua_State* L) {
    return Guard(L, [L] { return Run(L, std::make_integer_sequence<int, count>()); });
  }

 private:
  template <int I>
  static At<I> Take(lua_State* L, int given) {
    if constexpr (I >= firstDefault) {
      if (I >= given) {
        const auto& defaults = *static_cast<const std::tuple<Defaults...>*>(Member::Of(L).defaults.get());
        return At<I>(static_cast<std::remove_cvref_t<std::tuple_element_t<size_t(I), Types>>>(
            std::get<size_t(I - firstDefault)>(defaults)));
      }
    }
    return At<I>(L, I + 1);
  }

  template <int... I>
  static int Run(lua_State* L, std::integer_sequence<int, I...>) {
    const int given = lua_gettop(L);
    if (!CountFits(given)) ThrowUnfit(L);
    std::tuple<At<I>...> arguments{Take<I>(L, given)...};
    int results = 0;
    if constexpr (std::is_void_v<Result>) std::invoke(Target::function, std::get<I>(arguments).Get()...);
    else results = PushResult<Result>(L, std::invoke(Target::function, std::get<I>(arguments).Get()...));
    ((results += PushOut(L, std::get<I>(arguments))), ...);
    return results;
  }

  template <class P, class V>
  static int PushOut(lua_State* L, Parameter<P, V>& parameter) {
    if constexpr (IsOut<V>::value) return PushResult(L, std::move(parameter.value.value));
    else return 0;
  }
};

template <auto F>
struct Named {
  static constexpr auto function = F;
};

}  // namespace lua
