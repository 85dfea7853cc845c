// The diagnostics overlay that scripts switch on and off: the frame rate and, once that is pressed, developer buttons,
// memory and render figures, facts about the device, profiler counters. One at a time; nothing else depends on it.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/host/profiler.h"
#include "engine/scene/component.h"
#include "engine/ui/gui.h"

namespace app {

// One profiler counter of the overlay.
struct ProfileStateInfo {
  ProfileStateInfo(engine::ProfilerCategory category, const std::string& name, std::string descName)
      : category(category), descName(std::move(descName)), recorder(category, name) {}
  engine::ProfilerCategory category;
  std::string descName;
  engine::ProfilerRecorder recorder;
};

class FPS : public engine::Component {
 public:
  inline static engine::Ref<FPS> instance;

  // Does nothing while there is an overlay, wherever it is.
  static void AddMe(engine::GameObject& object);
  static void DelMe();

  float updateMemUseInfoTime = 5;  // seconds
  std::string logContent;          // shown when there is any
  // Place and width of the frame rate (x, y, width), room above and below texts, step, y and width of the buttons,
  // place of the log, the same room at the bottom, margin, x and line room of the panels.
  std::array<int, 13> uiValues{60, 60, 70, 10, 120, 20, 100, 0, 50, 10, 10, 5, 3};
  int fontSize = 32;
  // Serves "GC", "MEM" (the scripts' memory in megabytes) and "CPROC|" with the text of the parameter field.
  using ProcessLuaRequestD = engine::Callback<std::string(const std::string& request)>;
  ProcessLuaRequestD processLuaRequest;

  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;

  // Over the recorder's whole capacity, however many samples it has.
  static double GetRecorderFrameAverage(const engine::ProfilerRecorder& recorder);
  static std::string GetStatInfoDesc(const ProfileStateInfo& info);
  static std::string GetValueDesc(const engine::ProfilerRecorder& recorder);
  static std::string GetCountDesc(int64_t value);
  static std::string GetBytesDesc(int64_t value);

 private:
  // A button that acts in the next pass and then stays away for a second.
  struct OneShot {
    bool pending = false;
    float lastTime = 0;
  };
  void MeasureFrameRate(float seconds);
  void UpdateMemoryLines();
  void UpdateProfileInfo();
  void Draw();
  void DrawButtons();
  void DrawPanels();
  template <class Action> void DrawOneShot(OneShot& button, int place, const char* text, Action action);
  engine::Rect ButtonArea(int place) const;

  engine::GuiStyle _guiStyle;
  bool _hasStyle = false;
  engine::Vector2 _scrollPos;
  int _frames = 0;
  float _deltaFramesAddTime = 0;
  float _fpsNum = 0;
  bool _isShowInfo = false, _isShowMore = false, _isShowDetail = false;
  OneShot _cgc, _lgc, _rgc, _customProc;
  std::string _customParam = "IGSS", _customRes;
  float _deltaMemUseInfoUpdateAddTime = 0;
  std::string _memUseInfo, _stateInfo, _profileInfo;
  std::vector<ProfileStateInfo> _profileStateInfos;
  engine::ProfilerRecorder _mainThreadRecorder, _waitForPresentRecorder;
};

}  // namespace app
