// The touch layer: makes fingers of the platform's touches. A finger that comes down on the user interface, or where no
// touch area wants it, is told to all who asked for fingers; any other only to the area that took it. The application
// updates it once a frame, before the scripts.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "engine/callback.h"
#include "engine/host/input.h"
#include "engine/parts.h"
#include "engine/ui/event_data.h"
#include "ui/touch/duck.h"

namespace ui {

using DuckEvent = engine::Callback<void(DuckFinger&)>;

class EasyDuck : public std::enable_shared_from_this<EasyDuck> {
 public:
  static constexpr int32_t maxFingerNum = 10;

  EasyDuck();
  // Made on first use.
  static EasyDuck& Instance() { return engine::Part<EasyDuck>(); }
  static void DestroyInstance();
  void Destroy();

  void Update();
  void UpdateCount() { _count = touchCount(); }
  // The fingers' news alone.
  void UpdateTouch();
  void UpdateScreenTouch() { UpdateTouch(); }

  void AddDuck(std::shared_ptr<Duck> duck) { _duckList.push_back(std::move(duck)); }
  // The fingers that it holds stay its own.
  void RemoveDuck(const Duck& duck);

  void AddOnStart(DuckEvent event) { _onFingerStart.Add(std::move(event)); }
  void AddOnTouch(DuckEvent event) { _onFingerTouch.Add(std::move(event)); }
  void AddOnEnd(DuckEvent event) { _onFingerEnd.Add(std::move(event)); }
  void RemoveOnStart(const DuckEvent& event) { _onFingerStart.Remove(event); }
  void RemoveOnTouch(const DuckEvent& event) { _onFingerTouch.Remove(event); }
  void RemoveOnEnd(const DuckEvent& event) { _onFingerEnd.Remove(event); }

  // A bit for each layer whose elements don't count as user interface.
  int32_t IgnoreLayer() const { return _ignorelayer; }
  void SetIgnoreLayer(int32_t mask) { _ignorelayer = mask; }

  // As the last update found it; `touchCount` and `GetTouch` ask the platform.
  int32_t Count() const { return _count; }
  int32_t touchCount() const { return int32_t(Touches().size()); }
  // These two throw when there is none of that index.
  const engine::Touch& GetTouch(int32_t index) const { return Touches().at(size_t(index)); }
  DuckFinger& GetDuckFinger(int32_t index) const { return *_touches.at(size_t(index)); }

  // None where no finger is down.
  std::optional<engine::Vector2> GetFingerPosition(int32_t index) const;
  std::optional<engine::Vector2> GetTouchPos(int32_t index) const { return GetFingerPosition(index); }

  // Fingers are all there is: a mouse makes none.
  std::optional<engine::Vector2> GetMousePos(int32_t /*index*/) const { return std::nullopt; }
  bool IsWebGLPC() const { return false; }
  void UpdateMouseTouch() {}

  bool IsScreenPositionOverUI(engine::Vector2 position);
  // Of the last such test, the topmost; null when it found none.
  engine::GameObject* GetFirstUIElementFromCache() const;
  engine::GameObject* GetFirstUIElement(engine::Vector2 position);

  // Settles which area takes the finger.
  bool IsOverDuck(DuckFinger& finger) const;
  // Where the touch's finger is, or may begin; -1 when all places are taken.
  int32_t GetFingerIndex(const engine::Touch& touch) const;
  void UpdateFinger(const engine::Touch& touch, int32_t index);

 private:
  using Events = engine::CallbackList<void(DuckFinger&)>;

  static const std::vector<engine::Touch>& Touches() { return engine::Part<engine::Input>().touches; }
  void Begin(DuckFinger& finger, engine::Vector2 position);
  void Move(DuckFinger& finger, engine::Vector2 position);
  void End(DuckFinger& finger);
  static void Tell(DuckFinger& finger, void (Duck::*area)(DuckFinger&), const Events& others);

  Events _onFingerStart, _onFingerTouch, _onFingerEnd;
  int32_t _count = 0;
  std::array<std::shared_ptr<DuckFinger>, size_t(maxFingerNum)> _touches;  // scripts may hold one
  std::vector<engine::RaycastResult> _uiRaycastResultCache;
  int32_t _ignorelayer = 1 << 2;
  std::vector<std::shared_ptr<Duck>> _duckList;
};

}  // namespace ui
