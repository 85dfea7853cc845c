// Images that tell their shader, in vertex channels that others leave free, where on the texture and on the quad each
// pixel lies. Content lists which value goes where.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/ui/raw_image.h"
#include "engine/ui/ui_image.h"

namespace ui {

struct CustomMeshUICommon {
  enum class DataType {
    UVCenterRadius,  // the centre of the place on the texture, its width, its width to its height
    UV0Area,         // its lower left and upper right corner
    OneZeroUV,       // which corner of the quad it is, in 0 and 1; width and height of the place on the texture
    Empty
  };
  enum class DataLocation { Uv1, Uv2, Normal, Tangent, Empty };  // a normal has no room for the fourth number

  using Quad = std::array<engine::UiVertex, 4>;  // round from the lower left corner
  // None for a corner or a type without data.
  static std::optional<engine::Vector4> CalData(DataType type, int vertexIndex, const Quad& vertexList);
  static void SetDataToPass(engine::UiVertex& vertex, DataLocation location, const engine::Vector4& data);

  // Meshes of another shape, and lists that don't match, stay as they are, with a warning.
  static void AddData(engine::VertexBuilder& mesh, const std::vector<DataType>& types,
                      const std::vector<DataLocation>& locations);
};

template <class Base>
class CustomMesh : public Base {
 public:
  static void Fields(auto& f) {
    Base::Fields(f);
    engine::List<&CustomMesh::settingTypeList, &CustomMesh::settingLocationList>(f);
  }

  // Which value, and at the same place of the other list, where it goes. What goes to one place twice is the last one.
  std::vector<CustomMeshUICommon::DataType> settingTypeList;
  std::vector<CustomMeshUICommon::DataLocation> settingLocationList;

 protected:
  void OnPopulateMesh(engine::VertexBuilder& toFill) override {
    Base::OnPopulateMesh(toFill);
    CustomMeshUICommon::AddData(toFill, settingTypeList, settingLocationList);
  }
};

using CustomMeshImage = CustomMesh<engine::UiImage>;
using CustomMeshRawImage = CustomMesh<engine::RawImage>;

}  // namespace ui
