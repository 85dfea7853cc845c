#include "core/scene/particle_utils.h"
#include "core/scene/transform_utils.h"
#include "core/script/bindings.h"

namespace core {

void BindTransformUtils(lua::Registry& r) {
  r.cls<TransformUtils>("GameEngine.Utils.TransformUtils")
      .fn<&TransformUtils::SetP>("SetP")
      .fn<&TransformUtils::SetS>("SetS")
      .fn<&TransformUtils::SetR>("SetR")
      .fn<&TransformUtils::SetPS>("SetPS")
      .fn<&TransformUtils::SetPR>("SetPR")
      .fn<&TransformUtils::SetSR>("SetSR")
      .fn<&TransformUtils::SetPSR>("SetPSR")
      .fn<&TransformUtils::ResetPSR>("ResetPSR")
      .fn<&TransformUtils::SetAP>("SetAP")
      .fn<&TransformUtils::SetSize>("SetSize")
      .fn<&TransformUtils::SetPivot>("SetPivot")
      .fn<&TransformUtils::SetFullScreenAdaptation>("SetFullScreenAdaptation")
      .fn<&TransformUtils::SyncByTargetTransform>("SyncByTargetTransform");
  r.cls<ParticleUtils>("GameEngine.Utils.ParticleUtils")
      .fn<&ParticleUtils::SetParticleStartColor>("SetParticleStartColor")
      .fn<&ParticleUtils::GetParticleStartColor>("GetParticleStartColor");
}

}  // namespace core
