#include "engine/component_type.h"

#include <map>

namespace engine {

static std::map<std::string, const ComponentType*, std::less<>>& ByName() {
  static std::map<std::string, const ComponentType*, std::less<>> types;
  return types;
}

void ComponentType::Name(ComponentType& type, std::string name) {
  type.name = name;
  ByName()[std::move(name)] = &type;
}

const ComponentType* ComponentType::Find(std::string_view name) {
  const auto found = ByName().find(name);
  return found == ByName().end() ? nullptr : found->second;
}

}  // namespace engine
