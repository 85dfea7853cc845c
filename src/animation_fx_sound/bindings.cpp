#include "animation_fx_sound/bindings.h"

namespace animation_fx_sound {

void RegisterComponents() {}

void BindAnimationFxSound(lua::Registry& registry) {
  RegisterComponents();
  BindSound(registry);
}

}  // namespace animation_fx_sound
