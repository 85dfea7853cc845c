// What lies behind a panel and keeps fingers from the scene: nothing to be seen, a plain sprite, or the scene as it was
// when the panel opened, blurred. The picture is taken once and costs nothing from then on.
#pragma once

#include "engine/graphics/material.h"
#include "engine/graphics/sprite.h"
#include "engine/scene/component.h"
#include "engine/ui/ui_image.h"
#include "ui/capture/scene_capture.h"

namespace ui {

class UIMask : public engine::Component {
 public:
  enum class UIMaskType : int32_t { None, Black, Normal, Blur, BlurScene };  // the last one is plainly coloured

  static void Fields(auto& f) {
    engine::List<&UIMask::maskSprite, &UIMask::bgColor, &UIMask::defaultUIResolutionBlurSize, &UIMask::rtDownSample,
                 &UIMask::maskType, &UIMask::noneColor>(f);
  }

  engine::Ref<engine::Sprite> maskSprite;    // the common one when there is none
  engine::Color bgColor{1, 1, 1, 1};
  float defaultUIResolutionBlurSize = 3;     // on a screen of 1080 pixels across
  int32_t rtDownSample = 4;                  // the blurred picture is so many times narrower than the screen
  UIMaskType maskType = UIMaskType::None;
  engine::Color noneColor{1, 1, 1, 0};

  // Colours, sprites and sizes set since the last time take effect. Any number is accepted.
  void SetMaskType(int32_t type);
  // Shows at the next change of the type.
  void SetBGColor(engine::Color color) { bgColor = color; }
  UIMaskType CurrentMaskType() const { return maskType; }

  void OnCreate() override;
  void OnStart() override;
  void OnShown() override;  // with the type that it came with
  void OnDisable() override;
  void OnDestroy() override;
  void OnCopy(engine::Traces& traces) const override;

 private:
  static constexpr int32_t minRenderTexWidth = 270;

  // Null, with an error line, without their shaders.
  engine::Material* UiMaterial();
  engine::Material* GaussianBlurMaterial();
  void Blur();
  void AddCaptureCommands(const engine::TargetId& picture, engine::CommandBuffer& commands);

  UIMaskType _ownType = UIMaskType::None;
  bool _hasStarted = false;
  engine::Ref<engine::UiImage> _maskBg;
  engine::Ref<engine::Sprite> _blackSprite;
  engine::Ref<engine::Material> _uiMaterial, _gaussianBlurMaterial;
  SceneCapture _capture;
};

}  // namespace ui
