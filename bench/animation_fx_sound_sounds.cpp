// The cost of the sound manager in a frame while 200 sounds play, and of playing and stopping one sound.
#include <benchmark/benchmark.h>
#include <filesystem>

#include "animation_fx_sound/sound/sound_manager.h"
#include "core/files/file_utils.h"
#include "core/files/path_utils.h"
#include "core/script/lua_script_mgr.h"
#include "engine/audio/sound_bank.h"
#include "engine/graphics/camera.h"
#include "engine/player.h"

namespace {

using animation_fx_sound::SoundManager;

struct Game {
  engine::Player player{{std::filesystem::temp_directory_path() / "bench_sounds"}};
  SoundManager& sounds = SoundManager::instance();

  Game() {
    core::LuaLoader::source() = [](const std::string&) {
      return std::optional<std::string>("return {music = 'race'}");
    };
    core::LuaScriptMgr::Instance().Start();
    engine::GameObject::Create("GameSceneCamera").AddComponent<engine::Camera>();
    for (const std::string bank : {"Master", "Master.strings", "race"})
      core::FileUtils::CreateBinFile(core::PathUtils::GetPDResRealFilePath("FMOD/" + bank + ".bank"),
                                     std::string(engine::SoundBankMark) + "music 60 loop\n");
    sounds.Init();
    for (int i = 0; i < 200; ++i) sounds.PlayEffect("music");
    if (!sounds.IsPlaying(animation_fx_sound::AUDIO_CHANNEL::SOUND, 200)) throw std::runtime_error("silence");
  }
};

void FrameWith200Sounds(benchmark::State& run) {
  Game game;
  for (auto _ : run) game.sounds.Update(1.0f / 60);
}
BENCHMARK(FrameWith200Sounds)->Unit(benchmark::kMicrosecond);

void PlayAndStop(benchmark::State& run) {
  Game game;
  for (auto _ : run) {
    game.sounds.PlayEffect("music", 1, true, {}, false, {}, 1000);
    game.sounds.StopEffect(1000);
  }
}
BENCHMARK(PlayAndStop)->Unit(benchmark::kMicrosecond);

}  // namespace
