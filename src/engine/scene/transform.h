// Place, turn and size of a game object, and its place in the hierarchy. Every game object has one.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "engine/engine_fwd.h"
#include "engine/math.h"
#include "engine/scene/component.h"

namespace engine {

class Transform : public Component {
 public:
  static void Fields(auto& f) {
    f("position", &Transform::localPosition);
    f("rotation", &Transform::localRotation);
    f("scale", &Transform::localScale);
  }

  Vector3 localPosition;
  Quaternion localRotation;
  Vector3 localScale{1, 1, 1};

  // Something else decides where it stands: a canvas stays before its camera, which may have moved just now. It is
  // asked before anybody learns, or says, where in the world something below it is.
  struct Placer {
    virtual ~Placer() = default;
    virtual void PutInPlace() = 0;
  };
  Placer* placer = nullptr;

  Vector3 LocalEulerAngles() const { return localRotation.ToEuler(); }
  void SetLocalEulerAngles(Vector3 degrees) { localRotation = Quaternion::FromEuler(degrees); }

  Vector3 Position() const;
  void SetPosition(Vector3 world);
  Quaternion Rotation() const;
  void SetRotation(const Quaternion& world);
  Vector3 EulerAngles() const { return Rotation().ToEuler(); }
  void SetEulerAngles(Vector3 degrees) { SetRotation(Quaternion::FromEuler(degrees)); }
  // Exact as long as no turned object stands below one that is scaled unevenly.
  Vector3 LossyScale() const;

  Vector3 TransformPoint(Vector3 local) const;
  Vector3 InverseTransformPoint(Vector3 world) const;

  Transform* Parent() const { return _parent; }
  // Null = a root of the scene in which it is. Either the place in the world stays, or the place relative to the
  // parent. Moving below itself does nothing.
  void SetParent(Transform* parent, bool worldPositionStays = true);
  Transform& Root();

  int ChildCount() const;
  Transform* GetChild(int index) const;
  int SiblingIndex() const;
  void SetSiblingIndex(int index);
  bool IsChildOf(const Transform& other) const;  // itself included

  // Below this one, by name or slash path.
  Transform* Find(std::string_view path, bool includeInactive = true) const;

 protected:
  // For kinds whose place depends on the parent. Inside `ChangeParent` the object stands nowhere: what runs code of
  // others waits for `OnParentChanged`.
  virtual void ChangeParent(Transform* parent) { _parent = parent; }
  virtual void OnParentChanged() {}
  virtual void OnOrderChanged() {}  // among its siblings
  // It took the place of another transform: the local position holds, what follows from the parent is worked out.
  virtual void OnReplaced() {}

 private:
  friend class GameObject;
  friend class Player;
  friend class Scenes;
  // Null for the root of a template, which belongs to its owner.
  std::vector<std::unique_ptr<GameObject>>* Siblings() const;
  std::unique_ptr<GameObject> Detach();
  const Transform* PlacedParent() const;

  Transform* _parent = nullptr;
};

}  // namespace engine
