#include "engine/object.h"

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

Object::~Object() {
  _anchor->object = nullptr;
  if (_anchor->holders == 0) delete _anchor;
}

void Object::Forget() { _anchor->object = nullptr; }

}  // namespace engine
