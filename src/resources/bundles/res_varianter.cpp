#include "resources/bundles/res_varianter.h"

#include <algorithm>

namespace resources {

std::string ResVarianter::GetResVariantName(std::string_view path) const {
  const auto found = _resVarInfo.find(path);
  if (found == _resVarInfo.end() || found->second.empty()) return ".ab";
  const auto& names = found->second;
  return "." + names[size_t(std::clamp(_resVarLevel, 0, int32_t(names.size()) - 1))];
}

std::string ResVarianter::ResPathVariant(std::string_view path) const {
  std::string variant(path);
  return path.find('.') == path.npos ? variant + GetResVariantName(path) : variant;
}

}  // namespace resources
