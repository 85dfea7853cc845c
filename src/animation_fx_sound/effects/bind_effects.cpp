#include "animation_fx_sound/bindings.h"
#include "animation_fx_sound/effects/effect_manager.h"
#include "animation_fx_sound/effects/model_binded_effect.h"

namespace animation_fx_sound {

void BindEffects(lua::Registry& r) {
  using Effects = EffectManager;
  using Vector3 = engine::Vector3;
  using Path = const std::string&;
  using Parent = engine::Transform*;
  using Loaded = Effect::LoadEffectFinished;
  static constexpr Vector3 Nowhere = Effects::UN_INIT_POS;

  r.enumeration<EffectType>("GameEngine.GameEffectNS.EffectType");
  r.callback<Loaded::Signature>("GameEngine.GameEffectNS.EffectManager.LoadEffectFinished");
  r.cls<Effects>("GameEngine.GameEffectNS.EffectManager")
      .fn<[] { return Effects::GetInstance().shared_from_this(); }>("GetInstance")
      .prop<&Effects::effectQuality, &Effects::SetEffectQuality>("effectQuality")
      .members<&Effects::ClearEffect, &Effects::AdjustEffectLimitNum, &Effects::SetFightEffectSpeed>()
      .members<&Effects::Destroy>()
      .fn<[](Effects&, const engine::GameObject& go) { Effects::SetEffectObjActiveByQualityLevel(go); }>(
          "SetEffectObjActiveByQualityLevel")
      .fn<[](Effects& self, EffectType type, Path path, bool always, bool inView, Vector3 world, Loaded loaded) {
        return self.CreateEffect(type, path, always, inView, world, Nowhere, nullptr, loaded);
      }>("CreateEffect", nullptr)
      .fn<[](Effects& self, EffectType type, Path path, bool always, bool inView, Vector3 local, Parent parent,
             Loaded loaded) {
        return self.CreateEffect(type, path, always, inView, Nowhere, local, parent, loaded);
      }>("CreateEffect", nullptr)
      .fn<[](Effects& self, EffectType type, Path path, bool always, bool inView, Vector3 world, Vector3 local,
             Parent parent, Loaded loaded, Loaded luaLoaded) {
        return self.CreateEffect(type, path, always, inView, world, local, parent, luaLoaded ? luaLoaded : loaded);
      }>("CreateEffect", nullptr, nullptr);

  r.cls<Effect>("GameEngine.GameEffectNS.Effect")
      .members<&Effect::id, &Effect::tp, &Effect::subTypeStr, &Effect::gameObject, &Effect::layer,
               &Effect::sortingOrder, &Effect::on_load_finish>()
      .members<&Effect::Reset, &Effect::SetActive, &Effect::SetParent, &Effect::SetWorldPos, &Effect::SetLocalPos,
               &Effect::SetScale, &Effect::SetEulerAngle, &Effect::SetLocalEulerAngle, &Effect::SetLayer,
               &Effect::SetSortingOrder>()
      .fn<&Effect::SetSpeed>("SetSpeed", false)
      .fn<&Effect::Reset>("OnDestroy");

  using Bound = ModelBindedEffect;
  r.cls<Bound, engine::Component>()
      .members<&Bound::TryLoadClipEffects, &Bound::IsClipNameNeedLoadEffect, &Bound::GetNeedLoadEffectClipName,
               &Bound::ClearLoadEffects, &Bound::GetTransformByName, &Bound::onLoadRes>();
}

}  // namespace animation_fx_sound
