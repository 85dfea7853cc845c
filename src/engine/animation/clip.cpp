#include "engine/animation/clip.h"

#include <algorithm>
#include <cmath>

#include "engine/player.h"

namespace engine {

namespace {
// Where a clip stands at a time that runs on.
float Wrap(float time, float length, ClipWrapMode mode) {
  if (!(length > 0)) return 0;
  if (mode == ClipWrapMode::Loop) return time - std::floor(time / length) * length;
  if (mode == ClipWrapMode::PingPong) {
    const float twice = time - std::floor(time / (2 * length)) * 2 * length;
    return twice > length ? 2 * length - twice : twice;
  }
  return std::clamp(time, 0.0f, length);
}
void Write(Component& component, std::string_view property, float value) {
  if (std::isnan(value)) return;  // keys out of order
  ComponentType::Write(component, property, [=](const FieldPointer& field) {
    if (float* number = field.As<float>()) *number = value;
    else if (int* whole = field.As<int>()) *whole = int(std::clamp(value, -2e9f, 2e9f));
    else if (bool* flag = field.As<bool>()) *flag = value > 0.5f;
    else return false;
    return true;
  });
}
bool Ends(ClipWrapMode mode) { return mode == ClipWrapMode::Default || mode == ClipWrapMode::Once; }
}  // namespace

float AnimationClip::Length() const {
  float length = 0;
  for (const ClipCurve& curve : curves) length = std::max(length, curve.curve.Length());
  return length;
}

void AnimationClip::Sample(GameObject& root, float time) const {
  std::vector<std::pair<Ref<Transform>, Vector3>> turns;  // three curves make one rotation
  for (const ClipCurve& curve : curves) {
    Transform* node = curve.path.empty() ? &root.GetTransform() : root.GetTransform().Find(curve.path);
    if (!node) continue;
    const float value = curve.curve.Evaluate(time);
    if (curve.property == "active") {
      if (node->Owner().ActiveSelf() != (value > 0.5f)) node->Owner().SetActive(value > 0.5f);
    } else if (curve.property.starts_with("localEulerAngles.")) {
      auto turn = std::ranges::find(turns, node, &std::pair<Ref<Transform>, Vector3>::first);
      if (turn == turns.end()) turn = turns.insert(turn, {node, node->LocalEulerAngles()});
      const char axis = curve.property.back();
      (axis == 'x' ? turn->second.x : axis == 'y' ? turn->second.y : turn->second.z) = value;
    } else if (Component* component = curve.type.empty() ? node : node->Owner().GetComponent(curve.type)) {
      Write(*component, curve.property, value);
    }
  }
  for (const auto& [node, angles] : turns)
    if (node) node->SetLocalEulerAngles(angles);
}

std::deque<AnimationState>& Animation::States() {
  if (std::exchange(_areStatesKnown, true)) return _states;
  const auto add = [&](const Ref<AnimationClip>& known) {
    if (known && !Find(known->Name())) _states.push_back({.name = known->Name(), .clip = known, .wrapMode = known->wrapMode});
  };
  add(clip);
  for (const auto& known : _clips) add(known);
  return _states;
}

AnimationState* Animation::Find(std::string_view name) {
  auto& states = States();
  const auto found = std::ranges::find(states, name, &AnimationState::name);
  return found == states.end() ? nullptr : &*found;
}

void Animation::AddClip(AnimationClip& added, std::string name) {
  RemoveClip(name);
  States().push_back({.name = std::move(name), .clip = &added, .wrapMode = added.wrapMode});
}

void Animation::RemoveClip(std::string_view name) {
  std::erase_if(States(), [&](const AnimationState& state) { return state.name == name; });
}

bool Animation::Play(std::string_view name) {
  const Ref<AnimationClip> usual = clip || _clips.empty() ? clip : _clips.front();
  AnimationState* const wanted = !name.empty() ? Find(name) : usual ? Find(usual->Name()) : nullptr;
  if (!wanted) return false;
  for (AnimationState& state : _states)
    if (&state != wanted) {
      state.enabled = false;
      state.time = 0;
    }
  wanted->enabled = true;
  return true;
}

void Animation::Stop() {
  for (AnimationState& state : States()) {
    state.enabled = false;
    state.time = 0;
  }
}

bool Animation::IsPlaying() const { return std::ranges::any_of(_states, &AnimationState::enabled); }
bool Animation::IsPlaying(std::string_view name) const {
  return std::ranges::any_of(_states, [&](const AnimationState& state) { return state.enabled && state.name == name; });
}

// Curves may switch off this very object, or change its clips.
void Animation::Sample() {
  const auto states = States();
  for (const AnimationState& state : states)
    if (state.enabled && state.clip) state.clip->Sample(Owner(), Wrap(state.time, state.Length(), state.wrapMode));
}

void Animation::OnAnimate() {
  if (!IsPlaying()) return;
  const float seconds = Player::Current().clock.DeltaTime();
  for (AnimationState& state : States())
    if (state.enabled) state.time += seconds * state.speed;
  Sample();
  for (AnimationState& state : _states)
    if (state.enabled && Ends(state.wrapMode) && (state.speed < 0 ? state.time <= 0 : state.time >= state.Length())) {
      state.enabled = false;
      state.time = 0;
    }
}

void Animation::OnEnable() {
  if (!std::exchange(_hasStarted, true) && playAutomatically) Play();
}

}  // namespace engine
