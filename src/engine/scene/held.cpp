#include "engine/scene/held.h"

#include <utility>

namespace engine {

void Holds::Drop() {
  while (newest) newest->Forget();
}

Hold& Hold::operator=(Hold&& other) noexcept {
  if (this == &other) return *this;
  Forget();
  _next = std::exchange(other._next, nullptr);
  _link = std::exchange(other._link, nullptr);
  _holds = other._holds;
  _field = other._field;
  _size = other._size;
  _isShared = other._isShared;
  if (_link) *_link = this;
  if (_next) _next->_link = &_next;
  return *this;
}

void Hold::Forget() {
  if (!_link) return;
  *_link = _next;
  if (_next) _next->_link = _link;
  _next = nullptr;
  _link = nullptr;
}

void Hold::Take(Holds& holds, const void* field, size_t size) {
  const auto* const begin = static_cast<const char*>(field);
  const bool isKnown = _link && _holds == &holds && _field == begin;
  if (isKnown && (!_isShared || holds.newest == this)) return;
  Forget();
  _holds = &holds;
  _field = begin;
  _size = uint16_t(size);
  if (!isKnown) _isShared = false;
  for (Hold* other = holds.newest; other; other = other->_next)
    if (other->_field < begin + size && begin < other->_field + other->_size) _isShared = other->_isShared = true;
  _next = holds.newest;
  if (_next) _next->_link = &_next;
  _link = &holds.newest;
  holds.newest = this;
}

void* Hold::Find(const Holds& holds, const void* address, const std::type_info& type) {
  for (Hold* hold = holds.newest; hold; hold = hold->_next)
    if (void* const known = hold->KnownAt(address, type)) return known;
  return nullptr;
}

void Hold::GiveRests(const Object& from, Object& copy, const CopyMap& map) {
  for (const Hold* hold = from.GetHolds()->newest; hold; hold = hold->_next) hold->GiveRest(copy, map);
}

void Hold::LetGoOf(const Object& object, const void* field) {
  const Holds* const holds = object.GetHolds();
  for (Hold* hold = holds ? holds->newest : nullptr; hold;) {
    Hold* const next = hold->_next;
    if (!field || hold->_field == field) hold->LetGo();
    hold = next;
  }
}

void Hold::Wrote(const Object& object, const void* field) {
  const Holds* const holds = Writing::written == field ? nullptr : object.GetHolds();
  for (Hold* hold = holds ? holds->newest : nullptr; hold; hold = hold->_next)
    if (hold->_field == field) hold->Yield();
}

}  // namespace engine
