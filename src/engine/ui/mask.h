// Clips all that lies below its object to the shape of the element on it. Masks inside masks clip to what is in both.
#pragma once

#include "engine/graphics/render_state.h"
#include "engine/ui/graphic.h"

namespace engine {

class Mask : public UiComponent, public RaycastFilter {
 public:
  static void Fields(auto& f) { List<&Mask::_showMaskGraphic>(f); }

  bool ShowMaskGraphic() const { return _showMaskGraphic; }
  void SetShowMaskGraphic(bool show);
  // It clips only while there is something to clip to.
  bool IsMasking() const;

  // What its element is drawn with before all that lies below, to mark its shape, and after it, to take the mark away.
  Material* Enter();
  Material* Leave();

  // Outside its rectangle nothing below it can be touched.
  bool IsRaycastLocationValid(Vector2 screenPoint, const Camera* eventCamera) const override;

  void OnEnable() override { TellBelow(); }
  void OnDisable() override { TellBelow(); }
  void OnFieldsChanged() override { TellBelow(); }

 private:
  void TellBelow();
  Material* Stencil(Ref<Material>& held, int reference, int colorMask);
  bool _showMaskGraphic = true;
  Ref<Material> _enter, _leave;
};

// A copy of the material, with the values that it has now, that draws by the stencil. All who ask for the same share
// one, which lives as long as somebody holds it.
Material& StencilMaterial(const Material& base, const StencilState& stencil, int colorMask = 15);

}  // namespace engine
