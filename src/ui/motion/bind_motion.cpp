#include "core/script/script_paths.h"
#include "ui/bindings.h"
#include "ui/motion/dynamic_parabola_mesh_renderer.h"
#include "ui/motion/fly_tweens.h"
#include "ui/motion/movers.h"
#include "ui/motion/sprite_state_switcher.h"
#include "ui/motion/ui_animation_helper.h"
#include "ui/motion/ui_follow_curve.h"
#include "ui/motion/ui_follow_target_mgr.h"
#include "ui/motion/uimg_players.h"

namespace ui {

using engine::Component;

void BindMotionGraphics(lua::Registry& r) {
  r.cls<UIMGComBase, Component>("UIMG.UIMGComBase").fn<&UIMGComBase::Skip>("Skip");
  using Clip = UIMGPlayAnimation;
  r.cls<Clip, UIMGComBase>("UIMG.UIMGPlayAnimation")
      .fn<&Clip::Play>("Play")
      .fn<&Clip::Stop>("Stop")
      .fn<&Clip::Pause>("Pause")
      .fn<&Clip::Resume>("Resume")
      .fn<&Clip::SetTime>("SetTime")
      .fn<&Clip::ResetAni>("ResetAni")
      .fn<&Clip::SkipAni>("SkipAni")
      .fn<&Clip::ResetAniStatus>("ResetAniStatus")
      .fn<&Clip::SkipAniStatus>("SkipAniStatus")
      .fn<&Clip::AddFinishCallback>("AddFinishCallback")
      .fn<&Clip::ClearAniEvent>("ClearAniEvent")
      .prop<&Clip::target>("target")
      .prop<&Clip::isloop>("isloop")
      .prop<&Clip::clipName>("clipName")
      .prop<&Clip::delay>("delay")
      .prop<&Clip::playDirection>("playDirection");
  r.enumeration<Direction>(
      "UIMG.Direction",
      {{"Reverse", Direction::Reverse}, {"Toggle", Direction::Toggle}, {"Forward", Direction::Forward}});
}

void BindMovers(lua::Registry& r) {
  r.cls<UIAnimationHelper, Component>(core::paths::UIAnimationHelper)
      .fn<&UIAnimationHelper::GetPlayOrder>("GetPlayOrder")
      .fn<&UIAnimationHelper::StartPlay2>("StartPlay2")
      .fn<&UIAnimationHelper::StopToEnd>("StopToEnd");

  using Follow = UIFollowTargetMgr;
  r.cls<Follow>("GameEngine.GameUse.UIFollowTargetMgr")
      .prop<&Follow::instance>("instance")
      .fn<&Follow::BindWorldObj>("BindWorldObj", nullptr)
      .fn<&Follow::BindWorldPos>("BindWorldPos")
      .fn<&Follow::UnBind>("UnBind")
      .fn<&Follow::LateUpdate>("LateUpdate");
  using Curve = UIFollowCurve;
  r.cls<Curve, Component>("GameEngine.GameUse.UIFollowCurve")
      .fn<&Curve::Add>("Add")
      .fn<&Curve::Remove>("Remove")
      .fn<&Curve::Clear>("Clear")
      .prop<&Curve::TargetMin>("TargetMin")
      .prop<&Curve::TargetMax>("TargetMax")
      .prop<&Curve::posMin>("posMin")
      .prop<&Curve::posMax>("posMax")
      .prop<&Curve::scaleMin>("scaleMin")
      .prop<&Curve::scaleMax>("scaleMax")
      .prop<&Curve::sizeMin>("sizeMin")
      .prop<&Curve::sizeMax>("sizeMax");

  using Chase = ChasePosition;
  r.cls<Chase, Component>("GameEngine.Utils.ChasePosition")
      .fn<&Chase::Play>("Play")
      .fn<&Chase::SetDestPos>("SetDestPos")
      .prop<&Chase::delay>("delay")
      .prop<&Chase::destScale>("destScale")
      .prop<&Chase::speed>("speed")
      .prop<&Chase::speedAdd>("speedAdd")
      .prop<&Chase::speedLimit>("speedLimit")
      .prop<&Chase::wait>("wait");
  using Drop = DropPosition;
  r.cls<Drop, Component>("GameEngine.Utils.DropPosition")
      .fn<&Drop::Play>("Play")
      .prop<&Drop::boundReverse>("boundReverse")
      .prop<&Drop::boundX>("boundX")
      .prop<&Drop::destY>("destY")
      .prop<&Drop::maxSpeed>("maxSpeed")
      .prop<&Drop::speed>("speed")
      .prop<&Drop::speedAdd>("speedAdd");
  using Dots = DynamicParabolaMeshRenderer;
  r.cls<Dots, Component>("GameEngine.Utils.DynamicParabolaMeshRenderer")
      .prop<&Dots::pointCount, &Dots::SetPointCount>("pointCount")
      .fn<&Dots::SetPoint>("SetPoint")
      .fn<&Dots::UpdateMesh>("UpdateMesh")
      .fn<&Dots::SetColor>("SetColor")
      .prop<&Dots::startWidth>("startWidth")
      .prop<&Dots::endWidth>("endWidth")
      .prop<&Dots::material>("material");

  using Switcher = SpriteStateSwitcher;
  r.cls<Switcher, Component>("GameScript.SpriteStateSwitcher")
      .fn<&Switcher::SetSpriteByIndex>("SetSpriteByIndex")
      .fn<&Switcher::NextSprite>("NextSprite")
      .fn<&Switcher::PreviousSprite>("PreviousSprite")
      .fn<&Switcher::GetSpriteByIndex>("GetSpriteByIndex")
      .fn<&Switcher::RefreshCurrentSprite>("RefreshCurrentSprite")
      .fn<&Switcher::StopTransition>("StopTransition")
      .prop<&Switcher::CurrentIndex>("CurrentIndex")
      .prop<&Switcher::CurrentSprite>("CurrentSprite")
      .prop<&Switcher::SpriteCount>("SpriteCount")
      .prop<&Switcher::enableSmoothTransition>("enableSmoothTransition")
      .prop<&Switcher::targetRenderer>("targetRenderer")
      .prop<&Switcher::transitionDuration>("transitionDuration")
      .prop<&Switcher::transitionType>("transitionType");

  using Fly = FlyTrackTween;
  r.cls<Fly, Component>("GameEngine.Utils.FlyTrackTween")
      .fn<&Fly::Play>("Play", 1)
      .fn<&Fly::IsPlayEnd>("IsPlayEnd")
      .fn<&Fly::Update>("Update")
      .fn<&Fly::GetTotalTime>("GetTotalTime");
  r.cls<FlyTweenAlpha, Fly>("GameEngine.Utils.FlyTweenAlpha");
  r.cls<FlyTweenFill, Fly>("GameEngine.Utils.FlyTweenFill")
      .prop<&FlyTweenFill::endValue>("endValue")
      .prop<&FlyTweenFill::time>("time");
  r.cls<FlyTweenPosition, Fly>("GameEngine.Utils.FlyTweenPosition")
      .prop<&FlyTweenPosition::positionOffset>("positionOffset")
      .prop<&FlyTweenPosition::reset>("reset");
  r.cls<FlyTweenScale, Fly>("GameEngine.Utils.FlyTweenScale");
}

}  // namespace ui
