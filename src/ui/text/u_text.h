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
    f("m_FontData", &UText::m_FontData);
    f("m_Text", &UText::m_Text);
    f("m_OutlineColor", &UText::m_OutlineColor);
    f("m_OutlineWidth", &UText::m_OutlineWidth);
    f("m_OutlineSoftness", &UText::m_OutlineSoftness);
  }

  struct ShaderConstantBuffer {
    inline static const engine::PropertyId OutlineWidth = "_OutlineWidth", OutlineSoftness = "_OutlineSoftness",
                                           OutlineColor = "_OutlineColor";
  };

  const std::string& text() const { return m_Text; }
  void SetText(const std::string& value);
  engine::Font* font() const { return m_FontData.font.Get(); }
  void SetFont(engine::Font* value);

  int32_t fontSize() const { return m_FontData.fontSize; }
  void SetFontSize(int32_t value) { Change(m_FontData.fontSize, value); }
  engine::FontStyle fontStyle() const { return m_FontData.fontStyle; }
  void SetFontStyle(engine::FontStyle value) { Change(m_FontData.fontStyle, value); }
  bool supportRichText() const { return m_FontData.richText; }
  void SetSupportRichText(bool value) { Change(m_FontData.richText, value); }
  bool resizeTextForBestFit() const { return m_FontData.bestFit; }
  void SetResizeTextForBestFit(bool value) { Change(m_FontData.bestFit, value); }
  int32_t resizeTextMinSize() const { return m_FontData.minSize; }
  void SetResizeTextMinSize(int32_t value) { Change(m_FontData.minSize, value); }
  int32_t resizeTextMaxSize() const { return m_FontData.maxSize; }
  void SetResizeTextMaxSize(int32_t value) { Change(m_FontData.maxSize, value); }
  engine::TextAnchor alignment() const { return m_FontData.alignment; }
  void SetAlignment(engine::TextAnchor value) { Change(m_FontData.alignment, value); }
  bool alignByGeometry() const { return m_FontData.alignByGeometry; }
  void SetAlignByGeometry(bool value);
  engine::HorizontalOverflow horizontalOverflow() const { return m_FontData.horizontalOverflow; }
  void SetHorizontalOverflow(engine::HorizontalOverflow value) { Change(m_FontData.horizontalOverflow, value); }
  engine::VerticalOverflow verticalOverflow() const { return m_FontData.verticalOverflow; }
  void SetVerticalOverflow(engine::VerticalOverflow value) { Change(m_FontData.verticalOverflow, value); }
  float lineSpacing() const { return m_FontData.lineSpacing; }
  void SetLineSpacing(float value) { Change(m_FontData.lineSpacing, value); }

  const engine::Color& outlineColor() const { return m_OutlineColor; }
  void SetOutlineColor(const engine::Color& value);
  // Without a width the quads are those of the glyphs. They grow when they are built next.
  float outlineWidth() const { return m_OutlineWidth; }
  void SetOutlineWidth(float value);
  int32_t outlineSoftness() const { return m_OutlineSoftness; }
  void SetOutlineSoftness(int32_t value);
  void OnOutlineValid();

  // The device's own font.
  void AssignDefaultFont() { SetFont(&engine::Font::Default()); }
  void AssignDefaultFontIfNecessary() { if (!font()) AssignDefaultFont(); }

  // Which share of a box a text with this anchor hangs on.
  static engine::Vector2 GetTextAnchorPivot(engine::TextAnchor anchor);

  engine::TextGenerationSettings GetGenerationSettings(engine::Vector2 extents) const;
  engine::TextGenerator& cachedTextGenerator() { return m_TextCache; }
  engine::TextGenerator& cachedTextGeneratorForLayout() const { return m_TextCacheForLayout; }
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
  template <class T>
  void Change(T& setting, T value) {
    if (setting == value) return;
    setting = value;
    SetVerticesDirty();
    SetLayoutDirty();
  }
  engine::Material& WriteOutline(engine::Material& material) const;

  UFontData m_FontData;
  std::string m_Text;
  engine::TextGenerator m_TextCache;
  mutable engine::TextGenerator m_TextCacheForLayout;
  engine::Color m_OutlineColor{1, 1, 1, 1};
  float m_OutlineWidth = 1;
  int32_t m_OutlineSoftness = 5;
  bool m_DisableFontTextureRebuiltCallback = false;  // its own glyphs may be what the texture grows for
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
  std::vector<engine::Ref<UText>> s_Tracked;
};

}  // namespace ui
