// Where everybody looks up shaders by name. The resource layer installs a finder that serves them from bundles; without
// one, the engine's own lookup answers.
#pragma once

#include <string>

#include "engine/callback.h"
#include "engine/graphics/material.h"
#include "engine/parts.h"

namespace core {

class ShaderUtils {
 public:
  using ShaderFind = engine::Callback<engine::Shader*(const std::string& name)>;

  static void SetShaderFind(ShaderFind finder) { Finder() = std::move(finder); }
  static engine::Shader* Find(const std::string& name) {
    return Finder() ? Finder()(name) : engine::Shader::Find(name);
  }

 private:
  static ShaderFind& Finder() { return engine::Part<ShaderUtils>()._shaderFinder; }
  ShaderFind _shaderFinder;
};

}  // namespace core
