#include "animation_fx_sound/timeline/timeline_control.h"

#include <algorithm>
#include <set>

#include "core/script/lua_script_mgr.h"
#include "engine/player.h"
#include "ui/motion/uimg_config_content.h"

namespace animation_fx_sound {

using core::LuaScriptMgr;
using engine::GameObject;
using engine::Ref;

namespace {
// Shared by all controls: what others have set comes back when the last one has gone.
struct HeldSpeed {
  float resting = 1, shown = 1;
  std::set<const TimelineControl*> controls;
  const void* scripts = nullptr;

  // What scripts have set ends with them.
  static HeldSpeed& Current() {
    HeldSpeed& speed = engine::Part<HeldSpeed>();
    const void* const running = LuaScriptMgr::IsValue() ? LuaScriptMgr::Instance().GetLuaState() : nullptr;
    if (std::exchange(speed.scripts, running) != running) speed.resting = 1;
    return speed;
  }
};
}  // namespace

void TimelineControl::OnCreate() {
  engine::Timeline* const timeline = m_director ? m_director->timeline.Get() : nullptr;
  if (const auto* const track = timeline ? timeline->FindOutput("JumpPoint") : nullptr) _jumpPointList = track->clips;
}

// A pause of others ends with the frame, and isn't what comes back in the end: nobody might undo it.
void TimelineControl::OnFrame() {
  auto& [resting, shown, controls, scripts] = HeldSpeed::Current();
  float& current = engine::Player::Current().clock.timeScale;
  if (controls.empty()) resting = current > 0 ? current : 1;
  else if (current != shown && current > 0) resting = current;
  controls.insert(this);
  current = shown = std::clamp(timeScale, 0.0f, 100.0f);  // as the clock would have it
}

void TimelineControl::OnDisable() {
  auto& [resting, shown, controls, scripts] = HeldSpeed::Current();
  float& current = engine::Player::Current().clock.timeScale;
  if (controls.erase(this) && controls.empty() && current == shown) current = resting;
}

void TimelineControl::JumpToNextPoint() {
  if (!m_director) return;
  const auto next =
      std::ranges::find_if(_jumpPointList, [now = m_director->time](const auto& clip) { return clip.start > now; });
  if (next == _jumpPointList.end()) return;
  m_director->initialTime = next->start;
  m_director->Stop();
  if (!m_director) return;  // somebody heard of the stop
  m_director->Play();
  m_director->initialTime = 0;
}

void TimelineControl::SkipTimelineEventTrack() {
  if (!m_director || !m_director->timeline) return;
  std::vector<Ref<GameObject>> targets;
  for (const engine::TimelineTrack* track : m_director->timeline->OutputTracks())
    if (track->type == engine::TimelineTrackType::TimelineEventTrack)
      for (const engine::TimelineClip& clip : track->clips)
        if (const Ref<GameObject> target = m_director->TargetOf(*track, clip);
            std::ranges::find(targets, target) == targets.end())
          targets.push_back(target);
  for (const Ref<GameObject>& target : targets)
    if (auto* const graphics = target ? target->GetComponent<ui::UIMGComBase>() : nullptr) graphics->Skip();
}

}  // namespace animation_fx_sound
