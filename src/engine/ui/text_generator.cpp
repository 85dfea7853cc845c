#include "engine/ui/text_generator.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/rich_text.h"
#include "engine/utf8.h"

namespace engine {

namespace {
bool IsBlank(char32_t c) { return c == ' ' || c == '\t' || c == 0x3000; }
// Lines may break at both sides of these.
bool IsIdeograph(char32_t c) { return c >= 0x2E80 && !(c >= 0xFB00 && c < 0xFF00); }
// Rounding must not cost a text that was measured before its last line.
constexpr float Tolerance = 0.25f;
}  // namespace

void TextGenerator::Read(std::string_view text, const TextGenerationSettings& settings, int fontSize) {
  const std::u32string characters = DecodeUtf8(text);
  const auto pixels = [&](int size) {
    const float wanted = float(size) * settings.scaleFactor;
    return wanted > 1 ? int(std::min(std::round(wanted), 10000.0f)) : 1;
  };
  Font& font = *settings.font;
  const int base = font.dynamic ? pixels(fontSize) : std::max(font.size, 1);
  _source.assign(characters.size(), {.style = settings.fontStyle, .pixels = base, .color = ToColor32(settings.color)});
  if (settings.richText)
    ReadRichText(characters, [&](size_t i, const RichStyle& style) {
      Source& source = _source[i];
      source.isTag = style.isTag;
      source.style = FontStyle(int(source.style) | (style.bold ? int(FontStyle::Bold) : 0) |
                               (style.italic ? int(FontStyle::Italic) : 0));
      if (style.size && font.dynamic) source.pixels = pixels(*style.size);
      if (style.color) {
        source.color = *style.color;
        source.color.a = uint8_t(source.color.a * ToColor32(settings.color).a / 255);
      }
    });
  for (size_t i = 0; i < characters.size(); ++i) {
    Source& source = _source[i];
    source.character = characters[i];
    if (!source.isTag && source.character >= ' ')
      source.advance = font.GetAdvance(source.character, source.pixels, source.style);
  }
}

std::vector<TextGenerator::Span> TextGenerator::Break(const TextGenerationSettings& settings) const {
  const bool wraps = settings.horizontalOverflow == HorizontalOverflow::Wrap;
  const float limit = settings.generationExtents.x + Tolerance;
  std::vector<Span> lines(1);
  float pen = 0;                // from the line's start
  size_t breakAt = 0;           // the last place where the line may end
  float penAtBreak = 0, widthAtBreak = 0;
  const auto endLine = [&](size_t at) {
    lines.back().end = at;
    lines.push_back({.start = at});
  };
  for (size_t i = 0; i < _source.size(); ++i) {
    const Source& source = _source[i];
    if (source.isTag) continue;
    if (source.character == '\n') {
      endLine(i + 1);
      pen = 0;
      breakAt = i + 1;
      continue;
    }
    const bool isBlank = IsBlank(source.character);
    const auto mayEnd = [&](size_t at) {
      breakAt = at;
      penAtBreak = pen;
      widthAtBreak = lines.back().width;
    };
    if (IsIdeograph(source.character) && !isBlank) mayEnd(i);
    if (wraps && !isBlank && pen > 0 && pen + source.advance > limit) {
      if (breakAt <= lines.back().start) mayEnd(i);  // one long word
      lines.back().width = widthAtBreak;
      endLine(breakAt);
      pen -= penAtBreak;
      lines.back().width = pen;
    }
    pen += source.advance;
    if (!isBlank) lines.back().width = pen;
    if (isBlank || IsIdeograph(source.character)) mayEnd(i + 1);
  }
  lines.back().end = _source.size();

  for (Span& line : lines) {
    int pixels = 0;
    for (size_t i = line.start; i < line.end; ++i)
      if (!_source[i].isTag) pixels = std::max(pixels, _source[i].pixels);
    if (pixels == 0) pixels = _source.empty() ? 0 : _source[std::min(line.start, _source.size() - 1)].pixels;
    const FontLine metrics = settings.font->GetLine(pixels);
    line.ascent = metrics.ascent;
    line.height = metrics.height;
  }
  return lines;
}

float TextGenerator::Height(const std::vector<Span>& lines, float spacing) {
  float height = 0;
  for (const Span& line : lines) height += line.height * (&line == &lines.back() ? 1 : spacing);
  return height;
}

bool TextGenerator::Fits(std::string_view text, const TextGenerationSettings& settings, int fontSize) {
  Read(text, settings, fontSize);
  const std::vector<Span> lines = Break(settings);
  return Height(lines, settings.lineSpacing) <= settings.generationExtents.y + Tolerance &&
         std::ranges::all_of(lines,
                             [&](const Span& line) { return line.width <= settings.generationExtents.x + Tolerance; });
}

void TextGenerator::Populate(std::string_view text, const TextGenerationSettings& settings) {
  if (_isValid && text == _text && settings == _settings) return;
  _text = text;
  _settings = settings;
  _isValid = true;
  _vertices.clear();
  _characters.clear();
  _lines.clear();
  _fontSize = settings.fontSize;
  if (text.empty() || !settings.font) return;

  if (settings.resizeTextForBestFit) {
    int low = std::max(settings.resizeTextMinSize, 1), high = std::max(settings.resizeTextMaxSize, low);
    while (low < high) {
      const int middle = high - (high - low) / 2;
      if (Fits(text, settings, middle)) low = middle;
      else high = middle - 1;
    }
    _fontSize = low;
  }
  Read(text, settings, _fontSize);
  const std::vector<Span> lines = Break(settings);
  // A glyph painted for the end of the text may move those of its beginning.
  for (int tries = 0, version = -1; tries < 3 && version != settings.font->TextureVersion(); ++tries) {
    version = settings.font->TextureVersion();
    Build(lines, settings);
  }
  _isValid = true;  // the texture's notice may have come here, too
}

void TextGenerator::Build(const std::vector<Span>& lines, const TextGenerationSettings& settings) {
  _vertices.clear();
  _characters.clear();
  _lines.clear();
  Font& font = *settings.font;
  const Vector2 extents = settings.generationExtents;
  const int column = int(settings.textAnchor) % 3, row = int(settings.textAnchor) / 3;

  size_t shown = lines.size();
  if (settings.verticalOverflow == VerticalOverflow::Truncate) {
    float bottom = 0;
    for (shown = 0; shown < lines.size(); ++shown) {
      if (bottom + lines[shown].height > extents.y + Tolerance) break;
      bottom += lines[shown].height * settings.lineSpacing;
    }
  }
  if (shown == 0) return;
  const float height = Height({lines.begin(), lines.begin() + ptrdiff_t(shown)}, settings.lineSpacing);
  const float left = -settings.pivot.x * extents.x, boxTop = (1 - settings.pivot.y) * extents.y;
  float top = std::round(boxTop - (extents.y - height) * 0.5f * float(row));

  Vector2 pen, low{INFINITY, INFINITY}, high{-INFINITY, -INFINITY};  // of what can be seen
  const auto addQuad = [&](Rect box, Rect uv, Color32 color) {
    UiVertex corner{.color = color};
    const float right = box.x + box.width, boxTopEdge = box.y + box.height;
    const auto add = [&](float x, float y, float u, float v) {
      corner.position = {x, y, 0};
      corner.uv0 = {u, v, 0, 0};
      _vertices.push_back(corner);
    };
    add(box.x, boxTopEdge, uv.x, uv.y + uv.height);
    add(right, boxTopEdge, uv.x + uv.width, uv.y + uv.height);
    add(right, box.y, uv.x + uv.width, uv.y);
    add(box.x, box.y, uv.x, uv.y);
  };
  for (size_t l = 0; l < shown; ++l) {
    const Span& line = lines[l];
    pen = {std::round(left + (extents.x - line.width) * 0.5f * float(column)), top - line.ascent};
    _lines.push_back({int(line.start), int(line.height), top});
    for (size_t i = line.start; i < line.end; ++i) {
      const Source& source = _source[i];
      _characters.push_back({{pen.x, top}, source.advance});
      Glyph glyph;
      if (source.advance > 0) glyph = font.GetGlyph(source.character, source.pixels, source.style);
      const Rect box{pen.x + glyph.box.x, pen.y + glyph.box.y, glyph.box.width, glyph.box.height};
      if (box.width > 0) {
        low = {std::min(low.x, box.x), std::min(low.y, box.y)};
        high = {std::max(high.x, box.x + box.width), std::max(high.y, box.y + box.height)};
      }
      addQuad(box, glyph.uv, source.color);
      pen.x += source.advance;
    }
    if (l + 1 < shown) top -= line.height * settings.lineSpacing;
  }
  _characters.push_back({{pen.x, top}, 0});
  addQuad({pen.x, pen.y, 0, 0}, {}, ToColor32(settings.color));

  if (settings.alignByGeometry && low.x <= high.x) {
    const Vector2 move{left + (extents.x - (high.x - low.x)) * 0.5f * float(column) - low.x,
                       boxTop - (extents.y - (high.y - low.y)) * 0.5f * float(row) - high.y};
    for (UiVertex& vertex : _vertices) vertex.position = vertex.position + Vector3{move.x, move.y, 0};
  }
}

float TextGenerator::PreferredWidth(std::string_view text, TextGenerationSettings settings) {
  if (text.empty() || !settings.font) return 0;
  settings.horizontalOverflow = HorizontalOverflow::Overflow;
  Read(text, settings, settings.fontSize);
  float width = 0;
  for (const Span& line : Break(settings)) width = std::max(width, line.width);
  return width;
}

float TextGenerator::PreferredHeight(std::string_view text, TextGenerationSettings settings) {
  if (text.empty() || !settings.font) return 0;
  Read(text, settings, settings.fontSize);
  return Height(Break(settings), settings.lineSpacing);
}

}  // namespace engine
