#include "animation_fx_sound/sound/sound_item_spawner.h"

#include "animation_fx_sound/sound/fmod_sound_item.h"

namespace animation_fx_sound {

std::shared_ptr<BaseSoundItem> SoundItemSpawner::GetSoundItem(SoundItemType type, int32_t uid, float volume,
                                                              std::optional<engine::Vector3> position, bool isPitch,
                                                              bool isHold, bool isLoop) {
  std::shared_ptr<BaseSoundItem> item;
  switch (type) {
    case SoundItemType::FMOD: item = std::make_shared<FMODSoundItem>(); break;
    case SoundItemType::WX: item = std::make_shared<WXSoundItem>(); break;
    case SoundItemType::KS: item = std::make_shared<KSSoundItem>(); break;
    default: item = std::make_shared<BaseSoundItem>();
  }
  if (auto* mp3 = dynamic_cast<Mp3SoundItem*>(item.get())) mp3->loop = isLoop;
  item->SetVolume(volume);
  item->SetParamsProc(volume, position, isPitch);
  item->SetKey(uid);
  item->IsHold = isHold;
  return item;
}

}  // namespace animation_fx_sound
