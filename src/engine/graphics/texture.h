// Pictures as content, and what can be drawn on. The lowest row comes first. A texture has a size and a pixel format
// from the start, but bytes only from the first time that somebody writes to it: a target that nobody looks at costs
// nothing.
#pragma once

#include "engine/graphics/image.h"
#include "engine/scene/asset.h"

namespace engine {

// What a pixel holds. The wide formats of high dynamic range are kept, and read back, as four bytes.
enum class PixelFormat { None, R8, Alpha8, RGB24, RGBA32, RGBAHalf, R11G11B10 };
// 0, 1 or 4.
constexpr int BytesPerPixel(PixelFormat format) {
  return format == PixelFormat::None ? 0 : format == PixelFormat::R8 || format == PixelFormat::Alpha8 ? 1 : 4;
}

enum class FilterMode { Point, Bilinear, Trilinear };
enum class WrapMode { Repeat, Clamp, Mirror, MirrorOnce };

class Texture : public AssetOf<Texture> {
 public:
  static constexpr const char* KindName = "texture";
  static void Fields(auto& f) { List<&Texture::readable, &Texture::filterMode, &Texture::wrapMode>(f); }
  Texture() = default;
  explicit Texture(const Image& picture) { SetImage(picture); }
  // Transparent black, without bytes. A size below 1 counts as 1.
  Texture(int width, int height, PixelFormat format = PixelFormat::RGBA32);

  // Whether game code may ask for the pixels. The player itself always has them.
  bool readable = true;
  FilterMode filterMode = FilterMode::Bilinear;
  WrapMode wrapMode = WrapMode::Clamp;

  int Width() const { return _width; }
  int Height() const { return _height; }
  PixelFormat Format() const { return _format; }

  // Must lie inside. What was never written is transparent black. One red byte reads as a red, opaque pixel, one byte
  // of transparency as a white one.
  Color32 At(int x, int y) const;
  void Set(int x, int y, Color32 colour);

  // All of it, or a part; what lies outside is transparent black.
  Image ToImage() const { return ToImage(0, 0, _width, _height); }
  Image ToImage(int x, int y, int width, int height) const;
  // Takes over the picture's size; the format becomes RGBA32.
  void SetImage(const Image& picture);

  // `BytesPerPixel` for each pixel, rows without gaps. Null when nothing was ever written.
  const uint8_t* Bytes() const { return _bytes.empty() ? nullptr : _bytes.data(); }
  // Makes them. Null for a texture that holds only depth.
  uint8_t* BytesToWrite();

  Json Save(JsonAllocator& allocator, RefCodec& refs) const override;
  std::string_view Data() const override;
  bool Read(const Json& fields, const Blob& data) override;

 protected:
  void Resize(int width, int height, PixelFormat format);

 private:
  int _width = 0, _height = 0;
  PixelFormat _format = PixelFormat::RGBA32;
  std::vector<uint8_t> _bytes;
};
extern template class AssetOf<Texture>;

// One for all of a player; always there.
Texture& BlackTexture();
Texture& WhiteTexture();

}  // namespace engine
