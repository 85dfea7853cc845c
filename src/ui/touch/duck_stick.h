// A joystick on the screen. It takes a finger that comes down in its rectangle and tells how far, and where, the finger
// has drawn the thumb; keys, named axes or a direction set by code can drive it in the finger's place.
//
// It builds three things below the host: "DuckStick", the rectangle that takes fingers, and beside it "duckStick", the
// picture of the base, with thumb and arrow on it. They lie on the layer that the touch layer doesn't count as user
// interface.
#pragma once

#include <optional>
#include <string>
#include <utility>

#include "engine/callback.h"
#include "engine/host/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/ui_image.h"
#include "ui/touch/duck.h"

namespace ui {

class DuckStick final : public Duck, public std::enable_shared_from_this<DuckStick> {
 public:
  enum class StickType : int32_t {
    Static,   // the thumb jumps to the finger
    Dynamic,  // the base moves under the finger
    Magic     // the thumb moves with the finger's first move
  };
  using Move = engine::Callback<void(engine::Vector2)>;
  using End = engine::Callback<void()>;

  // Works until it is disposed of.
  static std::shared_ptr<DuckStick> AddDuckStick(StickType type, engine::Transform& host, Move onStart, Move onTouch,
                                                 End onEnd);
  // The pictures stay.
  void Dispose();

  bool Contains(engine::Vector2 screenPoint) const;
  // From 0 to 1 in length.
  engine::Vector2 stick() const;
  bool onUse() const { return _touchUse || _keyUse; }
  engine::RectTransform* Rt() const { return _goRt.Get(); }

  bool Actived() const { return _actived; }
  void SetActived(bool actived);

  float bgSize() const { return SizeOf(_stickRt).x; }
  float thumbSize() const { return SizeOf(_thumbRt).x; }
  float arrowSize() const { return SizeOf(_arrowRt).x; }
  engine::Vector2 stickRadius() const { return SizeOf(_goRt); }
  void SetBgSize(float size) { Resize(_stickRt, {size, size}); }
  void SetThumbSize(float size) { Resize(_thumbRt, {size, size}); }
  void SetArrowSize(float size) { Resize(_arrowRt, {size, size}); }
  void SetStickRadius(engine::Vector2 size) { Resize(_goRt, size); }

  engine::Ref<engine::UiImage> stickImage, thumbImage, arrowImage;
  static constexpr float thumbRadius = 270;  // how far the thumb goes

  // Only while this is on, keys count.
  bool keySimc() const { return _keysimc; }
  void SetKeySimc(bool on);
  engine::Key upKey = engine::Key::W, leftKey = engine::Key::A, downKey = engine::Key::S, rightKey = engine::Key::D;
  void SetAxis(std::string x, std::string y) { _axis = {std::move(x), std::move(y)}; }
  void ClearAxis() { _axis.reset(); }
  void SetSimcDir(float x, float y);

  void Update() override;
  bool CanDuck(const DuckFinger& finger) const override;
  void OnStart(DuckFinger& finger) override;
  void OnTouch(DuckFinger& finger) override;
  void OnEnd(DuckFinger& finger) override;

 private:
  using Rect = engine::Ref<engine::RectTransform>;
  static engine::Vector2 SizeOf(const Rect& rect) { return rect ? rect->SizeDelta() : engine::Vector2(); }
  static void Resize(const Rect& rect, engine::Vector2 size) { if (rect) rect->SetSizeDelta(size); }
  static void Show(const Rect& rect, bool shown) { if (rect) rect->Owner().SetActive(shown); }

  // In the rectangle's own coordinates; its middle when the camera doesn't see the point.
  engine::Vector2 ToLocal(const Rect& rect, engine::Vector2 screenPoint) const;
  const engine::Camera* EventCamera() const { return _myCanvas ? _myCanvas->EventCamera() : nullptr; }
  bool IsSeen() const;
  void DrawThumb(engine::Vector2 screenPoint);
  void PlaceThumb(engine::Vector2 place);
  void TouchEnd();
  void KeyEnd();
  void TotalEnd();
  void TellEnd();

  StickType _stickType = StickType::Static;
  engine::Ref<engine::Canvas> _myCanvas;
  Rect _goRt, _stickRt, _thumbRt, _arrowRt;
  Move _onStart, _onTouch;
  End _onEnd;

  bool _actived = true, _isDispose = false;
  bool _touchUse = false, _keyUse = false;  // who drives it; keys win
  int32_t _useID = -1;
  bool _keysimc = false;
  engine::Vector2 _simcDir;
  std::optional<std::pair<std::string, std::string>> _axis;  // names of the two that give the direction
};

}  // namespace ui
