// Base of all that is seen on a canvas. An element marks what of it is out of date; once a frame its mesh is built anew
// by `OnPopulateMesh`, and mesh effects on the same object change it.
//
//   class Square : public Graphic {
//     void OnPopulateMesh(VertexBuilder& mesh) override {
//       mesh.AddQuad(CornersOf(GetRect()->LocalRect(), {0, 0, 1, 1}));
//     }
//   };
#pragma once

#include <array>
#include <memory>

#include "engine/graphics/graphics_fwd.h"
#include "engine/graphics/material.h"
#include "engine/ui/ui_component.h"
#include "engine/ui/ui_fwd.h"
#include "engine/ui/vertex_builder.h"

namespace engine {

// A component that changes the mesh of the element on its object, after it was built, in the order of the components.
class MeshEffect : public UiComponent {
 public:
  virtual void ModifyMesh(VertexBuilder& mesh) = 0;

  void OnEnable() override { Refresh(); }
  void OnDisable() override { Refresh(); }
  void OnFieldsChanged() override { Refresh(); }

 protected:
  void Refresh() const;  // it wants another mesh
};

// A component that decides whether a finger at that place reaches the elements on its object and below.
class RaycastFilter {
 public:
  virtual ~RaycastFilter() = default;
  virtual bool IsRaycastLocationValid(Vector2 /*screenPoint*/, const Camera* /*eventCamera*/) const { return true; }
};

class Graphic : public UiComponent {
 public:
  static void Fields(auto& f) {
    List<&Graphic::_color, &Graphic::_material, &Graphic::raycastTarget, &Graphic::_maskable>(f);
  }

  bool raycastTarget = true;  // fingers can touch it

  const Color& GetColor() const { return _color; }
  virtual void SetColor(const Color& color);
  // What it is drawn with, before masks have their say.
  virtual Material* GetMaterial() const;
  // Null = the standard one.
  virtual void SetMaterial(Material* material);
  static Material& StandardMaterial();
  virtual Texture* MainTexture() const;
  bool Maskable() const { return _maskable; }
  void SetMaskable(bool maskable);

  // A colour that its own is multiplied with, for passing effects: no mesh is built for it.
  Color tint{1, 1, 1, 1};

  Canvas* GetCanvas() const;

  // Nothing happens at once: the frame's update does it. Layout: its preferred size has changed.
  virtual void SetAllDirty();
  virtual void SetVerticesDirty();
  virtual void SetMaterialDirty();
  virtual void SetLayoutDirty();

  // As it was built last.
  const VertexBuilder& Mesh() const { return _mesh; }
  // The same for drawing.
  std::shared_ptr<const Geometry> Shape();
  Material* MaterialForRendering();

  // How many masks clip it.
  int StencilDepth() const;
  // Whether a finger at that point, which lies inside its rectangle, reaches it.
  bool Raycast(Vector2 screenPoint, const Camera* eventCamera) const;

  void OnAdded() override { StandOnRect(); }
  void OnEnable() override;
  void OnDisable() override;
  void OnRectChanged() override { SetVerticesDirty(); }
  void OnHierarchyChanged() override { SetAllDirty(); }
  void OnFieldsChanged() override { SetAllDirty(); }

  // The frame's update only.
  void Rebuild();

 protected:
  // For setters of what the mesh or the preferred size depends on.
  template <class T>
  void Change(T& setting, T value) {
    if (setting == value) return;
    setting = value;
    SetVerticesDirty();
    SetLayoutDirty();
  }

  // Starts with an empty mesh.
  virtual void OnPopulateMesh(VertexBuilder& mesh) = 0;
  virtual void UpdateGeometry();
  // For the masks above.
  virtual Material* GetModifiedMaterial(Material* base);

 private:
  void Mark(bool& dirty);

  Color _color{1, 1, 1, 1};
  Ref<Material> _material;
  bool _maskable = true;

  bool _verticesDirty = false, _materialDirty = false, _isQueued = false;
  VertexBuilder _mesh;
  std::shared_ptr<const Geometry> _shape;
  Ref<Material> _rendering;
};

// Round the rectangle from its lower left corner: up, right, down.
std::array<UiPoint, 4> CornersOf(const Rect& rect, const Rect& uv, Color32 color);

}  // namespace engine
