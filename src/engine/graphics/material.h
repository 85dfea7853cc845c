// How something is drawn: a shader and the values it reads. Content shares materials; who wants one of its own copies
// it:
//
//   Material& glowing = Assets::Create<Material>("glow", original);
//   glowing.SetColor("_Color", {1, 0.5f, 0, 1});
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/graphics/properties.h"
#include "engine/scene/asset.h"

namespace engine {

// No shader language runs here. The names of a shader's passes tell what it takes part in, as tags of draw calls do,
// and two of them, how a full-screen copy draws (see `GpuDevice`). One without passes takes part in all plain drawing.
class Shader : public AssetOf<Shader> {
 public:
  static constexpr const char* KindName = "shader";
  static void Fields(auto& f) {
    f("name", &Shader::_fullName);
    List<&Shader::passes, &Shader::renderQueue>(f);
  }
  Shader() = default;
  explicit Shader(std::vector<std::string> passNames) : passes(std::move(passNames)) {}

  std::vector<std::string> passes;
  int renderQueue = 3000;  // drawn in this order; solid things up to 2500

  void OnFieldsChanged() override;

  // Among those in memory; the newest of equal names.
  static Shader* Find(std::string_view name) { return Assets::Find<Shader>(name); }

 private:
  std::string _fullName;  // as content says it: "UI/Glow" could be no file's name
};
extern template class AssetOf<Shader>;

class Material : public AssetOf<Material> {
 public:
  static constexpr const char* KindName = "material";
  static void Fields(auto& f) { List<&Material::shader, &Material::renderQueue, &Material::keywords>(f); }
  Material() = default;
  explicit Material(Ref<Shader> madeOn) : shader(std::move(madeOn)) {}
  explicit Material(const Material& original);

  Ref<Shader> shader;
  int renderQueue = -1;  // -1 = the shader's
  std::vector<std::string> keywords;
  PropertyBlock properties;

  int Queue() const { return renderQueue >= 0 ? renderQueue : shader ? shader->renderQueue : 3000; }

  void SetFloat(PropertyId id, float value) { properties.SetFloat(id, value); }
  void SetVector(PropertyId id, Vector4 value) { properties.SetVector(id, value); }
  void SetColor(PropertyId id, Color value) { properties.SetColor(id, value); }
  void SetTexture(PropertyId id, const Texture* value) { properties.SetTexture(id, value); }
  void SetKeyword(std::string_view keyword, bool on);
  bool HasKeyword(std::string_view keyword) const;

  // The fields, and {"floats": {"_Cutoff": 0.5}, "vectors": {"_Color": "#f80"}, "textures": {"_MainTex": "ui/glow"}}.
  Json Save(JsonAllocator& allocator, RefCodec& refs) const override;
  void Link(const Json& fields, RefCodec& refs) override;
};
extern template class AssetOf<Material>;

}  // namespace engine
