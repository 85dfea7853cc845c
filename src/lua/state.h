// The virtual machine of the scripts: one at a time, main thread only. It reads every script through the given loader,
// hands it the registered classes and runs it. `core/` owns the one that the game uses.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lua/registry.h"

namespace lua {

class State {
 public:
  // The text of the script of that name, or none. `require "game.ui.login"` asks for "game/ui/login".
  using Loader = std::function<std::optional<std::string>(const std::string& name)>;

  explicit State(Loader loader);
  ~State();
  // Also true for a machine whose State has gone inside a running script: it closes when that script returns.
  static bool AnyOpen() { return Core::current && Core::current->main; }
  // Why a script can't be compiled, with its line; empty when it can.
  static std::string Mistake(std::string_view chunk, const std::string& name);
  State(const State&) = delete;
  State& operator=(const State&) = delete;

  // Makes `require "name"` open a native module.
  void Preload(const char* name, lua_CFunction open);
  // The same, and opens it at once.
  void Open(const char* name, lua_CFunction open);

  // Shows scripts the classes [from, from + count) of the registry; true when all are shown. The registry is kept.
  void Use(std::shared_ptr<const Registry> registry);
  bool Show(size_t from, size_t count);

  // Throw Error when the script is missing, doesn't compile or fails. The first result, converted.
  template <class R = void>
  R Run(std::string_view chunk, const char* name = "chunk") {
    return Load(chunk, name).template Call<R>();
  }
  template <class R = void> R RunFile(const std::string& name) { return LoadFile(name).template Call<R>(); }

  // The value at a dotted path of the globals; empty when there is none.
  Value Find(std::string_view path) const;
  Function FindFunction(std::string_view path) const;
  Table FindTable(std::string_view path) const;

  // Each calls the handlers that scripts added to Frame.Update, Frame.LateUpdate and Frame.FixedUpdate. A failing
  // handler is told to `failed`; the others still run.
  void Update(float delta, float unscaledDelta) { _update.Call(delta, unscaledDelta); }
  void LateUpdate() { _lateUpdate.Call(); }
  void FixedUpdate(float delta) { _fixedUpdate.Call(delta); }
  // Hears of every script error that no script has caught, after whoever did catch it has dealt with it.
  void OnFailure(std::function<void(const Error&)> failed) { _core->failed = std::move(failed); }

  // Forgets the references that native code has dropped; once a frame.
  void Sweep() { _core->Sweep(); }

  int Kilobytes() const { return lua_gc(L(), LUA_GCCOUNT, 0); }
  void Collect() {
    Sweep();
    lua_gc(L(), LUA_GCCOLLECT, 0);
  }
  void TuneCollector(int pause, int stepMultiplier);
  lua_State* L() const { return _core->main; }

 private:
  Function Load(std::string_view chunk, const char* name);
  Function LoadFile(const std::string& name);
  void ShowClass(const ClassRecord& record);

  std::shared_ptr<Core> _core;
  const Registry* _registry = nullptr;
  Function _update, _lateUpdate, _fixedUpdate;
  Function _makeIndex, _makeNewIndex, _makeStaticIndex, _makeStaticNewIndex, _makeLength;
};

}  // namespace lua
