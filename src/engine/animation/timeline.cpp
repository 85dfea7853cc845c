#include "engine/animation/timeline.h"

#include <algorithm>

namespace engine {

template class AssetOf<Timeline>;

namespace {
void Collect(std::vector<TimelineTrack>& tracks, std::vector<TimelineTrack*>& outputs) {
  for (TimelineTrack& track : tracks) {
    if (track.type != TimelineTrackType::Group) outputs.push_back(&track);
    Collect(track.tracks, outputs);
  }
}
}  // namespace

const TimelineClip* TimelineTrack::ClipAt(double time) const {
  const TimelineClip* found = nullptr;
  for (const TimelineClip& clip : clips) {
    const bool isNearer =
        !found || (clip.start > time ? clip.start < found->start : found->start > time || clip.start >= found->start);
    if (isNearer) found = &clip;
  }
  return found;
}

std::vector<TimelineTrack*> Timeline::OutputTracks() {
  std::vector<TimelineTrack*> outputs;
  Collect(tracks, outputs);
  return outputs;
}

TimelineTrack* Timeline::FindOutput(std::string_view name) {
  const auto outputs = OutputTracks();
  const auto found = std::ranges::find(outputs, name, &TimelineTrack::name);
  return found == outputs.end() ? nullptr : *found;
}

std::vector<std::string_view> Timeline::Roles() {
  std::vector<std::string_view> roles;
  const auto add = [&](std::string_view name) {
    if (!name.empty() && std::ranges::find(roles, name) == roles.end()) roles.push_back(name);
  };
  for (const TimelineTrack* track : OutputTracks()) {
    add(track->name);
    for (const TimelineClip& clip : track->clips) add(clip.TrackTargetObject);
  }
  return roles;
}

double Timeline::Duration() {
  double end = 0;
  for (const TimelineTrack* track : OutputTracks())
    for (const TimelineClip& clip : track->clips) end = std::max(end, clip.start + clip.Length());
  return end;
}

}  // namespace engine
