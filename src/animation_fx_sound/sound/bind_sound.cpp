#include "animation_fx_sound/bindings.h"
#include "animation_fx_sound/sound/sound_manager.h"

namespace animation_fx_sound {

void BindSound(lua::Registry& r) {
  r.enumeration<AUDIO_CHANNEL>("GameEngine.SoundNS.AUDIO_CHANNEL", {{"MUSIC", AUDIO_CHANNEL::MUSIC},
                                                                    {"SOUND", AUDIO_CHANNEL::SOUND},
                                                                    {"UI", AUDIO_CHANNEL::UI},
                                                                    {"ENVIRONMENT", AUDIO_CHANNEL::ENVIRONMENT}});
  using Sounds = SoundManager;
  const Sounds::Position nowhere;
  const Sounds::Status untold;
  r.cls<Sounds>("GameEngine.SoundNS.SoundManager")
      .prop<[] { return Sounds::instance().shared_from_this(); }>("instance")
      .members<&Sounds::Init, &Sounds::Update, &Sounds::IsPlaying, &Sounds::ReplayEffect, &Sounds::StopBGM,
               &Sounds::PauseBGM, &Sounds::SetBGMParameter, &Sounds::GentleMuteBGM, &Sounds::GentleResetBGM,
               &Sounds::SetChannelOn, &Sounds::GetChannelOnStatus, &Sounds::SetChannelVol, &Sounds::Destroy>()
      .fn<&Sounds::PlaySound>("PlaySound", 1.0f, true, nowhere, false, false, false, 0, untold)
      .fn<&Sounds::StopSound>("StopSound", false)
      .fn<&Sounds::PlayEffect>("PlayEffect", 1.0f, true, nowhere, false, untold, 0, false, false)
      .fn<&Sounds::StopEffect>("StopEffect", false)
      .fn<&Sounds::PlayBGM>("PlayBGM", 1.0f, true, true, 0, untold)
      .fn<&Sounds::StartVolFadeOut>("StartVolFadeOut", 1.0f, nullptr)
      .fn<&Sounds::StopNotHoldAudios>("StopNotHoldAudios", true)
      .fn<&Sounds::PreloadMP3>("PreloadMP3", "mp3");
}

}  // namespace animation_fx_sound
