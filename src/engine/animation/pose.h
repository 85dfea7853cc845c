// What clips make of an object and all below it: blended by weight, then written in one go. The players of clips each
// hold one: `Animation`, `Animator`, and through it every `PlayableGraph`.
//
//   pose.Add(walk, 0.3f, 0.75f);
//   pose.Add(run, 0.2f, 0.25f);
//   pose.Write();
//
// Names are looked up once. What clips move is `Held`: where their weights don't reach 1, the rest comes from the value
// that stood there before, or that somebody else has written since.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/engine_fwd.h"
#include "engine/math.h"
#include "engine/scene/held.h"
#include "engine/scene/transform.h"

namespace engine {

class AnimationClip;
class AnimationCurve;
struct ClipCurve;

class Pose {
 public:
  // What becomes of a value that no clip moves any more. It goes back when clips that let theirs go back move others.
  enum class After { Stay, GoBack };

  explicit Pose(const Component& player) : _player(player) {}

  // What is added from now on covers what was added before. Shows, which begin anew by themselves, say who they are.
  void Cover(After after, int show = 0);
  // At that time of the clip, which must lie within it. Runs no code of others.
  void Add(const AnimationClip& clip, float time, float weight);
  // The components hear of it, and may do anything.
  void Write();

  // What clips have moved goes back, now. What a show has moved, only that show puts back, or a pool.
  void PutBack();
  void PutAllBack();
  // It begins anew: what it was the last to move goes back at the next `Write`, unless that moves it.
  void Rewind(int show) { TakeBack(show); }
  // Of a player that is copied and begins anew there: the copy is made without what clips, or that show, have left.
  void LeaveOut(Traces& traces, int show = 0) const;
  // What now lies elsewhere, as a hat that somebody else wears, goes back. `Write` looks for it too.
  void PutBackLost();

 private:
  template <class T>
  struct Target {
    bool isHeard;  // a plain transform has no use for being told
    After after = After::Stay;
    bool mustGoBack = false;
    bool isElsewhere = false;  // when lost ones were last looked for
    uint32_t cover = 0;        // in which it was moved last
    float weight = 0;
    int mover = 0;      // the last one: a show, or 0
    T found{}, left{};  // what stood there before he began, and where he has let go since
    bool HasLeft() const { return !(found == left) && !isElsewhere; }
  };
  struct Value : Target<float>, HoldOf<float> {
    enum Kind : uint8_t { Number, Whole, Flag, Active };
    Value(const Pose& pose, Component& owner, void* field, Kind kind, std::string property);
    float Get() const;
    // All but the switch of an object: hooks run at once there.
    static void Set(Kind kind, void* field, float number);
    // Holds it now. An object outlives its transform, which is another one when it becomes a rectangle.
    explicit operator bool() const { return HoldOf<float>::operator bool() && !isLetBe && owner; }
    // Takes hold; the value is written by the caller.
    void Show(float shown);
    // A switch still hears when somebody writes it, though it may stand so already.
    void LetBe();
    void Yield() override;
    float Rest() const { return HoldOf<float>::Rest(Whose().GetHolds(), Address(), Get()); }
    using HoldOf<float>::Left, HoldOf<float>::SetRest;
    const Object& Whose() const;
    const void* Address() const;
    void LetGo() override;
    void GiveRest(Object& copy, const CopyMap& map) const override;
    void Give(Object& copy, float number) const;

    const Pose* pose;
    Ref<Component> owner;
    void* field;
    Kind kind;
    std::string property;
    bool isLetBe = false;
    float sum = 0;
  };
  struct Turn : Target<Quaternion>, Held<&Transform::localRotation> {
    Turn(const Pose& pose, Transform& owner);
    void GiveRest(Object& copy, const CopyMap& map) const override;

    const Pose* pose;
    Ref<Transform> owner;
    Quaternion sum{};
    // The last resting value whose angles were asked for.
    Quaternion known{};
    Vector3 angles{};
    const Transform& Whose() const { return *owner; }
    const Quaternion& Get() const { return owner->localRotation; }
    static void Give(Object& copy, const Quaternion& turn) { static_cast<Transform&>(copy).localRotation = turn; }
    void Show(const Quaternion& shown) { Held::Show(*owner, shown); }
    void LetBe() { Forget(); }
    Quaternion Rest() const { return owner ? Held::Rest(*owner) : Quaternion(); }
    using Held::SetRest;
    const Vector3& RestingAngles();
  };
  struct ValueCurve {
    const AnimationCurve* curve;
    size_t value;
  };
  // All curves of one rotation: three angles, or four parts of a quaternion.
  struct TurnCurves {
    bool isEuler;
    const AnimationCurve* axes[4];
    size_t turn;
  };
  struct Binding {
    Ref<AnimationClip> clip;
    const ClipCurve* first;
    size_t count;
    std::vector<size_t> missing;  // curves whose target isn't there
    int addsUntilSearch = 0;
    std::vector<ValueCurve> values;
    std::vector<TurnCurves> turns;
    void SearchAnew();
  };

  // Whoever switches a player off and doesn't play its clips himself poses the model by hand: copies stand as it does.
  bool IsPosedByHand() const;
  Binding& Bind(const AnimationClip& clip);
  void Search(Binding& binding);
  bool Find(Binding& binding, const ClipCurve& curve, Transform* node);
  void FindTurn(Binding& binding, Transform& node, const AnimationCurve& curve, bool isEuler, int axis);
  size_t ValueAt(Component& component, void* field, Value::Kind kind, const std::string& property);
  bool IsFirst(auto& target);
  bool IsDue(auto& target);
  // What stood there before its mover came, or what others have written since he left.
  static auto Before(const auto& target);
  // What he has let be is held again, to go back; without a mover, that of all.
  void TakeBack(std::optional<int> mover);
  bool FindLost();
  void DropDead();

  const Component& _player;
  std::vector<Binding> _bindings;
  std::vector<Value> _values;
  std::vector<Turn> _turns;
  After _after = After::Stay;
  int _mover = 0;
  uint32_t _cover = 1;
  bool _putsBack = false, _someDied = false;
  bool _isPlayedByOthers = false;  // while its player is switched off
  uint64_t _moves = 0;  // in the tree, when lost targets were last looked for
};

}  // namespace engine
