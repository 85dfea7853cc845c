#include "terrain/bindings.h"
#include "terrain/scene/scene_2d_nav_mesh_helper.h"

namespace terrain {

void BindNavMesh(lua::Registry& registry) {
  using Helper = Scene2DNavMeshHelper;
  using engine::Vector3;
  registry.cls<Helper, engine::Component>()
      .members<&Helper::Dispose>()
      .fn<[](const Helper& self, Vector3 start, Vector3 end) { return self.GetPath(start, end); }>("GetPath")
      .fn<[](const Helper& self, Vector3 start, Vector3 end, std::optional<lua::Table> result) {
        return self.GetPath(start, end, result.value_or(lua::Table()));
      }>("GetPath")
      .members<&Helper::GetPos, &Helper::Init, &Helper::IsValid, &Helper::IsWalkable>()
      .fn<[](const Helper& self, float x, float y, float z) { return self.IsWalkable({x, y, z}); }>("IsWalkable")
      .members<&Helper::LoadNavMeshData>();
}

}  // namespace terrain
