// Scene objects that are drawn: base of the sprite, mesh and line renderers. Content shares materials between them;
// `GetMaterial` gives the renderer a copy of its own, which goes with it.
#pragma once

#include <memory>
#include <vector>

#include "engine/graphics/drawable.h"
#include "engine/graphics/material.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/sprite.h"

namespace engine {

// Nothing here casts shadows or is lit by probes: whoever copies a renderer, or draws for a real screen, reads these.
enum class ShadowCasting { Off, On, TwoSided, ShadowsOnly };
enum class LightProbes { Off, Blend };

class Renderer : public Drawable {
 public:
  static void Fields(auto& f) {
    Drawable::Fields(f);
    f("materials", &Renderer::sharedMaterials);
    List<&Renderer::shadowCastingMode, &Renderer::receiveShadows, &Renderer::shadowBias, &Renderer::lightProbeUsage>(f);
  }
  static void Copied(auto& f) { List<&Renderer::_properties>(f); }

  // As many as the mesh has parts; an empty one draws with the plain material.
  std::vector<Ref<Material>> sharedMaterials;

  ShadowCasting shadowCastingMode = ShadowCasting::On;
  bool receiveShadows = true;
  float shadowBias = 0;
  LightProbes lightProbeUsage = LightProbes::Blend;

  // Too small to be drawn. Its switch is left to everybody else, who may use it meanwhile.
  bool isCulled = false;
  bool IsSeenBy(const Camera& /*camera*/) const override { return !isCulled; }

  Material* SharedMaterial() const { return sharedMaterials.empty() ? nullptr : sharedMaterials[0].Get(); }
  void SetSharedMaterial(Material* material);
  // This renderer's own copy, made at the first call. Null when there is nothing to copy.
  Material* GetMaterial(size_t index = 0);
  void SetMaterial(Material* material) { SetSharedMaterial(material); }

  // Culling runs only for pictures that somebody wants, so an enabled renderer counts as seen by a camera. Who drives
  // the player may say otherwise; the object's components hear of it.
  void SetVisible(bool visible);

  // Values of this renderer alone, which stand before those of its materials; a copy is kept.
  void SetPropertyBlock(const PropertyBlock& block);
  const PropertyBlock* GetPropertyBlock() const { return _properties.get(); }

  const Material* PartMaterial(int part) const override;
  void OnCopy(Traces& traces) const override;  // what the original does to its own materials isn't seen on copies
  void OnDestroy() override;

 protected:
  std::shared_ptr<const PropertyBlock> _properties;

 private:
  std::vector<Ref<Material>> _own;
  bool _isVisible = true;
};

class SpriteRenderer : public Renderer {
 public:
  static void Fields(auto& f) {
    Renderer::Fields(f);
    List<&SpriteRenderer::sprite, &SpriteRenderer::color, &SpriteRenderer::flipX, &SpriteRenderer::flipY,
         &SpriteRenderer::drawMode, &SpriteRenderer::size>(f);
  }

  Ref<Sprite> sprite;
  Color color{1, 1, 1, 1};
  bool flipX = false, flipY = false;
  SpriteDrawMode drawMode = SpriteDrawMode::Simple;
  Vector2 size{1, 1};  // in units, for the modes that stretch

  std::optional<Bounds> WorldBounds() const override;
  void Record(const Camera& camera, int part, CommandBuffer& commands) override;

 private:
  Rect Area() const;
  Matrix4x4 Place() const;

  // The shape of the last drawing, and all that it was made of: most sprites look the same for many frames.
  struct Look {
    Rect area, pixels, uv;
    Vector4 border;
    Color color;
    SpriteDrawMode mode;
    float pixelsPerUnit;
    friend bool operator==(const Look&, const Look&) = default;
  } _look{};
  std::shared_ptr<const Geometry> _shape;
};

// What the mesh renderer on the same object draws.
class MeshSource : public Component {
 public:
  virtual const Mesh* GetMesh() = 0;
  // Stands before the material's; null = none of its own.
  virtual const Texture* MainTexture() { return nullptr; }
};

class MeshFilter : public MeshSource {
 public:
  static void Fields(auto& f) { List<&MeshFilter::mesh>(f); }
  Ref<Mesh> mesh;
  const Mesh* GetMesh() override { return mesh.Get(); }
};

class MeshRenderer : public Renderer {
 public:
  static void Fields(auto& f) { Renderer::Fields(f); }

  std::optional<Bounds> WorldBounds() const override;
  int PartCount() const override;
  void Record(const Camera& camera, int part, CommandBuffer& commands) override;

 private:
  const Mesh* GetMesh() const;
};

// A band through its points that always faces the camera.
class LineRenderer : public Renderer {
 public:
  static void Fields(auto& f) {
    Renderer::Fields(f);
    List<&LineRenderer::points, &LineRenderer::startWidth, &LineRenderer::endWidth, &LineRenderer::startColor,
         &LineRenderer::endColor, &LineRenderer::useWorldSpace, &LineRenderer::loop>(f);
  }

  std::vector<Vector3> points;
  float startWidth = 1, endWidth = 1;
  Color startColor{1, 1, 1, 1}, endColor{1, 1, 1, 1};
  bool useWorldSpace = true, loop = false;

  std::optional<Bounds> WorldBounds() const override;
  void Record(const Camera& camera, int part, CommandBuffer& commands) override;
};

}  // namespace engine
