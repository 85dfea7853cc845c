#include "animation_fx_sound/bindings.h"
#include "animation_fx_sound/timeline/timeline_director_helper.h"
#include "engine/scene/game_object.h"

namespace animation_fx_sound {

void BindTimeline(lua::Registry& r) {
  using Helper = TimelineDirectorHelper;
  r.cls<Helper>("Game.UI.TimelineDirectorHelper")
      .ctor<int32_t>()
      .ctor<engine::GameObject*>()
      .fn<&Helper::CreateTimelineGo>("CreateTimelineGo", "")
      .fn<&Helper::LoadTimelineAsset>("LoadTimelineAsset", nullptr, nullptr)
      .members<&Helper::AddGameObjectBinding, &Helper::ClearGameObjectBinding, &Helper::ClearEvents, &Helper::OnPlay,
               &Helper::OnPause, &Helper::OnResume, &Helper::SetTimeUpdateMode, &Helper::OnMuteOtherGroups,
               &Helper::OnMuteTracksByIdx, &Helper::GetPlayState, &Helper::GetDuration, &Helper::GetCurTime,
               &Helper::OnClearAsset, &Helper::OnDestroy>()
      .fn<&Helper::InitEvents>("InitEvents", nullptr)
      .fn<&Helper::OnStop>("OnStop", false)
      .fn<&Helper::OnReset>("OnReset", false)
      .fn<&Helper::OnSkipEventTrack>("OnSkipEventTrack", false)
      .fn<&Helper::SetTime>("SetTime", 0, false)
      .fn<&Helper::OnMuteGroup>("OnMuteGroup", false)
      .fn<&Helper::OnMuteTrack>("OnMuteTrack", false)
      .fn<&Helper::SetReverse>("SetReverse", nullptr)
      .prop<&Helper::loading>("loading")
      .prop<&Helper::path>("path");
}

}  // namespace animation_fx_sound
