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
  r.cls<UIMGComBase, Component>().members<&UIMGComBase::Skip>();
  using Clip = UIMGPlayAnimation;
  r.cls<Clip, UIMGComBase>()
      .members<&Clip::Play, &Clip::Stop, &Clip::Pause, &Clip::Resume, &Clip::SetTime, &Clip::ResetAni, &Clip::SkipAni,
               &Clip::ResetAniStatus, &Clip::SkipAniStatus, &Clip::AddFinishCallback, &Clip::ClearAniEvent,
               &Clip::target, &Clip::isloop, &Clip::clipName, &Clip::delay, &Clip::playDirection>();
  r.enumeration<Direction>("UIMG.Direction");
}

void BindMovers(lua::Registry& r) {
  r.cls<UIAnimationHelper, Component>()
      .members<&UIAnimationHelper::GetPlayOrder, &UIAnimationHelper::StartPlay2, &UIAnimationHelper::StopToEnd>();

  using Follow = UIFollowTargetMgr;
  r.cls<Follow>("GameEngine.GameUse.UIFollowTargetMgr")
      .prop<&Follow::instance>("instance")
      .fn<&Follow::BindWorldObj>("BindWorldObj", nullptr)
      .members<&Follow::BindWorldPos, &Follow::UnBind, &Follow::LateUpdate>();
  using Curve = UIFollowCurve;
  r.cls<Curve, Component>()
      .members<&Curve::Add, &Curve::Remove, &Curve::Clear, &Curve::TargetMin, &Curve::TargetMax, &Curve::posMin,
               &Curve::posMax, &Curve::scaleMin>()
      .prop<&Curve::scaleMax>("scaleMax")
      .members<&Curve::sizeMin, &Curve::sizeMax>();

  using Chase = ChasePosition;
  r.cls<Chase, Component>()
      .members<&Chase::Play, &Chase::SetDestPos, &Chase::delay, &Chase::destScale, &Chase::speed, &Chase::speedAdd,
               &Chase::speedLimit, &Chase::wait>();
  using Drop = DropPosition;
  r.cls<Drop, Component>()
      .members<&Drop::Play, &Drop::boundReverse, &Drop::boundX, &Drop::destY, &Drop::maxSpeed, &Drop::speed,
               &Drop::speedAdd>();
  using Dots = DynamicParabolaMeshRenderer;
  r.cls<Dots, Component>()
      .prop<&Dots::pointCount, &Dots::SetPointCount>("pointCount")
      .members<&Dots::SetPoint, &Dots::UpdateMesh, &Dots::SetColor, &Dots::startWidth, &Dots::endWidth,
               &Dots::material>();

  using Switcher = SpriteStateSwitcher;
  r.cls<Switcher, Component>()
      .members<&Switcher::SetSpriteByIndex, &Switcher::NextSprite, &Switcher::PreviousSprite,
               &Switcher::GetSpriteByIndex, &Switcher::RefreshCurrentSprite, &Switcher::StopTransition>()
      .prop<&Switcher::CurrentIndex>("CurrentIndex")
      .prop<&Switcher::CurrentSprite>("CurrentSprite")
      .prop<&Switcher::SpriteCount>("SpriteCount")
      .members<&Switcher::enableSmoothTransition, &Switcher::targetRenderer, &Switcher::transitionDuration,
               &Switcher::transitionType>();

  using Fly = FlyTrackTween;
  r.cls<Fly, Component>("GameEngine.Utils.FlyTrackTween")
      .fn<&Fly::Play>("Play", 1)
      .members<&Fly::IsPlayEnd, &Fly::Update, &Fly::GetTotalTime>();
  r.cls<FlyTweenAlpha, Fly>();
  r.cls<FlyTweenFill, Fly>()
      .members<&FlyTweenFill::endValue, &FlyTweenFill::time>();
  r.cls<FlyTweenPosition, Fly>()
      .members<&FlyTweenPosition::positionOffset, &FlyTweenPosition::reset>();
  r.cls<FlyTweenScale, Fly>();
}

}  // namespace ui
