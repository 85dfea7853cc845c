// The bones of an animated avatar by name, for the parts that are tied to them.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/transform.h"

namespace animation_fx_sound {

struct SkeletonBone {
  std::string name;
  engine::Ref<engine::Transform> boneTransform;
  static void Fields(auto& f) { engine::List<&SkeletonBone::name, &SkeletonBone::boneTransform>(f); }
};

using BoneDict = std::map<std::string, engine::Ref<engine::Transform>>;

class MainSkeleton : public engine::Component {
 public:
  static void Fields(auto& f) { engine::List<&MainSkeleton::skeletonBoneRoot, &MainSkeleton::skeletonBones>(f); }

  engine::Ref<engine::Transform> skeletonBoneRoot;  // kept for content
  std::vector<SkeletonBone> skeletonBones;          // the first one of a name counts, as long as it is there

  const BoneDict& skeletonBonesDict();
  bool valid() const { return !skeletonBones.empty(); }
  void AddBoneNode(const std::string& name, engine::Transform* boneTrans);
  // None when there is no such bone, or when it is gone.
  bool GetBoneNode(const std::string& name, engine::Ref<engine::Transform>& bone);
  // From below the object that is named like this one down to the bone; empty and false without the bone.
  bool GetBoneNodeTree(const std::string& name, std::vector<engine::Ref<engine::Transform>>& nodeTree);
  void Clean();

  void OnFieldsChanged() override { _skeletonBonesDict.reset(); }

 private:
  void Note(const std::string& name, const engine::Ref<engine::Transform>& bone);

  std::optional<BoneDict> _skeletonBonesDict;
};

}  // namespace animation_fx_sound
