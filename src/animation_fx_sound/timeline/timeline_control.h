// Stands beside a timeline's director in an authored scene, for its buttons and events: plays, skips, and jumps to the
// times that are marked on the track "JumpPoint". While it is active, the game runs at its speed;
// afterwards at the one that others have set.
#pragma once

#include <vector>

#include "engine/animation/timeline_director.h"
#include "engine/clock.h"
#include "engine/scene/held.h"

namespace animation_fx_sound {

class TimelineControl : public engine::Component {
 public:
  static void Fields(auto& f) {
    f("director", &TimelineControl::m_director);
    engine::List<&TimelineControl::timeScale>(f);
  }

  engine::Ref<engine::TimelineDirector> m_director;
  float timeScale = 1;

  void Play() {
    if (m_director) m_director->Play();
  }
  void Stop() {
    if (m_director) m_director->Stop();
  }
  void Pause() {
    if (m_director) m_director->Pause();
  }
  void Resume() {
    if (m_director) m_director->Resume();
  }
  void JumpToNextPoint();
  // Each object that event clips name goes to the end of its motion graphics.
  void SkipTimelineEventTrack();

  void OnCreate() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  std::vector<engine::TimelineClip> _jumpPointList;
  engine::Held<&engine::Clock::timeScale> _speed;
};

}  // namespace animation_fx_sound
