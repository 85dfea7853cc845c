// Draws a mesh that follows bones: characters, clothes, hair. Animations move the bones, the mesh's weights say which
// point follows which, and its blend shapes are mixed in first. `BakeMesh` hands out the pose of this moment.
#pragma once

#include <vector>

#include "engine/graphics/renderer.h"
#include "engine/scene/transform.h"

namespace engine {

class SkinnedMeshRenderer : public Renderer {
 public:
  static void Fields(auto& f) {
    Renderer::Fields(f);
    List<&SkinnedMeshRenderer::mesh, &SkinnedMeshRenderer::bones, &SkinnedMeshRenderer::rootBone,
         &SkinnedMeshRenderer::blendShapeWeights>(f);
  }

  Ref<Mesh> mesh;
  std::vector<Ref<Transform>> bones;  // in the order that the mesh's weights count in
  Ref<Transform> rootBone;            // the uppermost one, for those who tie the mesh to another skeleton
  std::vector<float> blendShapeWeights;  // missing ones are 0

  // Seen from this object's place and rotation; its size is in the points already.
  void BakeMesh(Mesh& into) const;

  std::optional<Bounds> WorldBounds() const override;
  int PartCount() const override { return mesh ? int(mesh->Shape().parts.size()) : 0; }
  void Record(const Camera& camera, int part, CommandBuffer& commands) override;

 private:
  // From the mesh into the world, for each bone, and at last for what no bone moves.
  std::vector<Matrix4x4> BoneMatrices() const;
  // The mesh as it stands now, `view` applied after all; what only skinned meshes have is left out.
  Geometry Pose(const Matrix4x4& view) const;
};

}  // namespace engine
