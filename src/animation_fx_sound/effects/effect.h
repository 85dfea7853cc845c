// What scripts hold of a visual effect: it is there at once, while its object comes later. Until then it remembers
// what is set, and applies it on arrival; afterwards all acts on the object. Records are recycled: who has cleared an
// effect lets go of it. Made by `EffectManager`.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/callback.h"
#include "engine/math.h"
#include "engine/scene/held.h"
#include "resources/res_load_and_inst_helper.h"

namespace animation_fx_sound {

enum class EffectType : int32_t { None, Fight, Scene, Action };

class Effect : public resources::PlainRecord, public std::enable_shared_from_this<Effect> {
 public:
  using LoadEffectFinished = engine::Callback<void(const std::shared_ptr<Effect>& effect)>;

  int32_t id = -1;
  EffectType tp = EffectType::None;
  std::string subTypeStr;  // for scripts
  std::string resPath;
  engine::Ref<engine::GameObject> gameObject;
  resources::ResLoadAndInstHelper::Context loadInfo;
  int32_t layer = -1, sortingOrder = -1;  // for the arrival; -1 = as they are
  LoadEffectFinished on_load_finish;

  void SetActive(bool is_active);
  void SetParent(engine::Transform* t_parent);
  void SetWorldPos(float x, float y, float z) { SetPos({{x, y, z}, false}); }
  void SetLocalPos(float x, float y, float z) { SetPos({{x, y, z}, true}); }
  void SetScale(float x, float y, float z);
  void SetEulerAngle(float x, float y, float z) { SetAngle({{x, y, z}, false}); }
  void SetLocalEulerAngle(float x, float y, float z) { SetAngle({{x, y, z}, true}); }
  void SetLayer(int32_t to);
  void SetSortingOrder(int32_t to);
  // Of all that plays in it.
  void SetSpeed(float speed, bool force_update = false);
  float GetSpeed() const { return _speed; }

  void OnLoadFinish();
  void Reset() { *this = {}; }
  // Gives its object back, or stops waiting for it.
  void End();
  // In the place of its object as long as that hasn't come.
  bool HangsOn(const engine::Transform& bearer) const;

  std::string ToString() const override { return "Effect " + resPath; }

 private:
  struct Placed {
    engine::Vector3 value;
    bool isLocal;
  };
  void SetPos(Placed to);
  void SetAngle(Placed to);

  bool _isActive = true;
  engine::Ref<engine::Transform> _tParent;
  std::optional<Placed> _pos, _angle;
  std::optional<engine::Vector3> _scale;
  float _speed = 1;
  // Values of the object that this effect has changed: the next one may be shown elsewhere.
  std::vector<std::unique_ptr<engine::Hold>> _layers, _orders, _speeds;
};

}  // namespace animation_fx_sound
