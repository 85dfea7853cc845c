// The step that moves, sizes and turns an element, with an entry for each of the three.
#pragma once

#include <vector>

#include "ui/motion/uimg_config.h"

namespace ui {

enum class TweenType { None, Pos = 1, Rotate = 2, Scale = 4, All = -1 };
enum class ValType { None, X = 1, Y = 2, Z = 4, All = -1 };  // flags
enum class CurveType { none, AnimCurve, selection };         // where the ease comes from

struct TweenData {
  static void Fields(auto& f) {
    engine::List<&TweenData::active, &TweenData::tweenType, &TweenData::endValue, &TweenData::startValue,
                 &TweenData::activeVal, &TweenData::isLocal, &TweenData::relativeMove, &TweenData::toTheEnd,
                 &TweenData::oriStart, &TweenData::tweenDelay, &TweenData::duration, &TweenData::rotateMode,
                 &TweenData::usingCurve, &TweenData::curve, &TweenData::tweenEase, &TweenData::isLoop,
                 &TweenData::loopType, &TweenData::loopTimes, &TweenData::tweenChildren,
                 &TweenData::tweenChildrenOffset, &TweenData::startTime, &TweenData::reverseFlag>(f);
  }

  bool active = false;
  TweenType tweenType = TweenType::None;
  engine::Vector3 endValue, startValue;  // places, angles or sizes
  // Of places only. A relative move goes by `endValue` from where the element stands, or comes back there from
  // `startValue` away; always in the world.
  ValType activeVal = ValType::All;
  bool isLocal = true;
  bool relativeMove = false, toTheEnd = false;
  bool oriStart = false;  // from where the element stands instead of `startValue`
  float tweenDelay = 0, duration = 1;
  engine::RotateMode rotateMode = engine::RotateMode::Fast;
  CurveType usingCurve = CurveType::none;
  engine::AnimationCurve curve;
  int tweenEase = 0;
  engine::LoopType loopType = engine::LoopType::Restart;
  int loopTimes = 0;

  // What the designers' tools keep here; no play reads it.
  bool isLoop = false, reverseFlag = false;
  std::vector<engine::Ref<engine::Transform>> tweenChildren;
  std::vector<engine::Vector3> tweenChildrenOffset;
  float startTime = 0;
};

class UIMGConfigTranslate : public engine::AssetOf<UIMGConfigTranslate, UIMGConfig> {
 public:
  static constexpr const char* KindName = "translate step";
  static void Fields(auto& f) {
    UIMGConfig::Fields(f);
    engine::List<&UIMGConfigTranslate::datas>(f);
  }

  std::vector<TweenData> datas{
      {.tweenType = TweenType::Pos}, {.tweenType = TweenType::Rotate}, {.tweenType = TweenType::Scale}};
  // Of the last play.
  TweenList Postweens;
  engine::TweenPtr Scaletween, Rotationtween;

  // Null when there is none.
  TweenData* GetTweenData(TweenType type);
  void SetTweenData(TweenType type, const TweenData& data);

  // The tweens of an earlier play run on. A relative move writes where the element stands into this asset.
  TweenList Play(const Targets& targets) override;
  void Stop(const Targets& targets) override;
  void ResetStatus(const Targets& targets) override { Put(First(targets), &TweenData::startValue); }
  void Skip(const Targets& targets) override { Put(First(targets), &TweenData::endValue); }
  // Those of the last play.
  TweenList GetTween(const Targets& targets) override;

  void TweenPos(engine::Transform* target);
  void TweenScale(engine::Transform* target);
  void TweenRotate(engine::Transform* target);

  static bool HasFlag(int a, int b) { return (a & b) == b; }

 private:
  const TweenData* Active(TweenType type);
  void TweenBy(engine::Transform& target, TweenData& data);
  void Put(engine::Transform* target, engine::Vector3 TweenData::*value);
};

}  // namespace ui
