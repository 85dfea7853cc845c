#include <algorithm>
#include <stdexcept>
#include <string>

#include "render/bindings.h"
#include "render/frame/mini_additional_camera_data.h"

namespace render {

using engine::Camera;

void BindCameraData(lua::Registry& registry) {
  registry.cls<CameraStack>("Engine.CameraStack")
      .prop<[](const CameraStack& self) { return self.size(); }>("Count")
      .fn<[](CameraStack& self, Camera* camera) { self.emplace_back(camera); }>("Add")
      .fn<[](CameraStack& self, Camera* camera) {
        const auto found = std::ranges::find(self, camera);
        if (found == self.end()) return false;
        self.erase(found);
        return true;
      }>("Remove")
      .fn<[](CameraStack& self) { self.clear(); }>("Clear")
      .items<[](const CameraStack& self, int i) {
               if (i < 0 || size_t(i) >= self.size())
                 throw std::out_of_range("no camera " + std::to_string(i) + " in a stack of " +
                                         std::to_string(self.size()));
               return self[size_t(i)];
             },
             [](const CameraStack& self) { return self.size(); }>();
  registry.cls<MiniAdditionalCameraData, engine::Component>()
      .members<&MiniAdditionalCameraData::autoCameraStack, &MiniAdditionalCameraData::autoStackCameras,
               &MiniAdditionalCameraData::isUICamera, &MiniAdditionalCameraData::renderFeathering,
               &MiniAdditionalCameraData::renderPostProcessing, &MiniAdditionalCameraData::renderShadows,
               &MiniAdditionalCameraData::volumeLayerMask>()
      .prop<&MiniAdditionalCameraData::cameraStack>("cameraStack")
      .prop<&MiniAdditionalCameraData::clearDepth>("clearDepth");
}

}  // namespace render
