// What scripts begin on an object is over when it goes into a pool: whoever gets it next has begun nothing.
#include "resources/object_pool.h"
#include "ui/motion/fly_tweens.h"
#include "ui/motion/movers.h"
#include "ui/motion/ui_animation_helper.h"
#include "ui/motion/uimg_config_translate.h"
#include "ui/motion/uimg_players.h"
#include "ui/toolbox/toolbox_game.h"

using namespace engine;
using namespace ui;

namespace {

// Each takes the coin to the right, for a second or for ever.
const std::pair<const char*, void (*)(GameObject& coin, const Callback<void()>& tell)> beginnings[] = {
    {"a clip", [](GameObject& coin, const auto&) { coin.GetComponent<Animation>()->Play(); }},
    {"a driven clip",
     [](GameObject& coin, const auto& tell) {
       auto& clip = coin.AddComponent<UIMGPlayAnimation>();
       clip.AddFinishCallback(tell);
       clip.Play();
     }},
    {"a driven loop",
     [](GameObject& coin, const auto&) {
       auto& clip = coin.AddComponent<UIMGPlayAnimation>();
       clip.isloop = true;
       clip.Play();
     }},
    {"a list of actions",
     [](GameObject& coin, const auto& tell) {
       auto& helper = coin.AddComponent<UIAnimationHelper>();
       helper.playable_list = {{"move", 1, {{.bind_obj = &coin, .last_time = 1, .f_arg4 = 100}}}};
       helper.StartPlay1(tell);
     }},
    {"steps",
     [](GameObject& coin, const auto&) {
       auto& step = Assets::Create<UIMGConfigTranslate>("step");
       step.datas = {{.active = true, .tweenType = TweenType::Pos, .endValue = {100, 0, 0}}};
       coin.AddComponent<UIMGConfigContent>([&](UIMGConfigContent& content) {
         content.m_configs = {&step};
         content.targetTranList = {{0, {{"coin", &coin.GetTransform()}}}};
       }).Play();
     }},
    {"a chase",
     [](GameObject& coin, const auto& tell) {
       coin.AddComponent<ChasePosition>().Play({100, 0, 0}, 100, tell, tell);
     }},
    {"a fall",
     [](GameObject& coin, const auto& tell) { coin.AddComponent<DropPosition>().Play(-9, 100, -9, 0, 0, tell); }},
    {"a flight", [](GameObject& coin, const auto&) { coin.AddComponent<FlyTweenPosition>().Play(-1); }},
};

TEST(PooledMotion, IsOver) {
  for (const auto& [name, begin] : beginnings) {
    SCOPED_TRACE(name);
    ToolboxGame game;
    GameObject& panel = GameObject::Create("panel");
    GameObject& coin = GameObject::Create("coin", &panel.GetTransform());
    auto& clip = Assets::Create<AnimationClip>("move");
    clip.curves = {{"", "", "position.x", AnimationCurve::Linear(0, 0, 1, 100)}};
    coin.AddComponent<Animation>([&](Animation& animation) {
      animation.clip = &clip;
      animation.playAutomatically = false;
    });
    int told = 0;
    begin(coin, [&] { ++told; });
    game.Frames(5, 0.1f);
    EXPECT_GT(coin.GetTransform().localPosition.x, 1);

    const auto pool = resources::ObjectPoolManager::GetInstance().GetPool("panel", false);
    ASSERT_TRUE(pool->PushGameObject(&panel, "panel"));
    game.Frames(2, 0.1f);
    ASSERT_EQ(pool->PopGameObject(), &panel);
    coin.GetTransform().localPosition = {7, 0, 0};
    game.Frames(20, 0.1f);
    EXPECT_EQ(coin.GetTransform().localPosition, (Vector3{7, 0, 0}));
    EXPECT_EQ(told, 0);
  }
}

}  // namespace
