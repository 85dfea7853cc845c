#include "ui/motion/uimg_config.h"

#include "engine/parts.h"

namespace ui {

using namespace engine;

void UIMGConfig::ClearTween(const TweenPtr& tween) {
  if (tween) tween->Kill();
}

void UIMGConfigTweenAlpha::SetAlpha(const Targets& targets, float alpha) {
  if (CanvasGroup* group = First<CanvasGroup>(targets)) group->alpha = alpha;
}

TweenList UIMGConfigTweenAlpha::Play(const Targets& targets) {
  CanvasGroup* const group = First<CanvasGroup>(targets);
  if (!group || m_startValue == m_endValue) return {};
  group->alpha = m_startValue;
  const TweenPtr tween = Part<Tweens>().To(
      *group, [group] { return group->alpha; }, [group](float alpha) { group->alpha = alpha; }, m_endValue, m_duration);
  tween->ease = m_ease;
  tween->loops = m_loopTime;
  tween->loopType = m_loopType;
  return {tween};
}

TweenList UIMGConfigColorChg::PlayColorGradient(int forward, Transform* target) {
  if (!target) return {};
  GetColorRenderer(*target);
  if (!m_image) return {};
  gradientRate = forward == 1 ? 0 : 1;
  // It ends with the image on which it began, or endless ones would pile up with every screen that opens.
  const Ref<UIMGConfigColorChg> self = this;
  const TweenPtr tween = Part<Tweens>().To(
      *m_image, [self] { return self ? self->gradientRate : 0; },
      [self](float rate) {
        if (!self) return;
        self->gradientRate = rate;
        if (self->m_image) self->m_image->SetColor(self->m_ColorGradient.Evaluate(rate));
      },
      1 - gradientRate, duration);
  tween->delay = delay;
  tween->loops = loopTimes;
  tween->loopType = loopType;
  return {tween};
}

TweenList UIMGConfigChgSprite::Play(const Targets& targets) {
  if (UiImage* image = First<UiImage>(targets)) image->SetSprite(targetSprite.Get());
  return {};
}

}  // namespace ui
