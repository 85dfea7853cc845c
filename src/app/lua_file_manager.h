// The scripts' source: thirteen script bundles, loaded side by side at start-up, and bundles of single modules that the
// scripts add. Every script that the machine asks for comes through `GetLuaBytes`.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "app/script_hash.h"
#include "engine/callback.h"
#include "engine/content/asset_bundle.h"

namespace app {

class LuaFileManager {
 public:
  static LuaFileManager& Instance();

  // `onLoadingProgress` hears the number of bundles with each one that arrives.
  void Init(engine::Callback<void()> onLoaded, engine::Callback<void(int)> onLoadingProgress);
  // None when no bundle has the script. "game/launcher", "Game/UI/Login.lua".
  std::optional<std::string> GetLuaBytes(const std::string& luaModule) const;

  // Keeps a reference on the bundle at `res_path`, from which the scripts took it.
  void AddLuaModuleAB(const std::string& module, engine::AssetBundle* bundle, const std::string& res_path);
  bool IsHasTheLuaModuleAB(const std::string& module) const { return _luasModuleABDic.contains(module); }

  void RemoveAllLuaBytes();
  void RemoveUsedLuaBytes() {}

  // "ui.module.shop.view" belongs to the module "shop"; empty when there is none.
  static std::string GetModuleNameByLuaPath(std::string_view luaPath);

  // A bundle that can't be loaded is asked for again, without end: at once, or where this is set, when it calls
  // `retry`.
  engine::Callback<void(const std::string& bundle, engine::Callback<void()> retry)> askRetry;

 private:
  struct Module {
    engine::Ref<engine::AssetBundle> bundle;
    std::string resPath;
  };
  void Load(int index);
  void OnLoaded(int index, engine::Object* loaded);
  std::optional<std::string> BytesOf(engine::AssetBundle* bundle, const std::string& name) const;

  engine::Callback<void()> _onLoaded;
  engine::Callback<void(int)> _onLoadingProgress;
  bool _isNeedDE = false;
  std::array<engine::Ref<engine::AssetBundle>, LuaABCount> _luasABArr;
  int _luaABLoadedCount = 0;
  std::shared_ptr<const void> _round;  // loads of a round that has ended report to nobody
  std::map<std::string, Module> _luasModuleABDic;
};

// The scripts' protobuf schema, out of a bundle of its own.
class PBFileManager {
 public:
  static PBFileManager& Instance();

  // Calls back once, whether or not there is a schema.
  void Init(engine::Callback<void()> onLoaded);
  const std::optional<std::string>& GetBytes() const { return _pbBytes; }
  void RemoveAllPBBytes();

 private:
  std::shared_ptr<const void> _round;
  engine::Callback<void()> _onLoaded;
  bool _isNeedDE = false;
  std::optional<std::string> _pbBytes;
};

}  // namespace app
