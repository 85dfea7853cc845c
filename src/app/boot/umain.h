// The application object. The boot driver adds it to the host object; it brings the game's resources up to date, loads
// the scripts and hands over to them, runs its modules in every frame, and takes everything down in the end, or when
// the scripts ask for a restart through the boot.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "app/app_base.h"
#include "app/boot/hot_update.h"
#include "app/boot/modules.h"
#include "engine/callback.h"

namespace app {

class UMain : public AppBase {
 public:
  static constexpr const char* KEEPME_NAME = "keepme";

  void CreateProc() override;
  void BeginProc() override;
  void FocusProc(bool focus) override;
  void PauseProc(bool pause) override;
  void Destroy() override;
  // "ForceFocus" and "ForcePause" of the host, with "true" or another text; "RestartDriver" of the scripts.
  bool OnMessage(std::string_view name, std::string_view text) override;

  // Without escapes nothing changes: the host reads a list of texts.
  static std::string ListToJson(const std::vector<std::string>& texts);

 private:
  engine::Routine HandleGameStart();
  engine::Routine InitGameVersionMgr();
  engine::Routine HandleGameLoadingViewShow();
  void HandleGameConfirmViewShow();
  engine::Routine GamePrepare();
  engine::Routine UpdateGameReses();
  void GameInitLoad();

  // Kernel configuration, schema and scripts load side by side; the last report of all starts the scripts.
  void PrepareGameCritRes();
  engine::Routine RestoreBundle(std::string bundle, engine::Callback<void()> retry);
  void SetGameCritResProgress(float progress);
  void AddGameCritResProgress(float part) { SetGameCritResProgress(_gameCritResProgress + part); }
  void OnGameCritResPreapared();
  void OnLuaMgrStarted();
  engine::Routine LoadAndParseRemoteKernelData(engine::Callback<void()> callBack);

  void ForceFocus(bool focus);
  void ForcePause(bool pause);
  void RestartDriver();
  static void EndServicesOfScripts();

  std::shared_ptr<BaseModule> _baseModule;
  std::shared_ptr<ToLuaModule> _toluaModule;
  std::shared_ptr<DuckModule> _duckModule;
  engine::Ref<engine::GameObject> _canvasBG;
  bool _isAppGRV = false;  // the application was installed over an older one whose downloads are there
  float _gameCritResProgress = 0;
  bool _isRestarting = false;
  std::unique_ptr<HotUpdate> _hotUpdate;
};

}  // namespace app
