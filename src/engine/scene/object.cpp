#include "engine/scene/object.h"

namespace engine {

static int nextInstanceId = 1;

AnyRef::AnyRef(const Object* object) : _anchor(object ? object->_anchor : nullptr) {
  if (_anchor) ++_anchor->holders;
}

void AnyRef::Release() {
  if (--_anchor->holders == 0 && !_anchor->object) delete _anchor;
  _anchor = nullptr;
}

Object::Object() : _anchor(new Anchor{this}), _instanceId(nextInstanceId++) {}

Object::~Object() { Forget(); }

// The last holder frees the anchor, perhaps before this object's memory goes: it is not touched again.
void Object::Forget() {
  Anchor* anchor = std::exchange(_anchor, nullptr);
  if (!anchor) return;
  anchor->object = nullptr;
  anchor->holds.Drop();
  if (anchor->holders == 0) delete anchor;
}

}  // namespace engine
