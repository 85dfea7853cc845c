#include "engine/ui/text_mesh.h"

#include <algorithm>

#include "engine/scene/game_object.h"

namespace engine {

void TextMesh::OnCreate() {
  if (!Owner().GetComponent<MeshRenderer>()) Owner().AddComponent<MeshRenderer>();
}

const Texture* TextMesh::MainTexture() { return _settings.font ? _settings.font->GetTexture() : nullptr; }

const Mesh* TextMesh::GetMesh() {
  constexpr int UsualSize = 13;
  constexpr float UnitsPerPixel = 0.1f;
  Font& used = font ? *font : Font::Default();
  // The box is as large as the text: its pivot is the anchor, and its lines are aligned in it.
  TextGenerationSettings settings{.font = &used,
                                  .fontSize = fontSize > 0    ? fontSize
                                              : used.size > 0 ? used.size
                                                              : UsualSize,
                                  .fontStyle = fontStyle,
                                  .color = color,
                                  .lineSpacing = lineSpacing,
                                  .richText = richText,
                                  .textAnchor = TextAnchor(alignment),
                                  .horizontalOverflow = HorizontalOverflow::Overflow,
                                  .verticalOverflow = VerticalOverflow::Overflow,
                                  .pivot = {float(int(anchor) % 3) / 2, 1 - float(int(anchor) / 3) / 2}};
  settings.generationExtents = _settings.generationExtents;
  const float unitsPerPixel = characterSize * UnitsPerPixel;
  if (text == _shown && settings == _settings && tabSize == _tabSize && unitsPerPixel == _unitsPerPixel &&
      used.TextureVersion() == _textureVersion)
    return &_mesh;

  std::string spaced;
  for (const char c : text)
    spaced.append(c == '\t' ? size_t(std::clamp(tabSize, 0.0f, 100.0f)) : 1, c == '\t' ? ' ' : c);
  settings.generationExtents = {_generator.PreferredWidth(spaced, settings),
                                _generator.PreferredHeight(spaced, settings)};
  _generator.Invalidate();
  _generator.Populate(spaced, settings);

  Geometry& shape = _mesh.Edit();
  shape = {};
  const auto& vertices = _generator.Vertices();
  for (size_t i = 0; i + 4 < vertices.size(); i += 4) {  // without the end
    const UiVertex* const corner = &vertices[i];
    if (corner[0].position.x == corner[1].position.x) continue;  // blanks
    const auto at = [&](int k) { return corner[k].position * unitsPerPixel; };
    const auto uv = [&](int k) { return Vector2{corner[k].uv0.x, corner[k].uv0.y}; };
    shape.AddQuad({at(0), at(1), at(2), at(3)}, {uv(0), uv(1), uv(2), uv(3)}, ToColor(corner->color));
  }
  _shown = text;
  _settings = settings;
  _tabSize = tabSize;
  _unitsPerPixel = unitsPerPixel;
  _textureVersion = used.TextureVersion();
  return &_mesh;
}

}  // namespace engine
