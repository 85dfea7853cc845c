// The game's own text: as the engine's, with an outline. The outline's shader reads colour, width and softness from the
// material, of which each text has a copy, and finds the glyph's place on the font's texture in the second and third
// texture coordinates: the glyph's quad is larger than the glyph, to have room for the outline.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/graphics/properties.h"
#include "engine/ui/graphic.h"
#include "engine/ui/layout.h"
#include "engine/ui/text_generator.h"

namespace ui {

struct UFontData {
  static void Fields(auto& f) {
    f("m_Font", &UFontData::font);
    f("m_FontSize", &UFontData::fontSize);
    f("m_FontStyle", &UFontData::fontStyle);
    f("m_BestFit", &UFontData::bestFit);
    f("m_MinSize", &UFontData::minSize);
    f("m_MaxSize", &UFontData::maxSize);
    f("m_Alignment", &UFontData::alignment);
    f("m_AlignByGeometry", &UFontData::alignByGeometry);
    f("m_RichText", &UFontData::richText);
    f("m_HorizontalOverflow", &UFontData::horizontalOverflow);
    f("m_VerticalOverflow", &UFontData::verticalOverflow);
    f("m_LineSpacing", &UFontData::lineSpacing);
  }

  engine::Ref<engine::Font> font;
  int32_t fontSize = 14;
  engine::FontStyle fontStyle = engine::FontStyle::Normal;
  bool bestFit = false;
  int32_t minSize = 10, maxSize = 40;
  engine::TextAnchor alignment = engine::TextAnchor::UpperLeft;
  bool alignByGeometry = false;
  bool richText = true;
  engine::HorizontalOverflow horizontalOverflow = engine::HorizontalOverflow::Wrap;
  engine::VerticalOverflow verticalOverflow = engine::VerticalOverflow::Truncate;
  float lineSpacing = 1;

  // Content may hold any sizes.
  void Clamp();
};

class UText : public engine::Graphic, public engine::LayoutSource {
 public:
  static void Fields(auto& f) {
    Graphic::Fields(f);
    f("m_FontData", &UText::_fontData);
    f("m_Text", &UText::_text);
    f("m_OutlineColor", &UText::_outlineColor);
    f("m_OutlineWidth", &UText::_outlineWidth);
    f("m_OutlineSoftness", &UText::_outlineSoftness);
  }

  struct ShaderConstantBuffer {
    inline static const engine::PropertyId OutlineWidth = "_OutlineWidth", OutlineSoftness = "_OutlineSoftness",
                                           OutlineColor = "_OutlineColor";
  };

  const std::string& text() const { return _text; }
  void SetText(const std::string& value);
  engine::Font* font() const { return _fontData.font.Get(); }
  void SetFont(engine::Font* value);

  int32_t fontSize() const { return _fontData.fontSize; }
  void SetFontSize(int32_t value) { Change(_fontData.fontSize, value); }
  engine::FontStyle fontStyle() const { return _fontData.fontStyle; }
  void SetFontStyle(engine::FontStyle value) { Change(_fontData.fontStyle, value); }
  bool supportRichText() const { return _fontData.richText; }
  void SetSupportRichText(bool value) { Change(_fontData.richText, value); }
  bool resizeTextForBestFit() const { return _fontData.bestFit; }
  void SetResizeTextForBestFit(bool value) { Change(_fontData.bestFit, value); }
  int32_t resizeTextMinSize() const { return _fontData.minSize; }
  void SetResizeTextMinSize(int32_t value) { Change(_fontData.minSize, value); }
  int32_t resizeTextMaxSize() const { return _fontData.maxSize; }
  void SetResizeTextMaxSize(int32_t value) { Change(_fontData.maxSize, value); }
  engine::TextAnchor alignment() const { return _fontData.alignment; }
  void SetAlignment(engine::TextAnchor value) { Change(_fontData.alignment, value); }
  bool alignByGeometry() const { return _fontData.alignByGeometry; }
  void SetAlignByGeometry(bool value);
  engine::HorizontalOverflow horizontalOverflow() const { return _fontData.horizontalOverflow; }
  void SetHorizontalOverflow(engine::HorizontalOverflow value) { Change(_fontData.horizontalOverflow, value); }
  engine::VerticalOverflow verticalOverflow() const { return _fontData.verticalOverflow; }
  void SetVerticalOverflow(engine::VerticalOverflow value) { Change(_fontData.verticalOverflow, value); }
  float lineSpacing() const { return _fontData.lineSpacing; }
  void SetLineSpacing(float value) { Change(_fontData.lineSpacing, value); }

  const engine::Color& outlineColor() const { return _outlineColor; }
  void SetOutlineColor(const engine::Color& value);
  // Without a width the quads are those of the glyphs. They grow when they are built next.
  float outlineWidth() const { return _outlineWidth; }
  void SetOutlineWidth(float value);
  int32_t outlineSoftness() const { return _outlineSoftness; }
  void SetOutlineSoftness(int32_t value);
  void OnOutlineValid();

  // The device's own font.
  void AssignDefaultFont() { SetFont(&engine::Font::Default()); }
  void AssignDefaultFontIfNecessary() { if (!font()) AssignDefaultFont(); }

  // Which share of a box a text with this anchor hangs on.
  static engine::Vector2 GetTextAnchorPivot(engine::TextAnchor anchor);

  engine::TextGenerationSettings GetGenerationSettings(engine::Vector2 extents) const;
  engine::TextGenerator& cachedTextGenerator() { return _textCache; }
  engine::TextGenerator& cachedTextGeneratorForLayout() const { return _textCacheForLayout; }
  // Pixels of the generator for each unit of this element.
  float pixelsPerUnit() const;
  // Places on the font's texture are others now.
  void FontTextureChanged();

  // With a material of its own, a copy of it that only this text uses.
  engine::Material* GetMaterial() const override;
  engine::Texture* MainTexture() const override;
  float MinSize(engine::Axis) const override { return 0; }
  float PreferredSize(engine::Axis axis) const override;

  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
  void OnFieldsChanged() override;

 protected:
  void OnPopulateMesh(engine::VertexBuilder& toFill) override;
  engine::Material* GetModifiedMaterial(engine::Material* baseMaterial) override;

 private:
  engine::Material& WriteOutline(engine::Material& material) const;

  UFontData _fontData;
  std::string _text;
  engine::TextGenerator _textCache;
  mutable engine::TextGenerator _textCacheForLayout;
  engine::Color _outlineColor{1, 1, 1, 1};
  float _outlineWidth = 1;
  int32_t _outlineSoftness = 5;
  bool _disableFontTextureRebuiltCallback = false;  // its own glyphs may be what the texture grows for
  friend class FontUpdateTrackerForUText;
  static constexpr size_t Untracked = size_t(-1);
  size_t _trackedAt = Untracked;  // long lists of texts are switched off together
  mutable engine::Ref<engine::Material> _instMaterial, _instSource;  // the copy, and what it was made from
};

// Tells the texts that are shown when the texture of their font is another one. It listens only while there are any.
class FontUpdateTrackerForUText {
 public:
  static void TrackText(UText& text);
  static void UntrackText(UText& text);
  static void RebuildForFont(engine::Font& font);

 private:
  std::vector<engine::Ref<UText>> _tracked;
};

}  // namespace ui
