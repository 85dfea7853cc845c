// Finds places for rectangles of any size in a fixed space, with a gap between them; the dynamic atlas asks it. Single
// rectangles can't be taken out again, only all at once.
//
// The packer knows the free space as a list of free areas, each as large as possible, so that they overlap. The order
// of that list decides between equally good places: change nothing about it, or the same textures lie elsewhere.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/math.h"

namespace resources {

struct IntegerRectangle {
  int32_t x = 0, y = 0, width = 0, height = 0;

  int32_t Right() const { return x + width; }  // exclusive, as the top
  int32_t Top() const { return y + height; }
  engine::Rect Rect() const { return {float(x), float(y), float(width), float(height)}; }
  std::string ToString() const;
};

using IntegerRectanglePtr = std::unique_ptr<IntegerRectangle>;

// Splitting areas makes and drops rectangles all the time: all packers share the used ones.
class RectanglePackerMgr {
 public:
  static RectanglePackerMgr& S();

  IntegerRectanglePtr AllocateIntegerRectangle(int32_t x, int32_t y, int32_t width, int32_t height);
  void ReleaseIntegerRectangle(IntegerRectanglePtr rectangle) { _integerRectangleList.push_back(std::move(rectangle)); }

 private:
  std::vector<IntegerRectanglePtr> _integerRectangleList;
};

class RectanglePacker {
 public:
  RectanglePacker(int32_t width, int32_t height, int32_t padding);
  ~RectanglePacker() { Clear(); }

  void Reset(int32_t width, int32_t height, int32_t padding);
  void Clear();

  // The rectangle's index, or -1 when there is no room. Indices hold until the packer is cleared.
  int32_t InsertRectangle(int32_t texWidth, int32_t texHeight);
  const IntegerRectangle& GetRectangle(int32_t index) const { return *_insertedRectangles.at(size_t(index)); }

  int32_t PackedWidth() const { return _packedWidth; }
  int32_t PackedHeight() const { return _packedHeight; }
  const std::vector<IntegerRectanglePtr>& FreeAreas() const { return _freeAreas; }

 private:
  using Areas = std::vector<IntegerRectanglePtr>;

  int32_t GetFreeAreaIndex(int32_t width, int32_t height) const;
  // Cuts the target and its gap out of every free area; the rests go to `results`.
  void GenerateNewFreeAreas(const IntegerRectangle& target, Areas& results);
  static void GenerateDividedAreas(const IntegerRectangle& divider, IntegerRectanglePtr area, Areas& results);
  // Drops areas that lie inside others.
  static void FilterSelfSubAreas(Areas& areas);

  int32_t _width = 0, _height = 0;
  int32_t _padding = 8;
  int32_t _packedWidth = 0, _packedHeight = 0;  // what all placed rectangles reach to
  Areas _insertedRectangles, _freeAreas, _tempFreeAreas;
  const IntegerRectangle _outsideRectangle;  // further right than any area: where a search begins
};

}  // namespace resources
