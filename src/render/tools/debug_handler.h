// Views of the picture for developers: what is drawn over and over, or the wires of all shapes. The settings stand in
// panels of a debug window; they reach the drawing through the handler that a renderer may be given, and no renderer of
// the game has one.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "render/frame/mini_additional_camera_data.h"
#include "render/frame/rendering_data.h"

namespace render {

enum class DebugWireframeMode { None, Wireframe, SolidWireframe, ShadedWireframe };
enum class DebugOverdrawMode { None, All };
enum class DebugSceneOverrideMode { None, Overdraw, Wireframe, SolidWireframe, ShadedWireframe };

// What a window shows: a title, a hint, and the number that the widget changes, if any.
struct DebugWidget {
  std::string displayName, tooltip;
  std::function<int()> get = {};
  std::function<void(int)> set = {};
  std::function<bool()> isHidden = {};
};
struct DebugPanel {
  std::string displayName;
  std::vector<DebugWidget> widgets;
};

class DebugDisplayRendering {
 public:
  DebugWireframeMode wireframeMode() const { return _wireframeMode; }
  void SetWireframeMode(DebugWireframeMode mode);
  DebugOverdrawMode overdrawMode() const { return _overdrawMode; }
  void SetOverdrawMode(DebugOverdrawMode mode);

  DebugSceneOverrideMode sceneOverrideMode = DebugSceneOverrideMode::None;  // follows the two
  void UpdateDebugSceneOverrideMode();

  bool areAnySettingsActive() const { return sceneOverrideMode != DebugSceneOverrideMode::None; }
  bool TryGetScreenClearColor(engine::Color& color) const;
  DebugPanel CreatePanel();

 private:
  DebugWireframeMode _wireframeMode = DebugWireframeMode::None;
  DebugOverdrawMode _overdrawMode = DebugOverdrawMode::None;
};

class DebugDisplayStats {
 public:
  DebugPanel CreatePanel() const;
};

class MiniPipelineVolumeDebugSettings {
 public:
  engine::Ref<engine::Camera> selectedCamera;
  // Null without a camera that has settings.
  const VolumeStack* selectedCameraVolumeStack() const;
  uint32_t selectedCameraLayerMask() const;
  engine::Vector3 selectedCameraPosition() const;

 private:
  const MiniAdditionalCameraData* Data() const;
};

// One for the player.
class MiniRenderPipelineDebugDisplaySettings {
 public:
  static MiniRenderPipelineDebugDisplaySettings& Instance() {
    return engine::Part<MiniRenderPipelineDebugDisplaySettings>();
  }
  DebugDisplayStats displayStats;
  DebugDisplayRendering renderingSettings;
  MiniPipelineVolumeDebugSettings volumeSettings;

  bool areAnySettingsActive() const { return renderingSettings.areAnySettingsActive(); }
  // While a pipeline is there, the window shows these.
  std::vector<DebugPanel> panels;
  void RegisterDebug();
  void UnregisterDebug() { panels.clear(); }
};

class DebugHandler {
 public:
  engine::Ref<engine::Material> _replacementMaterial, _overdrawMaterial;

  MiniRenderPipelineDebugDisplaySettings& debugDisplaySettings() const {
    return MiniRenderPipelineDebugDisplaySettings::Instance();
  }
  DebugDisplayRendering& renderingSettings() const { return debugDisplaySettings().renderingSettings; }
  bool areAnySettingsActive() const { return debugDisplaySettings().areAnySettingsActive(); }
  bool IsActiveForCamera(const CameraData& cameraData) const {
    return !cameraData.isPreviewCamera() && areAnySettingsActive();
  }
  bool TryGetScreenClearColor(engine::Color& color) const { return renderingSettings().TryGetScreenClearColor(color); }
  bool IsScreenClearNeeded() const {
    engine::Color ignored;
    return TryGetScreenClearColor(ignored);
  }

  // What a view changes of a draw.
  struct RenderSetup {
    bool wireframe = false;
    engine::Ref<engine::Material> overrideMaterial;
    int overridePass = 0;
  };
  using DrawFunction = std::function<void(const RenderSetup&)>;
  // Draws once, or twice where wires lie over the shapes.
  void DrawWithDebugRenderState(engine::RenderContext& context, engine::CommandBuffer& cmd,
                                const engine::DrawSettings& drawingSettings, const DrawFunction& drawFunction);

 private:
  void SetupShaderProperties(engine::CommandBuffer& cmd, int passIndex) const;
};

}  // namespace render
