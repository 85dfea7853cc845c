// Plays a video onto a texture, as soon as it is prepared. Nothing is decoded: the texture stays as it is, but a film
// lasts as long as its header says, and who waits for its moments hears of them. Time is the clock's unscaled time.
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

  enum class State { Stopped, Preparing, Playing };

  std::string url;  // an address or a file, in the MP4 format; of a server's file only the header is read
  Ref<RenderTarget> targetTexture;
  bool sendFrameReadyEvents = false;

  CallbackList<void()> prepareCompleted, started, loopPointReached;  // the last one: it has come to its end
  CallbackList<void(const std::string& message)> errorReceived;
  CallbackList<void(int64_t frame)> frameReady;

  // Begins anew, with the present `url`.
  void Prepare();
  void Stop();
  State GetState() const { return _playing.IsDone() ? State::Stopped : _state; }

  void ShowFrame(int64_t frame) { if (sendFrameReadyEvents) frameReady(frame); }

  void OnStart() override;

 private:
  Routine IEPlay();

  State _state = State::Stopped;
  RoutineHandle _playing;
};

}  // namespace engine
