#include "core/script/script_paths.h"
#include "ui/bindings.h"
#include "ui/touch/duck_stick.h"
#include "ui/touch/easy_duck.h"
#include "ui/touch/touch_scene_helper.h"

namespace ui {

void BindTouch(lua::Registry& registry) {
  // Scripts that hold the layer or a finger may go on reading it when the layer has ended.
  registry.cls<EasyDuck>(core::paths::EasyDuck)
      .prop<[] { return EasyDuck::Instance().shared_from_this(); }>("Instance")
      .prop<&EasyDuck::Count>("Count")
      .prop<&EasyDuck::touchCount>("touchCount")
      .fn<[](const EasyDuck& self, int32_t index) { return engine::Touch(self.GetTouch(index)); }>("GetTouch")
      .fn<[](const EasyDuck& self, int32_t index) { return self.GetDuckFinger(index).shared_from_this(); }>(
          "GetDuckFinger");
  registry.cls<engine::Touch>(core::paths::Touch)
      .prop<&engine::Touch::fingerId>("fingerId")
      .prop<&engine::Touch::phase>("phase")
      .prop<&engine::Touch::position>("position");
  registry.enumeration<engine::TouchPhase>("Engine.TouchPhase", {{"Began", engine::TouchPhase::Began},
                                                                 {"Moved", engine::TouchPhase::Moved},
                                                                 {"Stationary", engine::TouchPhase::Stationary},
                                                                 {"Ended", engine::TouchPhase::Ended},
                                                                 {"Canceled", engine::TouchPhase::Cancelled}});
  registry.cls<DuckFinger>(core::paths::DuckFinger)
      .prop<&DuckFinger::startPosition>("startPosition")
      .prop<&DuckFinger::deltaPosition>("deltaPosition")
      .prop<&DuckFinger::nowPosition>("nowPosition")
      .prop<&DuckFinger::startTime>("startTime")
      .prop<&DuckFinger::deltaTime>("deltaTime")
      .prop<&DuckFinger::useTime>("useTime")
      .prop<&DuckFinger::nowTime>("nowTime")
      .prop<&DuckFinger::phase>("phase")
      .prop<&DuckFinger::onGUI>("onGUI")
      .prop<&DuckFinger::onDuck>("onDuck")
      .prop<&DuckFinger::uiGO>("uiGO")
      .prop<&DuckFinger::touchIndex>("touchIndex")
      .prop<&DuckFinger::fingerId>("fingerId");
  registry.enumeration<DuckPhase>(core::paths::DuckPhase, {{"Began", DuckPhase::Began},
                                                           {"Touch", DuckPhase::Touch},
                                                           {"Wait", DuckPhase::Wait},
                                                           {"Ended", DuckPhase::Ended}});
}

void BindTouchAreas(lua::Registry& registry) {
  registry.cls<DuckStick>(core::paths::DuckStick)
      .fn<&DuckStick::AddDuckStick>("AddDuckStick")
      .fn<&DuckStick::Contains>("Contains")
      .fn<&DuckStick::Dispose>("Dispose")
      .fn<&DuckStick::Update>("Update")
      .prop<&DuckStick::stickImage>("stickImage")
      .prop<&DuckStick::thumbImage>("thumbImage")
      .prop<&DuckStick::arrowImage>("arrowImage")
      .prop<&DuckStick::Actived, &DuckStick::SetActived>("Actived")
      .prop<&DuckStick::bgSize, &DuckStick::SetBgSize>("bgSize")
      .prop<&DuckStick::thumbSize, &DuckStick::SetThumbSize>("thumbSize")
      .prop<&DuckStick::arrowSize, &DuckStick::SetArrowSize>("arrowSize")
      .prop<&DuckStick::keySimc, &DuckStick::SetKeySimc>("keySimc")
      .prop<&DuckStick::onUse>("onUse")
      .prop<&DuckStick::Rt>("Rt")
      .prop<&DuckStick::stick>("stick");
  registry.enumeration<DuckStick::StickType>(core::paths::StickType, {{"Static", DuckStick::StickType::Static}});

  using Scene = TouchSceneHelper;
  registry.cls<Scene>(core::paths::TouchSceneHelper)
      .prop<&Scene::instance>("instance")
      .fn<&Scene::EnableTouch>("EnableTouch")
      .fn<&Scene::DisableTouch>("DisableTouch")
      .fn<&Scene::SetTouchState>("SetTouchState")
      .fn<&Scene::ResetTouch>("ResetTouch")
      .fn<&Scene::Update>("Update");
  registry.callback<Scene::TouchStartFunc::Signature>(core::paths::TouchStartFunc);
  registry.callback<Scene::TouchUpdateFunc::Signature>(core::paths::TouchUpdateFunc);
  registry.callback<Scene::TouchClickFunc::Signature>(core::paths::TouchClickFunc);
  registry.callback<Scene::TouchUpFunc::Signature>(core::paths::TouchUpFunc);
}

}  // namespace ui
