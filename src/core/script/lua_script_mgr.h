// The host of the one virtual machine in which the game's scripts run. The application starts it once the script
// bundles are there and closes it at teardown; in between everybody reaches the scripts through it. Main thread only.
#pragma once

#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "core/script/bindings.h"
#include "engine/callback.h"
#include "engine/parts.h"
#include "engine/scene/routine.h"
#include "lua/state.h"

namespace core {

// The first error that nobody can mend any more, a script error that no script has caught above all: a run that has one
// ends with it. Part of the player, since it outlives the scripts.
struct RunFailure {
  std::string text;  // empty while all is well
  void Note(const std::string& failure) { if (text.empty()) text = failure; }
};

// Every script is read through this.
class LuaLoader {
 public:
  std::string FindFile(std::string name) const { return name; }
  // None when there is no such script.
  std::optional<std::string> ReadFile(const std::string& name) const { return source()(name); }

  // Gives a script's bytes by name, "game/launcher"; whoever manages the script bundles sets it.
  using Source = engine::Callback<std::optional<std::string>(const std::string& name)>;
  static Source& source() { return engine::Part<Settings>().source; }

 private:
  struct Settings { Source source; };
};

class LuaScriptMgr : public std::enable_shared_from_this<LuaScriptMgr> {
 public:
  static constexpr const char* KeyDebugString = "Lua_Debug_Type";
  static constexpr float gc_delta_time = 5.0f;  // seconds at least between two collections that nobody forces

  // Offers the classes that scripts see; the application adds those of the folders above this one.
  using BindTypes = void (*)(lua::Registry& registry);
  static BindTypes& bindTypes() { return engine::Part<Settings>().bindTypes; }

  static LuaScriptMgr& Instance();
  static void SafeDestroy();
  static bool IsValue() {
    const auto* holder = engine::CurrentParts().Find<Holder>();
    return holder && holder->instance->_lua;
  }
  ~LuaScriptMgr() { Close(); }

  // With an action the classes are shown to the scripts over several frames, and it runs when all is ready.
  void Start(engine::Callback<void()> func = {});
  // Called from a running script, the machine ends when the outermost script call returns.
  void Close();

  // Throw lua::Error when the script is missing or fails; std::logic_error when the host has not been started. The
  // first result, converted.
  template <class R = void> R DoString(std::string_view chunk) { return Running().Run<R>(chunk); }
  template <class R = void> R DoFile(const std::string& name) { return Running().RunFile<R>(name); }

  // By dotted path from the globals; empty, and a console line, when there is none.
  lua::Table GetLuaTable(std::string_view name) const;
  lua::Function GetFunction(std::string_view name) const;

  int LuaGCCount() const { return _lua ? _lua->Kilobytes() : 0; }
  void LuaGC(bool force);
  // Makes `require "socket.core"` work. Start does it already; scripts may ask again.
  void OpenLuaSocket();

  lua::State* GetLuaState() const { return _lua.get(); }

  // Every script comes through the loader: there are no folders and bundles to set up.
  void InitLuaPath() {}
  void InitLuaBundle() {}

  // There is no debugger: reads 0, ignores what is set.
  static int DebugLuaType() { return 0; }
  static void SetDebugLuaType(int) {}

 private:
  struct Settings { BindTypes bindTypes = &BindCore; };
  // Scripts may hold the host in which they run: only a close ends both.
  struct Holder {
    static constexpr engine::Turn ends = engine::Turn::First;
    ~Holder() { instance->Close(); }
    const std::shared_ptr<LuaScriptMgr> instance = std::make_shared<LuaScriptMgr>();
  };
  lua::State& Running() const;
  void Init(engine::Callback<void()> func);
  void OpenLibs();
  void OpenRapidJson();
  void StartAfterBind();
  engine::Routine Register(size_t typeCount, engine::Callback<void()> func);

  std::unique_ptr<lua::State> _lua;
  std::shared_ptr<const LuaLoader> _loader;
  double _lastGcTime = 0;  // unscaled
  engine::RoutineHandle _registration;
};

}  // namespace core
