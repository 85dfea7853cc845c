// Graphs that mix clips for an animator, for who decides by rules of its own what plays: a state machine, a timeline.
//
//   const Ref<PlayableGraph> graph = PlayableGraph::Create();
//   auto& mixer = graph->Add<MixerPlayable>();
//   mixer.Connect(0, graph->Add<ClipPlayable>(walk), 0.7f);
//   mixer.Connect(1, graph->Add<ClipPlayable>(run), 0.3f);
//   graph->SetOutput("legs", animator, mixer);
//   graph->Play();                                   // from now on the animator moves it in each frame
//
// One evaluation: the hooks of the script playables, times, then the poses. So a hook reads the times of the frame
// before. A graph lives until `Destroy`; every Ref to it, or to one of its playables, then reads as missing.
#pragma once

#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "engine/animation/clip.h"
#include "engine/scene/object.h"
#include "engine/scene/ref.h"

namespace engine {

class Animator;
class PlayableGraph;

// A node. It has any number of inputs, and feeds one other node at most.
class Playable : public NamedObject {
 public:
  double time = 0;  // seconds, running on in loops and behind the end
  double duration = std::numeric_limits<double>::infinity();
  float speed = 1;  // of its inputs too
  bool isDone = false;  // set when its time reaches the duration; it stops nothing

  PlayableGraph& Graph() const { return *_graph; }

  // At the start it plays. One that pauses holds its inputs as well.
  void Play() { _isPlaying = true; }
  void Pause() { _isPlaying = false; }
  bool IsPlaying() const { return _isPlaying; }

  int InputCount() const { return int(_inputs.size()); }
  void SetInputCount(int count);
  // Null where nothing is connected.
  Playable* Input(int input) const;
  // Inputs are added as needed. What was there before, and where the source was before, is disconnected.
  void Connect(int input, Playable& source, float weight = 1);
  void Disconnect(int input);
  void SetInputWeight(int input, float weight);

  // With all that feeds it.
  void Destroy();

 protected:
  // Adds what it shows.
  virtual void Show(Pose& /*pose*/, float /*weight*/) {}
  virtual bool Loops() const { return false; }

 private:
  friend class PlayableGraph;
  struct Link {
    Playable* source = nullptr;
    float weight = 0;
  };
  bool Has(int input) const { return input >= 0 && input < InputCount(); }
  void Detach();
  void Advance(double seconds);
  void ShowAll(Pose& pose, float weight);

  PlayableGraph* _graph = nullptr;
  Playable* _consumer = nullptr;
  std::vector<Link> _inputs;
  bool _isPlaying = true;
};

// Shows its inputs by their weights, which should add up to 1.
class MixerPlayable : public Playable {};

class ClipPlayable : public Playable {
 public:
  explicit ClipPlayable(const AnimationClip& clip) : _clip(&clip) { duration = clip.Length(); }
  AnimationClip* Clip() const { return _clip.Get(); }

 protected:
  void Show(Pose& pose, float weight) override {
    if (_clip) pose.Add(*_clip, _clip->PlaceOf(time), weight);
  }
  bool Loops() const override { return _clip && _clip->Loops(); }

 private:
  Ref<AnimationClip> _clip;
};

// Passes its inputs on, and lets a derived class steer them. Hooks may do anything, and destroy the graph.
class ScriptPlayable : public Playable {
 public:
  virtual void OnGraphStop() {}
  virtual void OnPlayableCreate() {}  // it belongs to its graph
  virtual void PrepareFrame(float /*seconds*/) {}
};

class PlayableGraph : public NamedObject {
 public:
  enum class UpdateMode { GameTime, Manual };

  static PlayableGraph& Create(std::string name = {});
  void Destroy();

  template <std::derived_from<Playable> T, class... A>
  T& Add(A&&... arguments) {
    auto playable = std::make_unique<T>(std::forward<A>(arguments)...);
    T& added = *playable;
    Adopt(std::move(playable));
    if constexpr (std::derived_from<T, ScriptPlayable>) {
      _scripts.emplace_back(&added);
      added.OnPlayableCreate();
    }
    return added;
  }

  // The animator shows what comes out of the playable, in place of its own states. An output of that name is replaced.
  void SetOutput(std::string name, Animator& animator, Playable& source);

  void Play() { _isPlaying = true; }
  // The pose stays.
  void Stop();
  bool IsPlaying() const { return _isPlaying; }

  // By game time, the animators that it feeds move it while it plays; one that is set to do so in the fixed steps.
  UpdateMode updateMode = UpdateMode::GameTime;
  // Of a show, by which it is known when it begins anew (`Pose::Rewind`). It covers what else moves the same animator,
  // and what it alone has moved stays where it is in the end.
  int show = 0;
  // Goes on by that time and shows it, also while it is stopped. A hook that stops it ends the evaluation too.
  void Evaluate(float seconds);

  // For animators. Without showing it; false when a hook has ended it.
  bool Advance(float seconds);
  void AddTo(Animator& animator) const;

 private:
  friend class Playable;
  struct Output {
    std::string name;
    Ref<Animator> animator;
    Ref<Playable> source;
  };
  void Adopt(std::unique_ptr<Playable> playable);
  void Remove(Playable& playable);

  std::vector<std::unique_ptr<Playable>> _playables;
  std::vector<Ref<ScriptPlayable>> _scripts;
  std::vector<Output> _outputs;
  bool _isPlaying = false, _isEvaluating = false;
};

}  // namespace engine
