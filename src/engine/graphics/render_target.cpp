#include "engine/graphics/render_target.h"

#include <algorithm>
#include <cmath>

#include "engine/console.h"
#include "engine/game_object.h"

namespace engine {

RenderTarget* RenderTarget::GetTemporary(int width, int height) {
  if (width <= 0 || height <= 0 || width > MaxImagePixels / height) return nullptr;
  return &Assets::Create<RenderTarget>("TemporaryTarget", width, height);
}

void RenderTarget::ReleaseTemporary(RenderTarget* target) { GameObject::DestroyNow(target); }

void RenderTarget::Draw(const Texture& source, const Material& material, int pass) {
  const Shader* shader = material.shader.Get();
  std::string_view program;
  if (shader && pass >= 0 && size_t(pass) < shader->passes.size()) program = shader->passes[size_t(pass)];
  if (program == "copy") {
    Stretch(source.image, 0, 1, 0, 1);
  } else if (program == "fill") {
    const auto area = material.vectors.find("_VertexRecalculate");
    if (area != material.vectors.end()) Stretch(source.image, area->second.x, area->second.y, area->second.z, area->second.w);
  } else {
    Console::Error("material \"" + material.Name() + "\" can't draw pass " + std::to_string(pass));
  }
}

void RenderTarget::Stretch(const Image& source, float left, float right, float bottom, float top) {
  // Pixels of the target whose centres lie inside, each with the source pixel that it shows.
  const auto map = [](float from, float to, int size, int sourceSize) {
    std::vector<std::pair<int, int>> pixels;
    if (!(from < to) || sourceSize == 0) return pixels;
    const float start = from * float(size), length = (to - from) * float(size);
    const int first = int(std::ceil(std::clamp(start, 0.0f, float(size)) - 0.5f));
    for (int i = first; i < size && float(i) + 0.5f < start + length; ++i)
      pixels.emplace_back(i, std::min(int((float(i) + 0.5f - start) / length * float(sourceSize)), sourceSize - 1));
    return pixels;
  };
  const auto columns = map(left, right, image.width, source.width);
  for (const auto& [y, sourceY] : map(bottom, top, image.height, source.height))
    for (const auto& [x, sourceX] : columns) image.At(x, y) = source.At(sourceX, sourceY);
}

Texture& BlackTexture() {
  static Ref<Texture> black;  // held, so that no clean-up takes it; each player has its own
  if (!black) black = &Assets::Create<Texture>("Black", Image(1, 1));
  return *black;
}

}  // namespace engine
