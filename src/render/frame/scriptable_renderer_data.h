// How a renderer is described in content: `ScriptableRendererData` makes it and lists its features, which add passes of
// their own to each camera that wants them.
#pragma once

#include <memory>
#include <typeinfo>
#include <vector>

#include "engine/scene/asset.h"
#include "render/frame/rendering_data.h"

namespace render {

class ScriptableRendererFeature : public engine::Asset {
 public:
  static void Fields(auto& f) { engine::List<&ScriptableRendererFeature::isActive>(f); }

  bool isActive = true;
  void SetActive(bool active) { isActive = active; }

  // Makes the passes anew, by what its fields say.
  virtual void Create() = 0;
  virtual void OnCameraPreCull(ScriptableRenderer&, const CameraData&) {}
  virtual void AddRenderPasses(ScriptableRenderer& renderer, RenderingData& renderingData) = 0;
  // The renderer that used it is gone.
  virtual void Dispose() {}

  void OnFieldsChanged() override { Create(); }
};

class ScriptableRendererData : public engine::Asset {
 public:
  static void Fields(auto& f) { engine::List<&ScriptableRendererData::rendererFeatures>(f); }

  bool isInvalidated = false;  // the renderer that was made of it is out of date
  std::vector<engine::Ref<ScriptableRendererFeature>> rendererFeatures;

  virtual std::shared_ptr<ScriptableRenderer> Create() = 0;
  std::shared_ptr<ScriptableRenderer> InternalCreateRenderer();
  void SetDirty() { isInvalidated = true; }
  void OnFieldsChanged() override { SetDirty(); }

  // Of exactly that type; null when there is none.
  template <class T>
  T* TryGetRendererFeature() const {
    for (const auto& feature : rendererFeatures)
      if (feature && typeid(*feature) == typeid(T)) return static_cast<T*>(feature.Get());
    return nullptr;
  }
};

}  // namespace render
