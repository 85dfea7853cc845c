#include "core/scene/particle_utils.h"
#include "core/scene/transform_utils.h"
#include "core/script/bindings.h"

namespace core {

void BindTransformUtils(lua::Registry& r) {
  r.cls<TransformUtils>("GameEngine.Utils.TransformUtils")
      .members<&TransformUtils::SetP, &TransformUtils::SetS, &TransformUtils::SetR, &TransformUtils::SetPS,
               &TransformUtils::SetPR, &TransformUtils::SetSR, &TransformUtils::SetPSR, &TransformUtils::ResetPSR,
               &TransformUtils::SetAP, &TransformUtils::SetSize, &TransformUtils::SetPivot,
               &TransformUtils::SetFullScreenAdaptation, &TransformUtils::SyncByTargetTransform>();
  r.cls<ParticleUtils>("GameEngine.Utils.ParticleUtils")
      .members<&ParticleUtils::SetParticleStartColor, &ParticleUtils::GetParticleStartColor>();
}

}  // namespace core
