// Drawing textures onto textures, in main memory: the dynamic atlas is filled this way. A material tells how; its
// shader's pass names choose among what the player can draw:
//
//   "copy"  the source covers the whole target
//   "fill"  the source is stretched into the rectangle of the vector "_VertexRecalculate": (x min, x max, y min, y max),
//           each a share of the target's size
//
// Pixels are replaced, not blended, and sampled from the nearest one.
#pragma once

#include "engine/asset.h"

namespace engine {

class Material : public AssetOf<Material> {
 public:
  static constexpr const char* KindName = "material";
  static void Fields(auto& f) { f("shader", &Material::shader); }
  Material() = default;
  explicit Material(Ref<Shader> madeOn) : shader(std::move(madeOn)) {}

  Ref<Shader> shader;
  std::map<std::string, Vector4, std::less<>> vectors;
};

// A texture that can be drawn on. Game code may show it, not read it.
class RenderTarget : public Texture {
 public:
  RenderTarget(int width, int height) : Texture(Image(width, height)) { readable = false; }

  // Null when the size is no size or exceeds what a picture may hold.
  static RenderTarget* GetTemporary(int width, int height);
  static void ReleaseTemporary(RenderTarget* target);

  // An error line when the material's shader is gone or has no such pass.
  void Draw(const Texture& source, const Material& material, int pass);

 private:
  void Stretch(const Image& source, float left, float right, float bottom, float top);
};

// One for all; it is always there.
Texture& BlackTexture();

}  // namespace engine
