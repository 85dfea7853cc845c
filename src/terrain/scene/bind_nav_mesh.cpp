#include "core/script/script_paths.h"
#include "terrain/bindings.h"
#include "terrain/scene/scene_2d_nav_mesh_helper.h"

namespace terrain {

void BindNavMesh(lua::Registry& registry) {
  using Helper = Scene2DNavMeshHelper;
  using engine::Vector3;
  registry.cls<Helper, engine::Component>(core::paths::Scene2DNavMeshHelper)
      .fn<&Helper::Dispose>("Dispose")
      .fn<[](const Helper& self, Vector3 start, Vector3 end) { return self.GetPath(start, end); }>("GetPath")
      .fn<[](const Helper& self, Vector3 start, Vector3 end, std::optional<lua::Table> result) {
        return self.GetPath(start, end, result.value_or(lua::Table()));
      }>("GetPath")
      .fn<&Helper::GetPos>("GetPos")
      .fn<&Helper::Init>("Init")
      .fn<&Helper::IsValid>("IsValid")
      .fn<&Helper::IsWalkable>("IsWalkable")
      .fn<[](const Helper& self, float x, float y, float z) { return self.IsWalkable({x, y, z}); }>("IsWalkable")
      .fn<&Helper::LoadNavMeshData>("LoadNavMeshData");
}

}  // namespace terrain
