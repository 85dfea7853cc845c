// The headless player: packs a game folder, starts the system and runs the game's "game/launcher".
//
//   player GAME [--frames N] [--data FOLDER] [--key FILE] [--reports ADDRESS]
//
// With --frames the clock runs as fast as the machine can, and the game ends by itself; without, it runs in real time
// until it is interrupted. A script error ends it with a message and exit code 1.
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <thread>

#include "app/app_base.h"
#include "app/connect_services.h"
#include "app/game_packer.h"
#include "app/lua_file_manager.h"
#include "core/base_logger.h"
#include "core/event_dispatcher.h"
#include "core/files/path_utils.h"
#include "core/scene/screen_resize_helper.h"
#include "core/script/lua_script_mgr.h"
#include "core/time_helper.h"
#include "engine/file_io.h"
#include "engine/host/phone.h"
#include "net/apm_system.h"
#include "net/crash_report_init.h"
#include "net/socket_client.h"
#include "platform_sdk/sdk/qvsdk_call_back_handler.h"
#include "resources/object_creator.h"
#include "resources/object_pool.h"
#include "resources/res_depender.h"
#include "resources/res_manager.h"
#include "resources/res_tables.h"
#include "resources/resources_manager.h"
#include "resources/sprite_manager_ii.h"
#include "update/game_version_mgr.h"

namespace {

namespace fs = std::filesystem;
using core::LuaScriptMgr;

struct Options {
  fs::path game, data = "play";
  std::optional<long> frames;
  std::optional<app::XorCode> key;
  std::string reports;  // where reports are sent
};

class UsageError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

Options Parse(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string argument = arguments[i];
    const auto value = [&] {
      if (++i == count) throw UsageError(argument + " wants a value");
      return std::string(arguments[i]);
    };
    if (argument == "--frames") {
      char* end = nullptr;
      const std::string text = value();
      options.frames = std::strtol(text.c_str(), &end, 10);
      if (text.empty() || *end || *options.frames < 0) throw UsageError("--frames wants a number");
    } else if (argument == "--data") {
      options.data = value();
    } else if (argument == "--key") {
      const auto file = engine::ReadFile(value());
      options.key = file ? app::XorCode::FromBytes(*file) : std::nullopt;
      if (!options.key) throw UsageError("the key file is missing or no key");
    } else if (argument == "--reports") {
      options.reports = value();
    } else if (argument.starts_with('-') || !options.game.empty()) {
      throw UsageError("what is " + argument + "?");
    } else {
      options.game = argument;
    }
  }
  if (options.game.empty()) throw UsageError("which game?");
  return options;
}

volatile std::sig_atomic_t interrupted = 0;

// The second time it ends the process: a script may be in a loop without end.
void Interrupt(int signal) {
  interrupted = 1;
  std::signal(signal, SIG_DFL);
}

const std::string& Failure() { return engine::Part<core::RunFailure>().text; }
void Fail(const std::string& message) { engine::Part<core::RunFailure>().Note(message); }

// What runs in every frame once the scripts have started.
class ScriptModule : public app::CAppModule {
 public:
  void Tick() override {
    resources::ResourcesManager::instance().Update();
    resources::SpriteManagerII::Instance().Update();
    lua::State* state = Scripts();
    if (!state) return;
    const engine::Clock& clock = engine::Player::Current().clock;
    state->Sweep();
    state->Update(clock.DeltaTime(), clock.UnscaledDeltaTime());  // the scripts may close it
    net::SocketClient::Instance().Update();
    core::EventDispatcher::UpdateLuaEvent();
    resources::ObjectInstanceManager::GetInstance().Update();
    resources::ObjectPoolManager::GetInstance().Update();
  }
  void LateTick() override { if (lua::State* state = Scripts()) state->LateUpdate(); }
  void FixedTick() override {
    if (lua::State* state = Scripts()) state->FixedUpdate(engine::Player::Current().clock.fixedDeltaTime);
  }
  bool launched = false;

 private:
  lua::State* Scripts() const { return launched && LuaScriptMgr::IsValue() ? LuaScriptMgr::Instance().GetLuaState() : nullptr; }
};

class Game : public app::AppBase {
 public:
  void BeginProc() override {
    platform_sdk::QVSDKCallBackHandler::Instance().Init();
    AddModule(_scripts, true, true, true);
    app::LuaFileManager::Instance().askRetry = [](engine::Callback<void()>) { Fail("a script bundle can't be loaded"); };
    app::PBFileManager::Instance().Init([this] { OnLoaded(); });
    app::LuaFileManager::Instance().Init([this] { OnLoaded(); }, {});
  }
  void FrameProc() override {
    core::TimeHelper::Update();
    core::ScreenResizeHelper::Update();
    resources::ResManager::Instance().Update();
    platform_sdk::QVSDKCallBackHandler::Instance().OnUpdate();
  }

 private:
  void OnLoaded() {
    if (++_loaded == 2) LuaScriptMgr::Instance().Start([this] { Launch(); });
  }
  void Launch() {
    LuaScriptMgr& scripts = LuaScriptMgr::Instance();
    _scripts->launched = true;
    try {
      const auto launcher = scripts.DoFile<lua::Value>("game/launcher");
      const auto start = launcher.Type() == LUA_TTABLE ? lua::Table(launcher).Get<lua::Function>("start") : lua::Function();
      if (!start) throw std::runtime_error("game/launcher must return a table with a function \"start\"");
      start.Call();
    } catch (const lua::Error& error) {
      engine::Console::Error(error.what() + ("\n" + error.traceback));
    } catch (const std::exception& error) {
      Fail(error.what());
    }
  }
  std::shared_ptr<ScriptModule> _scripts = std::make_shared<ScriptModule>();
  int _loaded = 0;
};

// The package's files, as the version lists name them.
void ListPackage(const fs::path& package) {
  for (const auto& file : fs::recursive_directory_iterator(package))
    if (file.is_regular_file())
      update::GameVersionMgr::Instance().AddLoadResVer(
          {fs::relative(file.path(), package).generic_string(), "", int32_t(file.file_size()), 0});
}

int Play(const Options& options) {
  const fs::path package = options.data / "package";
  core::BaseLogger::currentLogLevels = 60;  // warnings and worse
  engine::Player player({options.data / "persistent", package});
  fs::remove_all(package);
  app::PackGame(options.game, package, options.key);

  app::XorCode::Setting() = options.key;
  engine::Phone::Connect();
  // Announces the package's folder, at its first use: no news to whoever has started this.
  engine::Console::SetOutput([](engine::LogType, std::string_view) {});
  core::PathUtils::SABasePath();
  engine::Console::SetOutput({});
  ListPackage(package);
  core::ScreenResizeHelper::Init();
  app::ConnectServices();
  resources::ResManager::Instance().resDepender().SetDependInfo(resources::LoadResTable(resources::DependencyTable));
  if (!net::ApmSystem::SetAddress(options.reports)) throw UsageError("reports go to an https address");
  net::CrashReportInit::Init();
  engine::GameObject::Create("HostObject").AddComponent<Game>();

  constexpr float step = 1.0f / 60;
  auto next = std::chrono::steady_clock::now();
  player.clock.runsInsideFrames = !options.frames;
  for (long frame = 0; Failure().empty() && !interrupted && !player.HasQuit() && (!options.frames || frame < *options.frames); ++frame) {
    player.Frame(step);
    if (options.frames) continue;
    next += std::chrono::microseconds(16667);
    std::this_thread::sleep_until(next);
  }
  player.Quit();
  if (!Failure().empty()) std::cerr << "the game ended with an error: " << Failure() << "\n";
  return Failure().empty() ? 0 : 1;
}

}  // namespace

int main(int count, char** arguments) {
  std::signal(SIGINT, Interrupt);
  std::signal(SIGTERM, Interrupt);
  try {
    return Play(Parse(count, arguments));
  } catch (const UsageError& error) {
    std::cerr << error.what() << "\nusage: player GAME [--frames N] [--data FOLDER] [--key FILE] [--reports ADDRESS]\n";
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
  }
  return 2;
}
