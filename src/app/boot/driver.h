// The entry of the application: a component in the first scene. It shows the boot's own little screen, finds the
// content server, brings the boot files up to date, asks the host whether to go on, loads the game's code and the scene
// "Launch", adds the application object there and ends. A hot restart loads its scene again.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "app/boot/code_module.h"
#include "engine/scene/component.h"
#include "engine/scene/ref.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "update/boot/driver_files.h"

namespace app {

// How far the boot is, as a percentage on its screen.
class DriverLoadView {
 public:
  static DriverLoadView& Instance() { return engine::Part<DriverLoadView>(); }

  // Takes the place of an earlier view. Null = none.
  void Init(engine::GameObject* viewObject);
  // Kept until there is a view.
  void SetProgress(float progress);
  void SetParent(engine::Transform* parent);
  std::string text() const { return _progInfoText ? _progInfoText->GetText() : ""; }
  void Destroy();

 private:
  float _progress = 0;
  engine::Ref<engine::GameObject> _viewGO;
  engine::Ref<engine::Text> _progInfoText;
};

class Driver : public engine::Component {
 public:
  static constexpr const char* SCENE_DRIVER_NAME = "Driver";
  static constexpr const char* SCENE_UMAIN_NAME = "Launch";
  static constexpr const char* HOSTOBJECT_NAME = "HostObject";
  static constexpr const char* STARTGAME_NAME = "GRUM.UMain";

  static void Fields(auto& f) {
    engine::List<&Driver::themeParkName, &Driver::themeParkMapContent, &Driver::themeParkCustomContent,
                 &Driver::isLoadDll, &Driver::isCheckUpdate, &Driver::isClearPersistentData, &Driver::uDriverRoot>(f);
  }

  std::string themeParkName = "mmo", themeParkMapContent = "cn", themeParkCustomContent;
  bool isLoadDll = false;              // the game's code comes out of a bundle; else it is built in
  bool isCheckUpdate = true;
  bool isClearPersistentData = false;  // for developers: begins with an empty store
  engine::Ref<engine::GameObject> uDriverRoot;  // a canvas for the boot's screen

  // While the scene plays a video of its own, the boot waits.
  void SetPlayingVPState(bool state) { _isPlayingVP = state; }

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override;
  // The host's answer, "callback_checkAppReady".
  bool OnMessage(std::string_view name, std::string_view text) override;

 private:
  void SetUpCanvas();
  void UpdateCanvasScale();

  engine::Routine Begin();
  engine::Routine ShowProgressView();
  engine::Routine ShowConfirmView();
  engine::Routine FirstStage();
  engine::Routine ReadUrlList();
  engine::Routine SecondStage();
  engine::Routine LoadCode();
  engine::Routine TryCode(std::string& failure);
  engine::Routine StartGame();
  static void PlaceStartData(engine::Object* loaded, const std::string& type);

  engine::Ref<engine::RectTransform> _preBGTrans;
  engine::Ref<engine::CanvasScaler> _uDriverRootCanvasScaler;
  update::DriverFiles _files;
  std::optional<CodeModule> _gameCodeModule;
  bool _isPlayingVP = false;
  bool _isHostAsked = false;  // and has not answered yet
};

// What the screen of the boot, or the game's own loading screen, says at the moment.
std::string LoadingText();

// The two scenes between which the boot goes. The driver takes its settings from `prepare`.
void DefineBootScenes(std::function<void(Driver&)> prepare = {});

}  // namespace app
