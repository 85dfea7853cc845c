// One piece of work of a frame: when it comes, what it draws on, how that is cleared and kept, and what it must read of
// earlier passes. The renderer binds the targets, then calls `Execute`; a pass that configures no target draws on the
// camera's. Passes live as long as who made them; `ScriptableRenderer::EnqueuePass` only borrows them for one camera.
//
//   struct Haze : ScriptableRenderPass {
//     Haze() { renderPassEvent = RenderPassEvent::AfterRenderingTransparents; name = "Haze"; }
//     void Execute(engine::RenderContext& context, RenderingData& data) override { ... }
//   };
#pragma once

#include <array>

#include "render/frame/rendering_data.h"

namespace render {

enum ScriptableRenderPassInput : unsigned { InputNone = 0, InputDepth = 1, InputNormal = 2, InputColor = 4 };

class DebugHandler;

class ScriptableRenderPass {
 public:
  virtual ~ScriptableRenderPass() = default;

  // In this order: for all passes of the camera as they were enqueued, then in the order of their events, then one by
  // one, then for all again; the last but one only for the last camera of a stack.
  virtual void OnCameraSetup(engine::CommandBuffer&, RenderingData&) {}
  virtual void Configure(engine::CommandBuffer&, const engine::TargetDescriptor& /*cameraTarget*/) {}
  virtual void Execute(engine::RenderContext&, RenderingData&) {}
  virtual void FrameCleanup(engine::CommandBuffer&) {}
  virtual void OnFinishCameraStackRendering(engine::CommandBuffer&) {}

  RenderPassEvent renderPassEvent = RenderPassEvent::BeforeRendering;
  const char* name = "";              // in the device's log
  bool overrideCameraTarget = false;  // once it has a target of its own, it keeps that in later frames

  void ConfigureTarget(const RTHandle& colorAttachment) {
    overrideCameraTarget = true;
    _colorAttachments = {colorAttachment};
  }
  void ConfigureClear(unsigned clearFlag, engine::Color clearColor) {
    _clearFlag = clearFlag;
    _clearColor = clearColor;
  }
  void ConfigureInput(unsigned passInput) { _input = passInput; }
  void ConfigureColorStoreAction(engine::StoreAction action, size_t attachmentIndex = 0) {
    _colorStoreActions.at(attachmentIndex) = action;
  }
  void ConfigureDepthStoreAction(engine::StoreAction action) { _depthStoreAction = action; }

  using Attachments = std::array<RTHandle, 8>;
  const RTHandle& colorAttachmentHandle() const { return _colorAttachments[0]; }
  const Attachments& colorAttachmentHandles() const { return _colorAttachments; }
  const RTHandle& depthAttachmentHandle() const { return _depthAttachment; }
  const std::array<engine::StoreAction, 8>& colorStoreActions() const { return _colorStoreActions; }
  engine::StoreAction depthStoreAction() const { return _depthStoreAction; }
  unsigned input() const { return _input; }
  unsigned clearFlag() const { return _clearFlag; }
  engine::Color clearColor() const { return _clearColor; }

  // The renderer's, when a debug view is on for this camera.
  static DebugHandler* GetActiveDebugHandler(const RenderingData& renderingData);

  friend bool operator<(const ScriptableRenderPass& a, const ScriptableRenderPass& b) {
    return a.renderPassEvent < b.renderPassEvent;
  }

 private:
  Attachments _colorAttachments{CameraTarget};
  RTHandle _depthAttachment = CameraTarget;
  std::array<engine::StoreAction, 8> _colorStoreActions{};
  engine::StoreAction _depthStoreAction = engine::StoreAction::Store;
  unsigned _input = InputNone, _clearFlag = engine::ClearNone;
  engine::Color _clearColor{0, 0, 0, 1};
};

}  // namespace render
