// Base of the components of user interface objects: they hear what happens to the rectangle that they stand on.
#pragma once

#include "engine/scene/component.h"
#include "engine/ui/ui_fwd.h"

namespace engine {

// Hooks are called while the component is active and enabled; whoever comes to life later looks for itself.
class UiComponent : public Component {
 public:
  virtual void OnRectChanged() {}       // another size or pivot
  virtual void OnHierarchyChanged() {}  // it, or something above it, has another parent or canvas

  // Null on an object that has a plain transform.
  RectTransform* GetRect() const;

 protected:
  // For the hook `OnAdded` of those that need one.
  void StandOnRect();
};

}  // namespace engine
