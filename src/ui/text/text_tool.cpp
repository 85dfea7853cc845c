#include "ui/text/text_tool.h"

#include "engine/ui/rect_transform.h"

namespace ui {

using namespace engine;

namespace {

TextGenerator::Character CharacterAt(Text& t, int32_t index) {
  const auto& characters = t.CachedTextGenerator().Characters();
  return index >= 0 && size_t(index) < characters.size() ? characters[size_t(index)] : TextGenerator::Character();
}

template <class T>
std::vector<T> OfLines(Text& t, T TextGenerator::Line::*value) {
  std::vector<T> values;
  for (const TextGenerator::Line& line : t.CachedTextGenerator().Lines()) values.push_back(line.*value);
  return values;
}

}  // namespace

void TextTool::PopulateText(Text& t, std::string_view content) {
  const RectTransform* rect = t.GetRect();
  t.CachedTextGenerator().Populate(content, t.GetGenerationSettings(rect ? rect->SizeDelta() : Vector2()));
}

Vector2 TextTool::GetCharPos(Text& t, int32_t charIndex) {
  return CharacterAt(t, charIndex).cursor * (1 / t.PixelsPerUnit());
}
float TextTool::GetCharWidth(Text& t, int32_t charIndex) { return CharacterAt(t, charIndex).width / t.PixelsPerUnit(); }

std::vector<int32_t> TextTool::GetLineStartIndex(Text& t) { return OfLines(t, &TextGenerator::Line::start); }
std::vector<int32_t> TextTool::GetLineHeight(Text& t) { return OfLines(t, &TextGenerator::Line::height); }
std::vector<float> TextTool::GetLineTopY(Text& t) { return OfLines(t, &TextGenerator::Line::top); }

}  // namespace ui
