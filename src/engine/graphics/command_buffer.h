// A list of drawing commands, recorded now and executed later, in order, by `GpuDevice::Execute` or `RenderContext`.
// What a command names is looked up when it runs; what is gone by then is skipped.
//
//   CommandBuffer commands("copy");
//   commands.SetRenderTarget(target);
//   commands.ClearRenderTarget(ClearAll, {0, 0, 0, 0});
//   commands.DrawMesh(mesh, Matrix4x4::LocalToWorld(transform), material);
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "engine/graphics/material.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/render_state.h"
#include "engine/graphics/render_target.h"

namespace engine {

// Where drawing goes or comes from: a texture, the texture that a global name stands for, or the target of the camera
// that is being drawn, which is the screen when it has none.
struct TargetId {
  enum class Kind { None, Property, Camera, Texture };
  Kind kind = Kind::None;
  PropertyId name;
  Ref<Texture> texture;

  TargetId() = default;
  TargetId(const Texture* target) : kind(target ? Kind::Texture : Kind::None), texture(target) {}
  TargetId(const Texture& target) : TargetId(&target) {}
  template <std::derived_from<Texture> T>
  TargetId(const Ref<T>& target) : TargetId(target.Get()) {}
  explicit TargetId(PropertyId id) : kind(id ? Kind::Property : Kind::None), name(id) {}
  static TargetId CameraTarget() { TargetId id; id.kind = Kind::Camera; return id; }

  friend bool operator==(const TargetId& a, const TargetId& b) {
    return a.kind == b.kind && a.name == b.name && a.texture.Identity() == b.texture.Identity();
  }
};

// Kept for the log: a target's pixels stay as they are until something is drawn on them.
enum class LoadAction { Load, Clear, DontCare };
enum class StoreAction { Store, Resolve, StoreAndResolve, DontCare };
enum ClearFlags : unsigned { ClearNone = 0, ClearColor = 1, ClearDepth = 2, ClearStencil = 4, ClearAll = 7 };

// What a draw may want beside mesh, place and material.
struct DrawOptions {
  int part = -1;  // of the mesh; -1 = all
  int pass = 0;
  std::shared_ptr<const PropertyBlock> properties;  // stand before the material's
  Ref<Texture> texture;                             // the main one, unless the properties name one
  std::optional<StencilState> stencil;              // stands before the material's
};

// The commands, one type each, so that a test can ask for what it expects.
namespace commands {

struct SetTarget {
  TargetId color, depth;
  LoadAction colorLoad = LoadAction::Load, depthLoad = LoadAction::Load;
  StoreAction colorStore = StoreAction::Store, depthStore = StoreAction::Store;
};
struct Clear { unsigned flags; Color color; float depth; uint8_t stencil; };
struct SetViewport { Rect pixels; };
struct SetScissor { std::optional<Rect> pixels; };
struct SetMatrices { Matrix4x4 view, projection; };
struct SetDepthBias { float bias, slope; };
struct SetGlobal { PropertyId name; PropertyValue value; };
struct SetGlobalTexture { PropertyId name; TargetId texture; };
struct SetKeyword { std::string keyword; bool on; };
struct GetTemporary { PropertyId name; TargetDescriptor descriptor; };
struct ReleaseTemporary { PropertyId name; };
struct Draw {
  Ref<Mesh> mesh;
  std::shared_ptr<const Geometry> shape;  // in place of a mesh
  Matrix4x4 place;
  Ref<Material> material;
  DrawOptions options;
};
// Without a destination, onto what is the target already, all over its viewport. The pixel at (u, v) of the destination
// takes the source at (u, v) * scale + offset.
struct Blit {
  TargetId source, destination;
  Ref<Material> material;
  int pass = 0;
  Vector2 scale{1, 1}, offset;
};

// Told, not drawn: these stand in the device's log, so that a test sees them in order with the rest.
struct Notice {
  enum class Kind {
    BeginContext, EndContext, BeginCamera, EndCamera, SetupCamera, Cull, DrawRenderers, DrawShadows, DrawSkybox,
    ObjectCallbacks, EmitUi, Submit
  };
  Kind kind;
  Ref<Camera> camera;
  int count = 0;  // of what was drawn or seen
};

// Who draws what follows; an empty one ends the latest.
struct Sample { std::string name; };

}  // namespace commands

using Command =
    std::variant<commands::SetTarget, commands::Clear, commands::SetViewport, commands::SetScissor,
                 commands::SetMatrices, commands::SetDepthBias, commands::SetGlobal, commands::SetGlobalTexture,
                 commands::SetKeyword, commands::GetTemporary, commands::ReleaseTemporary, commands::Draw,
                 commands::Blit, commands::Notice, commands::Sample>;

class CommandBuffer {
 public:
  explicit CommandBuffer(std::string givenName = {}) : name(std::move(givenName)) {}

  std::string name;

  void SetRenderTarget(TargetId color) { SetRenderTarget(color, color); }
  void SetRenderTarget(TargetId color, TargetId depth) { Add(commands::SetTarget{std::move(color), std::move(depth)}); }
  void SetRenderTarget(commands::SetTarget target) { Add(std::move(target)); }
  void ClearRenderTarget(unsigned flags, Color color = {0, 0, 0, 0}, float depth = 1, uint8_t stencil = 0) {
    Add(commands::Clear{flags, color, depth, stencil});
  }
  // In pixels of the target, from its lower left corner. A new target resets both.
  void SetViewport(Rect pixels) { Add(commands::SetViewport{pixels}); }
  void EnableScissorRect(Rect pixels) { Add(commands::SetScissor{pixels}); }
  void DisableScissorRect() { Add(commands::SetScissor{}); }
  void SetViewProjectionMatrices(const Matrix4x4& view, const Matrix4x4& projection) {
    Add(commands::SetMatrices{view, projection});
  }
  void SetGlobalDepthBias(float bias, float slope) { Add(commands::SetDepthBias{bias, slope}); }

  void SetGlobal(PropertyId id, PropertyValue value) { Add(commands::SetGlobal{id, std::move(value)}); }
  void SetGlobalFloat(PropertyId id, float value) { SetGlobal(id, value); }
  void SetGlobalVector(PropertyId id, Vector4 value) { SetGlobal(id, value); }
  void SetGlobalMatrix(PropertyId id, const Matrix4x4& value) { SetGlobal(id, value); }
  void SetGlobalTexture(PropertyId id, TargetId texture) { Add(commands::SetGlobalTexture{id, std::move(texture)}); }
  void SetKeyword(std::string keyword, bool on) { Add(commands::SetKeyword{std::move(keyword), on}); }

  // A target that goes by that name until it is released.
  void GetTemporary(PropertyId id, const TargetDescriptor& descriptor) { Add(commands::GetTemporary{id, descriptor}); }
  void ReleaseTemporary(PropertyId id) { Add(commands::ReleaseTemporary{id}); }

  // Without a material: main texture of the globals, blended, tinted by nothing.
  void DrawMesh(const Mesh& mesh, const Matrix4x4& place, const Material* material, DrawOptions options = {}) {
    Add(commands::Draw{&mesh, nullptr, place, material, std::move(options)});
  }
  // For shapes that live no longer than their drawing.
  void DrawGeometry(std::shared_ptr<const Geometry> shape, const Matrix4x4& place, const Material* material,
                    DrawOptions options = {}) {
    Add(commands::Draw{nullptr, std::move(shape), place, material, std::move(options)});
  }

  void Blit(TargetId source, TargetId destination, const Material* material = nullptr, int pass = 0) {
    Add(commands::Blit{std::move(source), std::move(destination), material, pass});
  }
  void Blit(TargetId source, TargetId destination, Vector2 scale, Vector2 offset) {
    Add(commands::Blit{std::move(source), std::move(destination), nullptr, 0, scale, offset});
  }
  void BlitToTarget(TargetId source, Vector2 scale, Vector2 offset, const Material* material = nullptr, int pass = 0) {
    Add(commands::Blit{std::move(source), {}, material, pass, scale, offset});
  }

  void Add(Command command) { _commands.push_back(std::move(command)); }
  void Clear() { _commands.clear(); }
  const std::vector<Command>& Commands() const { return _commands; }

 private:
  std::vector<Command> _commands;
};

}  // namespace engine
