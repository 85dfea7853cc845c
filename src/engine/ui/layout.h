// Sizes and places that follow from content: elements say what they need, groups place their children by it, fitters
// size their own object. Changes mark the topmost rectangle that they concern; the frame's update works it out, first
// all widths, then all heights, since texts are higher where they are narrower.
#pragma once

#include "engine/ui/rect_transform.h"
#include "engine/ui/text_anchor.h"
#include "engine/ui/ui_component.h"

namespace engine {

// A component that knows what its object needs. Below 0 = it has no opinion. Of several on one object the highest
// priority counts, of equal ones the largest size.
class LayoutSource {
 public:
  virtual ~LayoutSource() = default;
  // The children have worked out theirs.
  virtual void CalculateLayoutInput(Axis /*axis*/) {}
  virtual float MinSize(Axis /*axis*/) const { return -1; }
  virtual float PreferredSize(Axis /*axis*/) const { return -1; }
  virtual float FlexibleSize(Axis /*axis*/) const { return -1; }
  virtual int LayoutPriority() const { return 0; }
};

// A component that sizes and places: its own object, or the children.
class LayoutController {
 public:
  virtual ~LayoutController() = default;
  virtual void SetLayout(Axis axis) = 0;
  virtual bool ControlsChildren() const { return false; }
};

// At least 0; without anybody's opinion 0. The preferred size is never below the smallest.
float MinSizeOf(const RectTransform& rect, Axis axis);
float PreferredSizeOf(const RectTransform& rect, Axis axis);

// With all below it, now.
void RebuildLayout(RectTransform& root);
// In the frame's update, together with all above it that its size concerns. Null does nothing.
void MarkLayoutForRebuild(RectTransform* rect);

// What content itself says, in place of what would follow.
class LayoutElement : public UiComponent, public LayoutSource {
 public:
  static void Fields(auto& f) {
    List<&LayoutElement::ignoreLayout, &LayoutElement::minWidth, &LayoutElement::minHeight,
         &LayoutElement::preferredWidth, &LayoutElement::preferredHeight, &LayoutElement::flexibleWidth,
         &LayoutElement::flexibleHeight, &LayoutElement::layoutPriority>(f);
  }

  bool ignoreLayout = false;  // groups pass it over
  float minWidth = -1, minHeight = -1, preferredWidth = -1, preferredHeight = -1, flexibleWidth = -1,
        flexibleHeight = -1;
  int layoutPriority = 1;

  float MinSize(Axis axis) const override { return axis == Axis::Horizontal ? minWidth : minHeight; }
  float PreferredSize(Axis axis) const override { return axis == Axis::Horizontal ? preferredWidth : preferredHeight; }
  float FlexibleSize(Axis axis) const override { return axis == Axis::Horizontal ? flexibleWidth : flexibleHeight; }
  int LayoutPriority() const override { return layoutPriority; }

  void OnEnable() override { MarkLayoutForRebuild(GetRect()); }
  void OnDisable() override { MarkLayoutForRebuild(GetRect()); }
  void OnFieldsChanged() override { MarkLayoutForRebuild(GetRect()); }
};

struct LayoutPadding {
  float left = 0, right = 0, top = 0, bottom = 0;
  static void Fields(auto& f) {
    List<&LayoutPadding::left, &LayoutPadding::right, &LayoutPadding::top, &LayoutPadding::bottom>(f);
  }
};

class LayoutGroup : public UiComponent, public LayoutSource, public LayoutController {
 public:
  static void Fields(auto& f) { List<&LayoutGroup::padding, &LayoutGroup::childAlignment>(f); }

  // Who changes a field by code marks the layout.
  LayoutPadding padding;
  TextAnchor childAlignment = TextAnchor::UpperLeft;

  bool ControlsChildren() const override { return true; }
  void CalculateLayoutInput(Axis axis) override { _sizes[int(axis)] = Measure(axis); }
  float MinSize(Axis axis) const override { return _sizes[int(axis)].min; }
  float PreferredSize(Axis axis) const override { return _sizes[int(axis)].preferred; }

  void OnAdded() override { StandOnRect(); }
  void OnEnable() override { MarkLayoutForRebuild(GetRect()); }
  void OnDisable() override { MarkLayoutForRebuild(GetRect()); }
  void OnFieldsChanged() override { MarkLayoutForRebuild(GetRect()); }

 protected:
  struct Sizes { float min = 0, preferred = 0; };
  virtual Sizes Measure(Axis axis) = 0;

  std::vector<RectTransform*> Children() const;
  float PaddingOf(Axis axis) const {
    return axis == Axis::Horizontal ? padding.left + padding.right : padding.top + padding.bottom;
  }
  // Where the first child starts when the children take `size`: from the left or the top.
  float Start(Axis axis, float size) const;
  static void Place(RectTransform& child, Axis axis, float start, float size);

 private:
  Sizes _sizes[2];
};

// One behind the other.
class LinearLayoutGroup : public LayoutGroup {
 public:
  static void Fields(auto& f) {
    LayoutGroup::Fields(f);
    List<&LinearLayoutGroup::spacing, &LinearLayoutGroup::childControlWidth, &LinearLayoutGroup::childControlHeight,
         &LinearLayoutGroup::childForceExpandWidth, &LinearLayoutGroup::childForceExpandHeight>(f);
  }

  float spacing = 0;
  bool childControlWidth = false, childControlHeight = false;        // children get the sizes that they prefer
  bool childForceExpandWidth = true, childForceExpandHeight = true;  // and share the rest

  void SetLayout(Axis axis) override;

 protected:
  explicit LinearLayoutGroup(Axis along) : _along(along) {}
  Sizes Measure(Axis axis) override;

 private:
  bool Controls(Axis axis) const { return axis == Axis::Horizontal ? childControlWidth : childControlHeight; }
  bool Expands(Axis axis) const { return axis == Axis::Horizontal ? childForceExpandWidth : childForceExpandHeight; }
  Sizes Measure(const RectTransform& child, Axis axis) const;
  const Axis _along;
};

class HorizontalLayoutGroup : public LinearLayoutGroup {
 public:
  HorizontalLayoutGroup() : LinearLayoutGroup(Axis::Horizontal) {}
};
class VerticalLayoutGroup : public LinearLayoutGroup {
 public:
  VerticalLayoutGroup() : LinearLayoutGroup(Axis::Vertical) {}
};

// Rows of cells of one size, as many in a row as fit.
class GridLayoutGroup : public LayoutGroup {
 public:
  static void Fields(auto& f) {
    LayoutGroup::Fields(f);
    List<&GridLayoutGroup::cellSize, &GridLayoutGroup::spacing>(f);
  }

  Vector2 cellSize{100, 100}, spacing;

  void SetLayout(Axis axis) override;

 protected:
  Sizes Measure(Axis axis) override;

 private:
  int Columns() const;
};

enum class FitMode { Unconstrained, MinSize, PreferredSize };

class ContentSizeFitter : public UiComponent, public LayoutController {
 public:
  static void Fields(auto& f) { List<&ContentSizeFitter::horizontalFit, &ContentSizeFitter::verticalFit>(f); }

  FitMode horizontalFit = FitMode::Unconstrained, verticalFit = FitMode::Unconstrained;

  void SetLayout(Axis axis) override;

  void OnEnable() override { MarkLayoutForRebuild(GetRect()); }
  void OnDisable() override { MarkLayoutForRebuild(GetRect()); }
  void OnFieldsChanged() override { MarkLayoutForRebuild(GetRect()); }
};

}  // namespace engine
