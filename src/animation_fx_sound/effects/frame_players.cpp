#include "animation_fx_sound/effects/frame_players.h"

#include <algorithm>

#include "engine/console.h"
#include "engine/player.h"
#include "engine/scene/game_object.h"

namespace animation_fx_sound {

using engine::Console;

void IFramePlayer::Init() {
  isPlaying = false;
  if (FindGraphic()) ReStart();
}

void IFramePlayer::ReStart() {
  currentIndex = 0;
  duration = 0;
  aniFrameQueue.clear();
  isPlaying = !playInfo.empty();
  int frame = -1;
  for (const PlayClipInfo& clip : playInfo)
    for (int step = 0; step < clip.startSleepFrame + clip.clipFrame + clip.endSleepFrame; ++step) {
      if (step >= clip.startSleepFrame && step < clip.startSleepFrame + clip.clipFrame) ++frame;
      aniFrameQueue.push_back(frame);
      if (frame >= FrameCount()) return;
    }
}

bool IFramePlayer::IsPlaying() {
  isPlaying = isPlaying && HasGraphic() && !aniFrameQueue.empty();
  return isPlaying;
}

void IFramePlayer::UpdateFrame() {
  if (!IsPlaying()) return;
  duration += engine::Player::Current().clock.DeltaTime();
  if (duration <= frameUpdateDuration) return;
  duration -= frameUpdateDuration;
  if (currentIndex >= aniFrameQueue.size()) {
    isPlaying = isLoop;
    if (!isLoop) return;
    currentIndex = 0;
  }
  Show(aniFrameQueue[currentIndex++]);
}

static const engine::PropertyId FrameIndex = "_FrameCtrlIndex", ScriptControl = "_ScriptCtrlFrame";

bool FramePlayer_SequenceTex::FindGraphic() {
  rImage = Owner().GetComponent<engine::RawImage>();
  material = rImage ? rImage->GetMaterial() : nullptr;
  if (!material) return false;
  if (!material->shader) {
    Console::Error("FramePlayer_SequenceTex Shader == null");
  } else if (!material->properties.Has(FrameIndex)) {
    Console::Error("FramePlayer_SequenceTex Shader not exist: _FrameCtrlIndex");
  } else {
    if (material->properties.Has(ScriptControl)) material->SetFloat(ScriptControl, 1);
    return true;
  }
  return false;
}

void FramePlayer_SequenceTex::Show(int frame) {
  material->SetFloat(FrameIndex, float(std::max(frame, 0)));
  rImage->SetMaterialDirty();  // masks draw with copies of it
}

bool FramePlayer_Sprite::FindGraphic() {
  image = Owner().GetComponent<engine::UiImage>();
  if (!image) Console::Error("vdm FramePlayer_Sprite Init(  image == null");
  return bool(image);
}

void FramePlayer_Sprite::Show(int frame) {
  if (frame >= FrameCount()) return;
  image->SetSprite(frame < 0 ? nullptr : spriteList[size_t(frame)].Get());
  image->SetColor(frame < 0 ? engine::Color{0, 0, 0, 0} : engine::Color{1, 1, 1, 1});
}

void FrameDriver::OnEnable() {
  for (IFramePlayer* player : Owner().GetComponentsInChildren<IFramePlayer>(true)) {
    player->Init();
    playerList.emplace_back(player);
  }
}

void FrameDriver::OnFrame() {
  for (const auto& player : playerList)
    if (player) player->UpdateFrame();
}

}  // namespace animation_fx_sound
