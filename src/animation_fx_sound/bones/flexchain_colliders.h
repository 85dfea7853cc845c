// What spring chains stay out of, or inside: a head, a body, limbs, the floor. They sit on the model's bones; chains
// that list them prepare each once a frame, then ask it point by point.
#pragma once

#include "engine/math.h"
#include "engine/scene/component.h"

namespace animation_fx_sound {

class FlexchainColliderBaseV2 : public engine::Component {
 public:
  static void Fields(auto& f) {
    engine::List<&FlexchainColliderBaseV2::m_Direction, &FlexchainColliderBaseV2::m_Center,
                 &FlexchainColliderBaseV2::m_Bound>(f);
  }
  enum class Direction { X, Y, Z };
  enum class Bound { Outside, Inside };

  Direction m_Direction = Direction::Y;  // a capsule runs along it, a plane faces that way
  engine::Vector3 m_Center;              // in local space
  Bound m_Bound = Bound::Outside;
  int64_t PrepareFrame = 0;  // the last one; kept by the chains

  // Brings the shape into the world.
  virtual void Prepare() {}
  // Moves a point that is where it mustn't be; tells whether it has.
  virtual bool Collide(engine::Vector3& /*position*/, float /*particleRadius*/) const { return false; }
};

// A sphere, or a capsule whose ends may differ in size.
class FlexchainColliderV2 : public FlexchainColliderBaseV2 {
 public:
  static void Fields(auto& f) {
    FlexchainColliderBaseV2::Fields(f);
    engine::List<&FlexchainColliderV2::m_Radius, &FlexchainColliderV2::m_Height, &FlexchainColliderV2::m_Radius2>(f);
  }
  float m_Radius = 0.5f;
  float m_Height = 0;   // of a capsule, ends included
  float m_Radius2 = 0;  // of its second end; 0 = the same

  void Prepare() override;
  bool Collide(engine::Vector3& position, float particleRadius) const override;

 private:
  // In the world. Both ends of a sphere are its centre.
  engine::Vector3 _c0, _c1;
  float _scaledRadius = 0, _scaledRadius2 = 0;
};

// Holds points themselves, whatever their radius.
class FlexchainPlaneColliderV2 : public FlexchainColliderBaseV2 {
 public:
  static void Fields(auto& f) { FlexchainColliderBaseV2::Fields(f); }

  void Prepare() override;
  bool Collide(engine::Vector3& position, float particleRadius) const override;

 private:
  engine::Vector3 _normal;
  float _distance = 0;
};

}  // namespace animation_fx_sound
