// Frame-by-frame animation of the user interface. A `FrameDriver` steps the players on its object and below it,
// hidden ones included: `FramePlayer_SequenceTex` tells a material's shader which cell of a sheet to show,
// `FramePlayer_Sprite` swaps the sprites of an image. Configured by content; scripts don't see them.
#pragma once

#include <limits>
#include <optional>
#include <vector>

#include "engine/scene/held.h"
#include "engine/ui/raw_image.h"
#include "engine/ui/ui_image.h"

namespace animation_fx_sound {

// All counted in steps. Frame numbers go on from one clip to the next; pauses hold the last frame.
struct PlayClipInfo {
  int startSleepFrame = 0, clipFrame = 16, endSleepFrame = 0;
  static void Fields(auto& f) {
    engine::List<&PlayClipInfo::startSleepFrame, &PlayClipInfo::clipFrame, &PlayClipInfo::endSleepFrame>(f);
  }
};

class IFramePlayer : public engine::Component {
 public:
  static void Fields(auto& f) {
    engine::List<&IFramePlayer::frameUpdateDuration, &IFramePlayer::isLoop, &IFramePlayer::playInfo>(f);
  }

  float frameUpdateDuration = 0.3f;  // seconds a step
  bool isLoop = true;
  std::vector<PlayClipInfo> playInfo;

  void Init();
  void ReStart();
  void UpdateFrame();
  bool IsPlaying();

 private:
  // Complains when what it needs is missing.
  virtual bool FindGraphic() = 0;
  virtual bool HasGraphic() const = 0;
  virtual int FrameCount() const { return std::numeric_limits<int>::max(); }
  virtual void Show(int frame) = 0;  // -1 in a pause before the first one

  bool _isPlaying = false;
  size_t _currentIndex = 0;
  float _duration = 0;
  std::vector<int> _aniFrameQueue;  // the frame of each step
};

class FramePlayer_SequenceTex : public IFramePlayer {
 public:
  static void Fields(auto& f) { IFramePlayer::Fields(f); }

 private:
  bool FindGraphic() override;
  bool HasGraphic() const override { return _rImage && _material; }
  void Show(int frame) override;

  engine::Ref<engine::RawImage> _rImage;
  engine::Ref<engine::Material> _material;
};

class FramePlayer_Sprite : public IFramePlayer {
 public:
  static void Fields(auto& f) {
    IFramePlayer::Fields(f);
    engine::List<&FramePlayer_Sprite::spriteList>(f);
  }

  std::vector<engine::Ref<engine::Sprite>> spriteList;

 private:
  bool FindGraphic() override;
  bool HasGraphic() const override { return bool(_image); }
  int FrameCount() const override { return int(spriteList.size()); }
  void Show(int frame) override;

  engine::Ref<engine::UiImage> _image;
  std::optional<bool> _isShown;  // none before the first step
  engine::Held<&engine::UiImage::GetSprite, &engine::UiImage::SetSprite> _sprite;  // until it begins anew
  engine::Held<&engine::Graphic::GetColor, &engine::Graphic::SetColor> _color;
};

class FrameDriver : public engine::Component {
 public:
  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override { _playerList.clear(); }

 private:
  std::vector<engine::Ref<IFramePlayer>> _playerList;
};

}  // namespace animation_fx_sound
