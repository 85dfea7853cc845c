#include "engine/audio/audio.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/console.h"
#include "engine/file_io.h"
#include "engine/player.h"

namespace engine {

void SoundInstance::Start() {
  _isStarted = true;
  _position = 0;
  _since = Player::Current().clock.UnscaledTime();
}

double SoundInstance::Position() const {
  const auto event = _event.lock();
  if (!event || !_isStarted) return 0;
  const double passed = _isPaused ? 0 : (Player::Current().clock.UnscaledTime() - _since) * double(_pitch);
  return event->isLooping ? std::fmod(_position + passed, double(event->length))
                          : std::min(_position + passed, double(event->length));
}

bool SoundInstance::IsStopped() const {
  const auto event = _event.lock();
  return !event || !_isStarted || (!event->isLooping && Position() >= double(event->length));
}

void SoundInstance::Hold() {
  _position = Position();
  _since = Player::Current().clock.UnscaledTime();
}
void SoundInstance::SetPaused(bool paused) {
  Hold();
  _isPaused = paused;
}
void SoundInstance::SetPitch(float pitch) {
  Hold();
  _pitch = pitch;
}

bool Audio::LoadBank(const std::string& name, const std::filesystem::path& file) {
  auto bank = _banks.find(name);
  if (bank == _banks.end()) {
    std::string error;
    const auto bytes = ReadFile(file, &error);
    try {
      if (!bytes) throw std::runtime_error(error);
      bank = _banks.emplace(name, Bank{std::make_shared<const SoundEvents>(ReadSoundBank(*bytes))}).first;
    } catch (const std::exception& fault) {
      Console::Error("sound bank " + file.string() + ": " + fault.what());
      return false;
    }
  }
  ++bank->second.uses;
  return true;
}

void Audio::UnloadBank(std::string_view name) {
  const auto bank = _banks.find(name);
  if (bank != _banks.end() && --bank->second.uses == 0) _banks.erase(bank);
}

SoundInstance Audio::Create(std::string_view event) const {
  for (const auto& [name, bank] : _banks)
    if (const auto found = bank.events->find(event); found != bank.events->end())
      return SoundInstance(std::shared_ptr<const SoundEvent>(bank.events, &found->second));
  Console::Error("no open sound bank has the event " + std::string(event));
  return {};
}

}  // namespace engine
