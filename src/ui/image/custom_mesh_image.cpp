#include "ui/image/custom_mesh_image.h"

#include <algorithm>

#include "core/format.h"
#include "engine/console.h"

namespace ui {

using namespace engine;

std::optional<Vector4> CustomMeshUICommon::CalData(DataType type, int vertexIndex, const Quad& vertexList) {
  if (vertexIndex < 0 || vertexIndex > 3) return std::nullopt;
  const Vector4 &low = vertexList[0].uv0, &high = vertexList[2].uv0;
  const float width = high.x - low.x, height = high.y - low.y;
  switch (type) {
    case DataType::UVCenterRadius: return Vector4{(low.x + high.x) / 2, (low.y + high.y) / 2, width, width / height};
    case DataType::UV0Area: return Vector4{low.x, low.y, high.x, high.y};
    case DataType::OneZeroUV: return Vector4{float(vertexIndex / 2), vertexIndex % 2 == 0 ? 1.0f : 0.0f, width, height};
    default: return std::nullopt;
  }
}

void CustomMeshUICommon::SetDataToPass(UiVertex& vertex, DataLocation location, const Vector4& data) {
  switch (location) {
    case DataLocation::Uv1: vertex.uv1 = data; break;
    case DataLocation::Uv2: vertex.uv2 = data; break;
    case DataLocation::Normal: vertex.normal = {data.x, data.y, data.z}; break;
    case DataLocation::Tangent: vertex.tangent = data; break;
    default: break;
  }
}

void CustomMeshUICommon::AddData(VertexBuilder& mesh, const std::vector<DataType>& types,
                                 const std::vector<DataLocation>& locations) {
  if (types.empty() || locations.empty()) return;
  if (types.size() != locations.size())
    return Console::Warning(core::Format("vdm CustomMeshRawImage OnPopulateMesh settingTypeList.Count != "
                                         "settingLocationList.Count: {0} - {1}", types.size(), locations.size()));
  Quad base;
  const size_t count = mesh.Points().size();
  if (count != base.size())
    return Console::Warning(core::Format("vdm CustomMeshRawImage OnPopulateMesh currentVertCount: {0}", count));
  std::ranges::copy(mesh.Vertices(), base.begin());
  Quad filled = base;
  for (size_t corner = 0; corner < count; ++corner)
    for (size_t i = 0; i < types.size(); ++i)
      if (const auto data = CalData(types[i], int(corner), base)) SetDataToPass(filled[corner], locations[i], *data);
  mesh.Clear();
  mesh.AddQuad(filled);
}

}  // namespace ui
