// Where everybody looks up shaders by name. The resource layer installs a finder that serves them from bundles; without
// one, the engine's own lookup answers.
#pragma once

#include <string>

#include "engine/asset.h"
#include "engine/callback.h"

namespace core {

class ShaderUtils {
 public:
  using ShaderFind = engine::Callback<engine::Shader*(const std::string& name)>;

  static void SetShaderFind(ShaderFind finder) { _shaderFinder = std::move(finder); }
  static engine::Shader* Find(const std::string& name) { return _shaderFinder ? _shaderFinder(name) : engine::Shader::Find(name); }

 private:
  inline static ShaderFind _shaderFinder;
};

}  // namespace core
