#include "animation_fx_sound/bones/custom_avatar.h"

#include "animation_fx_sound/bindings.h"
#include "core/script/bindings.h"
#include "engine/scene/game_object.h"
#include "support/scripted_game.h"

using namespace engine;
using namespace animation_fx_sound;

namespace {

void BindAll(lua::Registry& registry) {
  core::BindCore(registry);
  BindAnimationFxSound(registry);
}

// A skeleton with the bones hip and hand, and a coat with its own hip, belt and hand.
struct Avatar : testing::Test {
  Avatar() {
    skeleton.AddBoneNode("hip", &hip);
    skeleton.AddBoneNode("hand", &hand);
    for (const char* name : {"hip", "belt", "hand"}) own.emplace_back(&Child(name, coat));
    skin.bones = own;
    skin.rootBone = own[0];
  }
  static Transform& Child(const char* name, Transform& parent) {
    return GameObject::Create(name, &parent).GetTransform();
  }

  ScriptedGame game{&BindAll};
  Transform &avatar = GameObject::Create("avatar").GetTransform(), &body = Child("body", avatar),
            &hip = Child("hip", body), &hand = Child("hand", hip), &coat = Child("coat", avatar);
  MainSkeleton& skeleton = body.Owner().AddComponent<MainSkeleton>();
  SkinnedMeshRenderer& skin = coat.Owner().AddComponent<SkinnedMeshRenderer>();
  SMRBindBone& binder = coat.Owner().AddComponent<SMRBindBone>();
  std::vector<Ref<Transform>> own;
};

TEST_F(Avatar, PartsTakeTheBonesOfTheSameNames) {
  coat.SetParent(nullptr);
  binder.Bind(&skeleton);
  EXPECT_EQ(skin.bones, own) << "stands alone";
  coat.SetParent(&avatar);
  binder.Bind(&skeleton);
  EXPECT_EQ(skin.bones, (std::vector<Ref<Transform>>{&hip, own[1], &hand}));
  EXPECT_EQ(skin.rootBone, &hip);
  EXPECT_TRUE(game.console.Errors().empty());
  skin.rootBone = nullptr;
  skin.bones = own;
  binder.Bind(&skeleton);
  EXPECT_EQ(game.console.Errors(), std::vector<std::string>{"动画没有主骨骼：coat"});
  EXPECT_EQ(skin.bones[0], &hip);
}

TEST_F(Avatar, StartsWithAllPartsTiedAndOneTriggerSetOff) {
  auto& hat = Child("hat", avatar).Owner().AddComponent<Animator>();
  hat.states = {{"idle"}, {.name = "wave", .trigger = "wave"}};
  avatar.Owner().AddComponent<AniAllPlay>().curAni = "wave";
  game.Frames(1);
  EXPECT_EQ(skin.bones[0], &hip);
  EXPECT_EQ(hat.StateHash(), Animator::HashOf("wave"));
  GameObject::DestroyNow(&skeleton);
  avatar.Owner().GetComponent<AniAllPlay>()->Init();
  EXPECT_TRUE(game.console.Has("动画没有主骨骼:avatar"));
}

TEST_F(Avatar, TheSkeletonKnowsItsBonesByName) {
  std::vector<Ref<Transform>> way;
  EXPECT_TRUE(skeleton.GetBoneNodeTree("hand", way));
  EXPECT_EQ(way, (std::vector<Ref<Transform>>{&hip, &hand}));
  EXPECT_FALSE(skeleton.GetBoneNodeTree("belt", way));
  GameObject::DestroyNow(&hand.Owner());
  Ref<Transform> bone;
  EXPECT_FALSE(skeleton.GetBoneNode("hand", bone));
  skeleton.Clean();
  EXPECT_FALSE(skeleton.valid() || skeleton.GetBoneNode("hip", bone));
}

TEST_F(Avatar, ScriptsTieAndWalk) {
  lua::Table globals = ScriptedGame::Scripts().DoString<lua::Table>("it = {} return it");
  globals.Set("avatar", &avatar);
  globals.Set("skin", &skin);
  globals.Set("skeleton", &skeleton);
  game.Run(R"(
    local Avatar = Plugins.Extend.CustomAvatar.CustomAvatarUtility
    bones = Avatar.CreateBoneDict({'hip', 'belt', 'hand'}, {it.skeleton.skeletonBones[1].boneTransform, it.avatar})
    Avatar.TransferSkinnedBone(it.avatar, it.skin, bones)
    names = ''
    Avatar.DFSGetChildren(it.avatar, function(node) names = names .. node.name .. ' ' return node.name == 'body' end)
  )");
  EXPECT_EQ(skin.bones, (std::vector<Ref<Transform>>{&hip, &avatar, own[2]}));
  EXPECT_EQ(game.Eval("names"), "avatar body coat hip belt hand ");
  EXPECT_EQ(game.Eval("select(2, it.skeleton:GetBoneNode('hip')).name, it.skeleton.valid"), "hip true");
  game.Run("it.skeleton.skeletonBones = {{name = 'tail', boneTransform = it.avatar}}");
  EXPECT_EQ(game.Eval("(it.skeleton:GetBoneNode('hip')), (it.skeleton:GetBoneNode('tail'))"), "false true");
}

}  // namespace
