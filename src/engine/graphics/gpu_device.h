// The one thing that draws. It executes commands at once, into textures in main memory; the screen has no pixels, so
// what goes there is only noted, unless somebody lends it a texture. A part of the player, made at its first use:
//
//   CommandBuffer commands;
//   commands.SetRenderTarget(canvas);
//   commands.SetViewProjectionMatrices({}, Matrix4x4::Ortho(0, 1, 0, 1, -1, 1));   // from (0, 0) to (1, 1)
//   commands.DrawGeometry(strokes, {}, &brush);                                    // triangles, quads or lines
//   Part<GpuDevice>().Execute(commands);
//   std::string file = EncodePng(canvas->ToImage());
//
// Nothing runs the shaders' own code. A picture is its texture ("_MainTex", moved by "_MainTex_ST") times the colours
// of its corners times the tint "_Color", blended as the material says. Full-screen copies carry the picture through
// any material, save those whose shader gives the pass one of these names: "fill" stretches the source into the
// rectangle of the vector "_VertexRecalculate", (x min, x max, y min, y max), each a share of the target's size; "blur"
// smears it by "_BlurSize" pixels of the target.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/graphics/command_buffer.h"
#include "engine/graphics/rasteriser.h"
#include "engine/parts.h"

namespace engine {

// What the device says of itself: plain settings, for those who choose their ways by them. The drawing doesn't.
enum class GraphicsApi { OpenGles2, OpenGles3, Vulkan, Metal };
struct DeviceFacts {
  GraphicsApi api = GraphicsApi::OpenGles3;
  bool mobile = true;
  bool textureOriginAtTop = false, reversedDepth = false;
  bool copiesTextures = true, samplesMultisampled = false, resolvesDepth = false, autoResolves = true;
  bool storesAndResolves = true, usesLoadStoreActions = true, removesHiddenSurfaces = false, supportsShadows = true;
  int maxTextureSize = 8192, maxSamples = 4;
  int minimumGlesVersion = 30;  // that the application was built for
  std::vector<PixelFormat> unsupportedFormats;
  std::vector<std::string> unsupportedShaders;  // by name
};

class GpuDevice {
 public:
  DeviceFacts facts;

  // Values and keywords that hold for everything drawn.
  PropertyBlock globals;
  bool HasKeyword(std::string_view keyword) const;

  void Execute(const CommandBuffer& commands);
  void Execute(const Command& command);

  // Who wants to read the screen lends it a texture of its size: the frames from then on are drawn there, with all that
  // lies over the cameras. Empty, it costs nothing.
  //   device.screen = RenderTarget::GetTemporary(width, height, PixelFormat::RGBA32, 24);
  //   co_await EndOfFrame{};
  Ref<RenderTarget> screen;

  // Where drawing goes now; null for the screen, which is also what it starts with.
  RenderTarget* Active() const { return Resolve(_state.target.color); }
  void SetActive(RenderTarget* target);

  // For tests: while `recording`, all commands and notices are kept, in order, until somebody takes them.
  bool recording = false;
  std::vector<Command> TakeLog() { return std::exchange(_log, {}); }
  void Note(commands::Notice::Kind kind, const Camera* camera = nullptr, int count = 0);
  void BeginSample(std::string_view name) { if (recording) _log.push_back(commands::Sample{std::string(name)}); }
  void EndSample() { BeginSample({}); }

  // Whether a draw would leave a trace.
  bool IsWatched() const { return recording || (Active() && !_state.isUnseen); }

  // Target, viewport, matrices and camera, for who draws in the middle of somebody else's drawing and puts them back.
  struct State {
    commands::SetTarget target;
    std::optional<Rect> viewport, scissor;  // none = all of the target
    Matrix4x4 view, projection;
    Ref<Camera> camera;     // whose target "camera target" means
    bool isUnseen = false;  // what is drawn serves a picture that nobody keeps
  };
  const State& GetState() const { return _state; }
  void SetState(State state) { _state = std::move(state); }

 private:
  Texture* ResolveSource(const TargetId& id) const;
  RenderTarget* Resolve(const TargetId& id) const { return dynamic_cast<RenderTarget*>(ResolveSource(id)); }
  // False when nothing of what is drawn could be seen later.
  bool BeginDrawing();

  void Run(const commands::SetTarget& command);
  void Run(const commands::Clear& command);
  void Run(const commands::SetViewport& command) { _state.viewport = command.pixels; }
  void Run(const commands::SetScissor& command) { _state.scissor = command.pixels; }
  void Run(const commands::SetMatrices& command);
  void Run(const commands::SetDepthBias&) {}  // for shadows, which have no pixels
  void Run(const commands::SetGlobal& command) { globals.Set(command.name, command.value); }
  void Run(const commands::SetGlobalTexture& command) {
    globals.SetTexture(command.name, ResolveSource(command.texture));
  }
  void Run(const commands::SetKeyword& command);
  void Run(const commands::GetTemporary& command);
  void Run(const commands::ReleaseTemporary& command);
  void Run(const commands::Draw& command);
  void Run(const commands::Blit& command);
  void Run(const commands::Notice&) {}
  void Run(const commands::Sample&) {}

  State _state;
  std::vector<std::string> _keywords;
  std::vector<Command> _log;
  Rasteriser _rasteriser;
  std::vector<Corner> _corners;  // of the mesh that is drawn
};

}  // namespace engine
