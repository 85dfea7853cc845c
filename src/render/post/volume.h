// Volumes: places of the scene, or all of it, that change how cameras see. A `Volume` names a profile, a list of
// components; each component is a record of parameters, of which only those that are overridden count. For each camera
// all volumes that it stands in are blended, in the order of their priority, into a stack that the passes read:
//
//   const Bloom& bloom = VolumeManager::Instance().Current().Get<Bloom>();
//   if (bloom.intensity.value > 0) ...
//
// A new kind of component is a class with a field list of parameters, registered as content:
//
//   class Fog : public engine::AssetOf<Fog, VolumeComponentOf<Fog>> {
//    public:
//     static constexpr const char* KindName = "Fog";
//     static void Fields(auto& f) { f("density", &Fog::density); }
//     MinFloatParameter density{0, 0};
//   };
//   VolumeManager::Register<Fog>();
#pragma once

#include <algorithm>
#include <limits>
#include <memory>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "engine/graphics/texture.h"
#include "engine/scene/asset.h"
#include "engine/scene/transform.h"

namespace render {

// Numbers, vectors and colours run from one value to the next; all else jumps.
template <class T>
struct VolumeParameter {
  static void Fields(auto& f) { engine::List<&VolumeParameter::value, &VolumeParameter::overrideState>(f); }
  T value{};
  bool overrideState = false;

  T Allowed(T wanted) const { return wanted; }
};

// Between bounds, whoever writes it.
template <class T>
struct BoundedParameter : VolumeParameter<T> {
  BoundedParameter(T start = {}, T least = std::numeric_limits<T>::lowest(), T most = std::numeric_limits<T>::max())
      : VolumeParameter<T>{start}, min(least), max(most) {}
  T min, max;

  T Allowed(T wanted) const { return wanted >= min ? std::min(wanted, max) : min; }
};
using FloatParameter = BoundedParameter<float>;
using IntParameter = BoundedParameter<int>;

class VolumeComponent : public engine::Asset {
 public:
  bool active = true;

  // Moves `state`, of the same kind, towards the overridden parameters of this one.
  virtual void Override(VolumeComponent& state, float share) const = 0;
  virtual void Take(const VolumeComponent& values) = 0;
};

template <class T>
class VolumeComponentOf : public VolumeComponent {
 public:
  void Override(VolumeComponent& state, float share) const override {
    const auto& self = static_cast<const T&>(*this);
    auto& target = static_cast<T&>(state);
    auto visit = [&](const char*, auto member) {
      const auto& wanted = self.*member;
      if (wanted.overrideState)
        (target.*member).value = Between((target.*member).value, wanted.Allowed(wanted.value), share);
    };
    T::Fields(visit);
  }
  void Take(const VolumeComponent& values) override {
    auto visit = [&](const char*, auto member) {
      static_cast<T&>(*this).*member = static_cast<const T&>(values).*member;
    };
    T::Fields(visit);
  }

 private:
  template <class V>
  static V Between(const V& from, const V& to, float share) {
    if constexpr (std::is_same_v<V, int>) return from + int(float(to - from) * share);
    else if constexpr (!std::is_same_v<V, bool> && requires { engine::Lerp(from, to, share); })
      return engine::Lerp(from, to, share);
    else return share > 0 ? to : from;
  }
};

class VolumeProfile : public engine::AssetOf<VolumeProfile> {
 public:
  static constexpr const char* KindName = "volumeProfile";
  static void Fields(auto& f) { engine::List<&VolumeProfile::components>(f); }
  std::vector<engine::Ref<VolumeComponent>> components;
};

// Global, or as large as the box and sphere colliders of its object, beyond which it fades out.
class Volume : public engine::Component {
 public:
  static void Fields(auto& f) {
    engine::List<&Volume::isGlobal, &Volume::priority, &Volume::blendDistance, &Volume::weight, &Volume::sharedProfile>(
        f);
  }
  bool isGlobal = true;
  float priority = 0;  // later ones lie over earlier ones
  float blendDistance = 0, weight = 1;
  engine::Ref<VolumeProfile> sharedProfile;

  // How much it counts at that place, from 0 to 1.
  float Share(engine::Vector3 place) const;

  void OnEnable() override;
  void OnDisable() override;
};

// One component of each kind, blended.
class VolumeStack {
 public:
  template <class T>
  const T& Get() const { return static_cast<const T&>(*_components.at(typeid(T))); }

 private:
  friend class VolumeManager;
  std::unordered_map<std::type_index, std::unique_ptr<VolumeComponent>> _components;
};

class VolumeManager {
 public:
  static VolumeManager& Instance() { return engine::Part<VolumeManager>(); }

  template <class T>
  static void Register() {
    engine::Assets::Register<T>();
    Kinds()[typeid(T)] = [] { return std::unique_ptr<VolumeComponent>(std::make_unique<T>()); };
  }

  VolumeManager();
  std::unique_ptr<VolumeStack> CreateStack() const;
  VolumeStack& Main() { return *_main; }
  const VolumeStack& Current() const { return _current ? *_current : *_main; }
  // Null = the main one. Whoever ends a stack that may be current says so first.
  void SetCurrent(VolumeStack* stack) { _current = stack; }

  // Anew from the defaults, for somebody who stands at the trigger; without one only global volumes count.
  void Update(VolumeStack& stack, const engine::Transform* trigger, uint32_t layerMask);

 private:
  friend class Volume;
  using Maker = std::unique_ptr<VolumeComponent> (*)();
  static std::unordered_map<std::type_index, Maker>& Kinds();

  std::vector<engine::Ref<Volume>> _volumes;
  std::unique_ptr<VolumeStack> _defaults, _main;
  VolumeStack* _current = nullptr;
};

}  // namespace render
