#include "resources/bundles/res_depender.h"

#include "resources/bundles/res_varianter.h"

namespace resources {

void ResDepender::SetDependInfo(std::optional<core::TextLists> table) {
  _resDepInfo = std::move(table).value_or(core::TextLists());
  needs.reset();
  _resDependSet.clear();
  _withoutExtension.clear();
  for (const auto& [path, needed] : *_resDepInfo)
    for (const std::string& other : needed) AddDependedRes(other);
}

void ResDepender::AddDependedRes(std::string_view path) {
  if (!_resDepInfo || _resDependSet.contains(path)) return;
  _resDependSet.emplace(path);
  _withoutExtension.insert(ResVarianter::TrimResPathVariant(path));
}

std::vector<std::string>* ResDepender::GetResDepList(std::string_view path) {
  if (!_resDepInfo) return nullptr;
  const auto found = _resDepInfo->find(path);
  return found == _resDepInfo->end() ? nullptr : &found->second;
}

bool ResDepender::IsDependedInAnyVariant(std::string_view path) const {
  return _withoutExtension.contains(path.substr(0, path.rfind('.')));
}

}  // namespace resources
