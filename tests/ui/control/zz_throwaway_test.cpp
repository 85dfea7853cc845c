#include "engine/animation/clip.h"
#include "engine/animation/animator.h"
#include "engine/animation/timeline_director.h"
#include "engine/content/prefab_text.h"
#include "engine/scene/held.h"
#include "engine/graphics/renderer.h"
#include "engine/graphics/texture.h"
#include "engine/ui/canvas.h"
#include "engine/ui/raw_image.h"
#include "resources/object_pool.h"
#include "resources/pictures/dynamic_atlas.h"
#include "resources/pictures/raw_image_setter.h"
#include "support/screen_game.h"
#include "ui/control/ui_effect_button.h"
#include "ui/motion/sprite_state_switcher.h"
#include "ui/motion/movers.h"

using namespace engine;
using namespace ui;
using resources::ObjectPoolManager;

namespace {
struct ZZ : testing::Test {
  ScreenGame game;
  PrefabText text{"show", R"({"timeline": {"tracks": [
        {"name": "hero", "type": "Animation", "clips": [{"start": 0, "animation": "walk"}]},
        {"name": "lamp", "type": "Activation", "clips": [{"start": 1, "duration": 0.25}]},
        {"name": "part", "type": "Activation", "component": "SpriteRenderer", "clips": [{"start": 1, "duration": 0.25}]}]}})",
             false};
  AnimationClip& walk = Assets::Create<AnimationClip>("walk");
  std::shared_ptr<resources::ObjectPool> pool;
  ZZ() {
    Assets::Create<Shader>(resources::DynamicAtlas::FillShaderName, std::vector<std::string>{"copy", "fill"});
    walk.curves = {{"", "", "position.x", AnimationCurve::Linear(0, 3, 2, 4)}};
    text.Link([&](std::string_view, RefCodec::Fits) { return &walk; });
    pool = ObjectPoolManager::GetInstance().GetPool("x", false);
  }
  Timeline& timeline() { return dynamic_cast<Timeline&>(*text.asset); }
};
}

TEST_F(ZZ, ShowPooledWithItsPartsInTheMiddle) {
  auto& stage = GameObject::Create("stage");
  auto& hero = GameObject::Create("hero", &stage.GetTransform());
  auto& lamp = GameObject::Create("lamp", &stage.GetTransform());
  auto& part = GameObject::Create("part", &stage.GetTransform()).AddComponent<SpriteRenderer>();
  auto& director = stage.AddComponent<TimelineDirector>();
  director.playOnAwake = false;
  director.timeline = &timeline();
  director.Bind("hero", &hero); director.Bind("lamp", &lamp); director.Bind("part", &part.Owner());
  director.Play();
  game.Frames(5);
  EXPECT_FALSE(lamp.ActiveSelf());
  EXPECT_FALSE(part.Enabled());
  auto& copy = GameObject::Instantiate(stage);
  EXPECT_TRUE(copy.GetTransform().GetChild(2)->Owner().GetComponent<SpriteRenderer>()->Enabled());
  EXPECT_TRUE(copy.GetTransform().GetChild(1)->Owner().ActiveSelf());
  pool->PushGameObject(&stage, "x");
  pool->PopGameObject();
  game.Frames(2);
  EXPECT_TRUE(part.Enabled()) << "component";
  EXPECT_TRUE(lamp.ActiveSelf()) << "object (no prefab here)";
  EXPECT_EQ(hero.GetTransform().localPosition.x, 0);
}

TEST_F(ZZ, HeroPooledWhileTheShowIsHidden) {
  auto& stage = GameObject::Create("stage");
  auto& hero = GameObject::Create("hero");
  auto& director = stage.AddComponent<TimelineDirector>();
  director.playOnAwake = true;
  director.timeline = &timeline();
  director.Bind("hero", &hero);
  director.Play();
  game.Frames(5);
  stage.SetActive(false);
  pool->PushGameObject(&hero, "x");
  pool->PopGameObject();
  game.Frames(2);
  hero.GetTransform().localPosition = {7, 0, 0};
  stage.SetActive(true);
  game.Frames(5);
  EXPECT_EQ(hero.GetTransform().localPosition.x, 7);
}

TEST_F(ZZ, SwitcherAndPulse) {
  // A switcher in the middle, whose picture is pooled, copied, destroyed; the switcher lives elsewhere.
  for (int way = 0; way < 5; ++way) {
    auto& thing = GameObject::Create("thing").AddComponent<SpriteRenderer>();
    auto& other = GameObject::Create("other").AddComponent<SpriteRenderer>();
    thing.color = {1, 0.5f, 0.25f, 0.8f};
    auto& switcher = GameObject::Create("switch").AddComponent<SpriteStateSwitcher>();
    switcher.targetRenderer = &thing;
    for (int i = 0; i < 3; ++i) switcher.sprites.emplace_back(&Assets::Create<Sprite>("s" + std::to_string(i)));
    switcher.enableSmoothTransition = true;
    switcher.transitionType = TransitionType::Combination;
    game.Frames(1);
    switcher.SetSpriteByIndex(1, true);
    game.Frames(6);
    EXPECT_NE(thing.GetTransform().localScale.x, 1);
    Ref<SpriteRenderer> seen = &thing;
    if (way == 0) { pool->PushGameObject(&thing.Owner(), "x"); pool->PopGameObject(); }
    if (way == 1) { seen = GameObject::Instantiate(thing.Owner()).GetComponent<SpriteRenderer>(); }
    if (way == 2) switcher.targetRenderer = &other;
    if (way == 3) { GameObject::Destroy(&switcher); }
    if (way == 4) { GameObject::Destroy(&switcher.Owner()); }
    game.Frames(way == 0 ? 1 : 0);
    if (way == 0 || way == 1) EXPECT_EQ(seen->GetTransform().localScale.x, 1) << way;
    game.RunFor(2);
    EXPECT_EQ(seen->GetTransform().localScale.x, 1) << way;
    EXPECT_EQ(seen->color, (Color{1, 0.5f, 0.25f, 0.8f})) << way;
  }
}

TEST_F(ZZ, AtlasFaces) {
  for (int way = 0; way < 6; ++way) {
    auto& setter = GameObject::Create("setter").AddComponent<resources::RawImageSetter>();
    auto& row = game.Add<RawImage>("row", {0, 0, 50, 50});
    Texture& face = Assets::Create<Texture>("face", Image(16, 16, Color32{200, 0, 0}));
    Texture& face2 = Assets::Create<Texture>("face2", Image(16, 16, Color32{200, 0, 0}));
    face.readable = face2.readable = true;
    row.texture = &face;
    row.SetUvRect({0, 0, 0.5f, 1});
    EXPECT_TRUE(setter.AddSprite(&row, 0, 0, nullptr));
    game.Frames(2);
    EXPECT_NE(row.texture.Get(), &face);
    Ref<RawImage> seen = &row;
    if (way == 0) seen = GameObject::Instantiate(row.Owner(), &game.canvas->GetTransform()).GetComponent<RawImage>();
    if (way == 1) GameObject::Destroy(&setter);
    if (way == 2) setter.Owner().SetActive(false), GameObject::Destroy(&setter.Owner());
    if (way == 3) { pool->PushGameObject(&row.Owner(), "x"); pool->PopGameObject(); }
    if (way == 4) setter.AddSprite(&row, 0, 0, &face2), setter.RemoveSprite(&row);
    if (way == 5) { auto& again = GameObject::Create("setter").AddComponent<resources::RawImageSetter>(); again.AddSprite(&row, 0, 0, &face); GameObject::Destroy(&setter); game.Frames(2); GameObject::Destroy(&again);}
    game.Frames(3);
    std::printf("%d: %s %f %f %f %f\n", way, seen->texture ? seen->texture->Name().c_str() : "none", seen->UvRect().x, seen->UvRect().y, seen->UvRect().width, seen->UvRect().height);
  }
}
