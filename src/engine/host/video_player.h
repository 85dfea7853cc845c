// Plays a video onto a texture. Nothing is decoded here: it keeps what it was asked for, and whoever plays the video, a
// test or the host, tells what becomes of it.
#pragma once

#include <cstdint>
#include <string>

#include "engine/callback.h"
#include "engine/graphics/render_target.h"
#include "engine/scene/component.h"

namespace engine {

class VideoPlayer : public Component {
 public:
  static void Fields(auto& f) { List<&VideoPlayer::url, &VideoPlayer::targetTexture>(f); }

  enum class State { Stopped, Preparing };

  std::string url;  // an address or a file
  Ref<RenderTarget> targetTexture;
  bool sendFrameReadyEvents = false;

  CallbackList<void()> prepareCompleted, started, loopPointReached;  // the last one: it has come to its end
  CallbackList<void(const std::string& message)> errorReceived;
  CallbackList<void(int64_t frame)> frameReady;

  void Prepare() { _state = State::Preparing; }
  void Stop() { _state = State::Stopped; }
  State GetState() const { return _state; }

  // For who plays it.
  void ShowFrame(int64_t frame) { if (sendFrameReadyEvents) frameReady(frame); }

 private:
  State _state = State::Stopped;
};

}  // namespace engine
