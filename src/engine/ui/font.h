// A typeface: content with the bytes of a font file. Texts ask it for glyphs, which it paints on one texture as they
// are wanted. When that texture grows or starts anew, all places on it are others: `Fonts::textureRebuilt` tells
// everybody who keeps some.
#pragma once

#include <map>
#include <memory>
#include <unordered_map>

#include "engine/callback.h"
#include "engine/graphics/material.h"
#include "engine/graphics/texture.h"
#include "engine/math.h"
#include "engine/scene/asset.h"

namespace engine {

enum class FontStyle { Normal, Bold, Italic, BoldAndItalic };

// In pixels, from the pen's place on the base line; y goes up.
struct Glyph {
  float advance = 0;
  Rect box;  // empty for what has no picture
  Rect uv;   // in shares of the texture
};

// Of a line of text, in pixels: from the top to the base line, and to the next line's top.
struct FontLine {
  float ascent = 0, height = 0;
};

class Font : public AssetOf<Font> {
 public:
  static constexpr const char* KindName = "font";
  static void Fields(auto& f) { List<&Font::dynamic, &Font::size>(f); }
  Font();
  // Of a file in any of the usual formats. Bytes that are none make a font without glyphs.
  explicit Font(std::string bytes);
  ~Font() override;

  // A font that isn't dynamic has but one size.
  bool dynamic = true;
  int size = 0;

  // A character without a glyph, here and in the fallback font, has no picture and is as wide as it is high.
  Glyph GetGlyph(char32_t character, int pixels, FontStyle style);
  // The same width, without painting anything.
  float GetAdvance(char32_t character, int pixels, FontStyle style);
  FontLine GetLine(int pixels) const;

  // White, with the glyphs as transparency. Null before the first one.
  Texture* GetTexture() const { return _texture.Get(); }
  // For mesh renderers that show texts of it; the text brings its texture along.
  Material& GetMaterial();
  // Counts how often places on it have changed.
  int TextureVersion() const { return _version; }

  // The device's own, for texts that name none.
  static Font& Default();
  // The device's font with Chinese characters, for those that other fonts lack.
  static Font& Fallback();

  bool HoldsOthers() const override { return false; }
  std::string_view Data() const override { return _data.bytes; }
  bool Read(const Json& fields, const Blob& data) override;

 private:
  struct Face;
  struct Key {
    char32_t character;
    int pixels;
    FontStyle style;
    auto operator<=>(const Key&) const = default;
  };
  struct Painted {
    Rect box;
    int x = 0, y = 0;  // on the texture
  };

  void Open();
  // The font's own face or, for what that lacks, the fallback font's; null where neither has the character.
  const Face* FaceWith(char32_t character) const;
  Painted Paint(const Key& key);
  // Room on the texture, a pixel apart from all others.
  bool Place(int width, int height, Painted& glyph);
  void Grow();

  Blob _data;
  std::unique_ptr<Face> _face;  // null without glyphs
  std::map<Key, Painted> _glyphs;
  std::unordered_map<char32_t, float> _advances;  // in shares of the size
  Ref<Texture> _texture;
  Ref<Material> _material;
  int _x = 0, _y = 0, _row = 0;  // where the next glyph goes; the height of its row
  int _version = 0;
};
extern template class AssetOf<Font>;

struct Fonts {
  static Fonts& Instance();
  CallbackList<void(Font&)> textureRebuilt;
  Ref<Font> standard, fallback;
};

}  // namespace engine
