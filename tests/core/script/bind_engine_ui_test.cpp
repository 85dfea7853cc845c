// A script builds a login screen, and a finger uses it.
#include "engine/ui/event_system.h"
#include "engine/input.h"
#include "engine/ui/input_field.h"
#include "support/scripted_game.h"

using namespace engine;

namespace {

struct LoginGame : ScriptedGame {
  void Tap(const char* name) {
    auto* rect = dynamic_cast<RectTransform*>(&player.Find(name)->GetTransform());
    const Vector3 middle = rect->TransformPoint({rect->LocalRect().x + rect->LocalRect().width / 2,
                                                 rect->LocalRect().y + rect->LocalRect().height / 2, 0});
    for (const TouchPhase phase : {TouchPhase::Began, TouchPhase::Ended}) {
      Part<Input>().touches = {{0, {middle.x, middle.y}, phase}};
      Frames(1);
    }
  }
};

TEST(ScriptUi, BuildsAScreenThatAFingerUses) {
  LoginGame game;
  game.Run(R"(
    local New, V2 = Engine.GameObject.New, Engine.Vector2.New
    New("events"):AddComponent("EventSystem")
    root = New("screen")
    root:AddComponent("Canvas")
    root:AddComponent("CanvasScaler")
    root:AddComponent("GraphicRaycaster")

    function place(name, parent, x, y, w, h)
      local object = New(name, parent.transform)
      local rect = object:AddComponent("RectTransform")
      rect.anchorMin, rect.anchorMax = V2(0.5, 1), V2(0.5, 1)
      rect.anchoredPosition, rect.sizeDelta = V2(x, y), V2(w, h)
      return object
    end
    function label(name, parent, text)
      local object = New(name, parent.transform)
      local label = object:AddComponent("Text")
      local rect = label.rectTransform
      rect.anchorMin, rect.anchorMax, rect.sizeDelta = V2(0, 0), V2(1, 1), V2(0, 0)
      label.text, label.fontSize, label.color = text, 40, Engine.Color.New(0, 0, 0, 1)
      label.alignment, label.raycastTarget = Engine.TextAnchor.MiddleCenter, false
      return label
    end

    local field = place("name", root, 0, -300, 600, 100)
    field:AddComponent("Image")
    user = field:AddComponent("InputField")
    user.textComponent = label("typed", field, "")
    user.onEndEdit:AddListener(function(text) log = (log or "") .. "name " .. text .. ", " end)

    local remember = place("remember", root, 0, -450, 100, 100)
    remember:AddComponent("Image")
    keep = remember:AddComponent("Toggle")
    keep.onValueChanged:AddListener(function(on) log = (log or "") .. "keep " .. tostring(on) .. ", " end)

    local enter = place("enter", root, 0, -600, 400, 100)
    enter:AddComponent("Image").color = Engine.Color.New(1, 0.8, 0, 1)
    button = enter:AddComponent("Button")
    caption = label("caption", enter, "Enter")
    button.onClick:AddListener(function() log = log .. "login"; caption.text = "..." end)
  )");
  game.Frames(1);
  game.Tap("name");
  auto& field = *game.player.Find("name")->GetComponent<InputField>();
  ASSERT_TRUE(field.IsFocused());
  field.Keyboard()->text = "Ann";
  game.Frames(1);
  game.Tap("remember");
  game.Tap("enter");
  EXPECT_EQ(game.Eval("log, caption.text, user.text"), "name Ann, keep false, login ... Ann");
  EXPECT_EQ(game.Eval("caption.rectTransform.rect.width, caption.preferredWidth > 10"), "400 true");

  // What a script holds on to outlives the screen, and does nothing then.
  game.Run("event = button.onClick; Engine.GameObject.Destroy(root)");
  game.Frames(1);
  EXPECT_EQ(game.Eval("pcall(function() event:AddListener(print); event:Invoke() end)"), "true");
  EXPECT_TRUE(game.console.Errors().empty());
}

}  // namespace
