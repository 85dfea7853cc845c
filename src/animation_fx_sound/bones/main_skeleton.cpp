#include "animation_fx_sound/bones/main_skeleton.h"

#include <algorithm>

namespace animation_fx_sound {

using engine::Ref;
using engine::Transform;

const BoneDict& MainSkeleton::skeletonBonesDict() {
  if (!_skeletonBonesDict) {
    _skeletonBonesDict.emplace();
    for (const auto& [name, bone] : skeletonBones) Note(name, bone);
  }
  return *_skeletonBonesDict;
}

void MainSkeleton::AddBoneNode(const std::string& name, Transform* boneTrans) {
  skeletonBones.push_back({name, boneTrans});
  if (_skeletonBonesDict) Note(name, boneTrans);
}

void MainSkeleton::Note(const std::string& name, const Ref<Transform>& bone) {
  Ref<Transform>& known = (*_skeletonBonesDict)[name];
  if (!known) known = bone;
}

bool MainSkeleton::GetBoneNode(const std::string& name, Ref<Transform>& bone) {
  const BoneDict& bones = skeletonBonesDict();
  const auto found = bones.find(name);
  bone = found == bones.end() ? nullptr : found->second;
  return bool(bone);
}

bool MainSkeleton::GetBoneNodeTree(const std::string& name, std::vector<Ref<Transform>>& nodeTree) {
  nodeTree.clear();
  Ref<Transform> bone;
  if (!GetBoneNode(name, bone)) return false;
  for (Transform* at = bone.Get(); at && at->Name() != Name(); at = at->Parent()) nodeTree.emplace_back(at);
  std::ranges::reverse(nodeTree);
  return true;
}

void MainSkeleton::Clean() {
  skeletonBones.clear();
  _skeletonBonesDict.reset();
}

}  // namespace animation_fx_sound
