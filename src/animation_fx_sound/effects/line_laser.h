// A beam between two objects, drawn by the line renderer beside it: a straight one that grows towards its target, a
// bolt of lightning, or a curve that bows sideways. Configured by content, or by `SetStartAndTarget`.
#pragma once

#include <random>
#include <vector>

#include "engine/graphics/renderer.h"

namespace animation_fx_sound {

enum class LaserType { Default, Lighting, Bezier };

class LineLaser : public engine::Component {
 public:
  static void Fields(auto& f) {
    engine::List<&LineLaser::type, &LineLaser::startTrans, &LineLaser::targetTrans, &LineLaser::moveSpeed,
                 &LineLaser::isNeedMove, &LineLaser::mainTextureLength, &LineLaser::noiseTextureLength,
                 &LineLaser::mainTextureOffset, &LineLaser::noiseTextureOffset, &LineLaser::yOffset, &LineLaser::detail,
                 &LineLaser::displacement, &LineLaser::dirOffset, &LineLaser::veticalOffset, &LineLaser::vertexCount>(
        f);
  }

  LaserType type = LaserType::Default;
  engine::Ref<engine::Transform> startTrans, targetTrans;
  // Straight beams: growth in units a second, or whole at once; tiles a unit of length, for noise and mask alike.
  float moveSpeed = 3.5f;
  bool isNeedMove = true;
  float mainTextureLength = 1, noiseTextureLength = 1;
  engine::Vector2 mainTextureOffset, noiseTextureOffset;
  float yOffset = 0;  // raises both ends of the others
  // Lightning: how far its middle is moved at most, halved at each split; below `detail` nothing is split any more.
  float detail = 1, displacement = 3.5f;
  // Curves: where the bow lies, from 0 at the start to 1 at the end, and how far to the side; steps along the way.
  float dirOffset = 0, veticalOffset = 0;
  int vertexCount = 0;

  void SetStartAndTarget(engine::Transform* Start, engine::Transform* Target);

  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  using Vector3 = engine::Vector3;

  void UpdateStraight(Vector3 start, Vector3 target);
  Vector3 CurrentEnd(Vector3 start, Vector3 target) const;
  void Split(Vector3 from, Vector3 to, float displaced, int depth);
  void UpdateBezier(Vector3 start, Vector3 target);

  engine::Ref<engine::LineRenderer> _laser;
  engine::Ref<engine::Material> _laserMaterial;  // its own: each beam is as long as it is
  float _mainTiles = 1, _noiseTiles = 1;         // of the frame before
  float _curTime = 0;                            // seconds that it has grown
  std::minstd_rand _chance{uint32_t(InstanceId())};
};

}  // namespace animation_fx_sound
