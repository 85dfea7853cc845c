// Loads the game's shaders and answers every look-up by name in the system: `core::ShaderUtils::Find` asks it as soon
// as it exists. The scripts start the loading.
#pragma once

#include "engine/graphics/material.h"
#include "engine/scene/routine.h"
#include "resources/asset_load_dict.h"

namespace resources {

class ShaderMgr {
 public:
  using OnLoaded = engine::Callback<void()>;
  using OnProgress = engine::Callback<void(float progress)>;

  static ShaderMgr& instance();
  static void ReleaseInstance();
  ShaderMgr();
  ~ShaderMgr();

  // The progress is 0.3, 0.6, then 1; `onLoaded` is called also when shaders are missing.
  void InitShaders(OnLoaded onLoaded, OnProgress onInitProgressUpdate);
  // From the list, else the engine's own, else the default one.
  engine::Shader* FindShader(const std::string& shaderName);
  void Destroy();

 private:
  void OnShaderLoaded(engine::Object* asset);
  engine::Routine WarmUpAndLoadShaderList();
  void OnShaderListLoaded(bool success);

  const std::string _defaultShaderName = "Custom/Diffuse";
  AssetLoadDict _shaderDict;
  OnLoaded _onLoaded;
  OnProgress _onInitProgressUpdate;
  const std::string _allShaderName = "Shader/AllShader.ab", _shaderListFilResPath = "Shader/ShaderList.ab";
  engine::Ref<engine::AssetBundle> _allShaders;
  engine::RoutineHandle _loading;
};

}  // namespace resources
