#include "resources/pictures/rectangle_packer.h"

#include <algorithm>

#include "core/format.h"
#include "engine/parts.h"

namespace resources {

namespace {

IntegerRectanglePtr Pop(std::vector<IntegerRectanglePtr>& list) {
  if (list.empty()) return nullptr;
  IntegerRectanglePtr last = std::move(list.back());
  list.pop_back();
  return last;
}

// The last element takes the place of the removed one.
void RemoveAt(std::vector<IntegerRectanglePtr>& list, size_t index) {
  IntegerRectanglePtr last = Pop(list);
  if (index < list.size()) list[index] = std::move(last);
}

}  // namespace

std::string IntegerRectangle::ToString() const {
  return core::Format("x{0}_y:{1}_width:{2}_height{3}_top:{4}_right{5}", x, y, width, height, Top(), Right());
}

RectanglePackerMgr& RectanglePackerMgr::S() { return engine::Part<RectanglePackerMgr>(); }

IntegerRectanglePtr RectanglePackerMgr::AllocateIntegerRectangle(int32_t x, int32_t y, int32_t width, int32_t height) {
  IntegerRectanglePtr rectangle = Pop(m_IntegerRectangleList);
  if (!rectangle) rectangle = std::make_unique<IntegerRectangle>();
  *rectangle = {x, y, width, height};
  return rectangle;
}

RectanglePacker::RectanglePacker(int32_t width, int32_t height, int32_t padding)
    : mOutsideRectangle{width + 1, height + 1, 0, 0} {
  Reset(width, height, padding);
}

void RectanglePacker::Reset(int32_t width, int32_t height, int32_t padding) {
  Clear();
  m_Width = width;
  m_Height = height;
  m_PackedWidth = m_PackedHeight = 0;
  m_FreeAreas.push_back(RectanglePackerMgr::S().AllocateIntegerRectangle(0, 0, width, height));
  m_Padding = padding;
}

void RectanglePacker::Clear() {
  for (Areas* list : {&m_InsertedRectangles, &m_FreeAreas})
    while (IntegerRectanglePtr rectangle = Pop(*list))
      RectanglePackerMgr::S().ReleaseIntegerRectangle(std::move(rectangle));
}

int32_t RectanglePacker::GetFreeAreaIndex(int32_t width, int32_t height) const {
  const IntegerRectangle* best = &mOutsideRectangle;
  int32_t index = -1;
  const int64_t paddedWidth = int64_t(width) + m_Padding, paddedHeight = int64_t(height) + m_Padding;
  for (int32_t i = int32_t(m_FreeAreas.size()) - 1; i >= 0; --i) {
    const IntegerRectangle& free = *m_FreeAreas[size_t(i)];
    // Beyond all that is placed, nothing follows that a gap would be for.
    const bool needsPadding = free.x < m_PackedWidth || free.y < m_PackedHeight;
    const int64_t neededWidth = needsPadding ? paddedWidth : width, neededHeight = needsPadding ? paddedHeight : height;
    if (free.x >= best->x || neededWidth > free.width || neededHeight > free.height) continue;
    if (neededWidth == free.width && free.width <= free.height && free.x + neededWidth < m_Width) return i;
    index = i;
    best = &free;
    if (neededHeight == free.height && free.height <= free.width) return i;
  }
  return index;
}

int32_t RectanglePacker::InsertRectangle(int32_t texWidth, int32_t texHeight) {
  const int32_t i = GetFreeAreaIndex(texWidth, texHeight);
  if (i < 0) return -1;
  const IntegerRectangle& free = *m_FreeAreas[size_t(i)];
  IntegerRectanglePtr target = RectanglePackerMgr::S().AllocateIntegerRectangle(free.x, free.y, texWidth, texHeight);
  GenerateNewFreeAreas(*target, m_TempFreeAreas);
  while (IntegerRectanglePtr area = Pop(m_TempFreeAreas)) m_FreeAreas.push_back(std::move(area));
  m_PackedWidth = std::max(m_PackedWidth, target->Right());
  m_PackedHeight = std::max(m_PackedHeight, target->Top());
  m_InsertedRectangles.push_back(std::move(target));
  return int32_t(m_InsertedRectangles.size()) - 1;
}

void RectanglePacker::GenerateNewFreeAreas(const IntegerRectangle& target, Areas& results) {
  const int32_t right = target.Right() + m_Padding + 1, top = target.Top() + m_Padding + 1;
  const IntegerRectangle divider{target.x, target.y, target.width + m_Padding, target.height + m_Padding};
  for (size_t i = m_FreeAreas.size(); i-- > 0;) {
    const IntegerRectangle& area = *m_FreeAreas[i];
    if (right <= area.x || target.x >= area.Right() || top <= area.y || target.y >= area.Top()) continue;
    GenerateDividedAreas(divider, std::move(m_FreeAreas[i]), results);
    RemoveAt(m_FreeAreas, i);
  }
  FilterSelfSubAreas(results);
}

void RectanglePacker::GenerateDividedAreas(const IntegerRectangle& divider, IntegerRectanglePtr area, Areas& results) {
  const size_t before = results.size();
  const auto add = [&](int32_t x, int32_t y, int32_t width, int32_t height) {
    if (width > 0 && height > 0)
      results.push_back(RectanglePackerMgr::S().AllocateIntegerRectangle(x, y, width, height));
  };
  add(divider.Right(), area->y, area->Right() - divider.Right(), area->height);
  add(area->x, area->y, divider.x - area->x, area->height);
  add(area->x, divider.Top(), area->width, area->Top() - divider.Top());
  add(area->x, area->y, area->width, divider.y - area->y);
  const bool onlyTouches = results.size() == before && (divider.width < area->width || divider.height < area->height);
  if (onlyTouches) results.push_back(std::move(area));
  else RectanglePackerMgr::S().ReleaseIntegerRectangle(std::move(area));
}

void RectanglePacker::FilterSelfSubAreas(Areas& areas) {
  for (size_t i = areas.size(); i-- > 0;) {
    const IntegerRectangle& area = *areas[i];
    const bool isInsideAnother = std::any_of(areas.rbegin(), areas.rend(), [&](const IntegerRectanglePtr& other) {
      return other.get() != &area && area.x >= other->x && area.y >= other->y && area.Right() <= other->Right() &&
             area.Top() <= other->Top();
    });
    if (!isInsideAnother) continue;
    RectanglePackerMgr::S().ReleaseIntegerRectangle(std::move(areas[i]));
    RemoveAt(areas, i);
  }
}

}  // namespace resources
