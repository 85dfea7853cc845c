// Every control as a finger meets it.
#include "engine/ui/input_field.h"
#include "engine/ui/scroll_rect.h"
#include "engine/ui/slider.h"
#include "engine/ui/toggle.h"
#include "support/screen_game.h"

using namespace engine;

namespace {

TEST(Button, IsPressedOnlyWhenItMayBe) {
  ScreenGame game;
  auto& panel = game.Add<CanvasGroup>("panel", {0, 0, 400, 300});
  auto& button = game.Add<Button>("button", {0, 0, 100, 100}, &panel);
  int clicks = 0;
  button.onClick.Add([] { throw std::runtime_error("first"); });
  button.onClick.Add([&] { ++clicks; });
  game.Tap({50, 50});
  EXPECT_EQ(clicks, 1);
  EXPECT_TRUE(game.console.Has("first"));
  panel.interactable = false;
  game.Tap({50, 50});
  panel.interactable = true;
  button.SetInteractable(false);
  game.Tap({50, 50});
  EXPECT_EQ(clicks, 1);
}

TEST(Button, ShowsThePressInItsColour) {
  ScreenGame game;
  auto& button = game.Add<Button>("button", {0, 0, 100, 100});
  const Graphic& picture = *button.Owner().GetComponent<Graphic>();
  game.Press({50, 50});
  game.RunFor(0.2);
  EXPECT_EQ(picture.tint, button.colors.pressedColor);
  game.Release({50, 50});
  game.RunFor(0.2);
  EXPECT_EQ(picture.tint, button.colors.selectedColor);
  game.Tap({300, 200});
  game.RunFor(0.2);
  EXPECT_EQ(picture.tint, button.colors.normalColor);
  button.SetInteractable(false);
  game.RunFor(0.2);
  EXPECT_EQ(picture.tint, button.colors.disabledColor);
}

TEST(Toggle, SharesAGroupInWhichOneStaysOn) {
  ScreenGame game;
  auto& group = game.Add<ToggleGroup>("group", {0, 0, 400, 300});
  std::string told;
  std::vector<Toggle*> toggles;
  for (int i = 0; i < 3; ++i) {
    auto& toggle = game.Add<Toggle>(std::string(1, char('a' + i)).c_str(), {float(i) * 100, 0, 100, 100}, &group);
    toggle.SetGroup(&group);
    toggle.onValueChanged.Add([&told, &toggle](bool on) { told += toggle.Name() + (on ? "+" : "-"); });
    toggles.push_back(&toggle);
  }
  EXPECT_EQ(group.ActiveToggle(), toggles[0]);
  game.Tap({150, 50});
  game.Tap({150, 50});
  EXPECT_EQ(told, "a-b+");
  group.allowSwitchOff = true;
  game.Tap({150, 50});
  EXPECT_EQ(told, "a-b+b-");
  EXPECT_FALSE(group.AnyTogglesOn());
}

TEST(Slider, FollowsTheFinger) {
  ScreenGame game;
  auto& slider = game.Add<Slider>("slider", {100, 100, 200, 20});
  auto& handle = game.Add<UiImage>("handle", {0, 0, 20, 20}, &slider);
  handle.GetRect()->SetPivot({0.5f, 0.5f});
  slider.handleRect = handle.GetRect();
  slider.SetMaxValue(10);
  std::vector<float> values;
  slider.onValueChanged.Add([&](float value) { values.push_back(value); });
  game.Tap({150, 110});
  EXPECT_FLOAT_EQ(slider.Value(), 2.5f);
  EXPECT_FLOAT_EQ(handle.GetRect()->AnchorMin().x, 0.25f);
  slider.SetWholeNumbers(true);
  game.Drag({200, 110}, {900, 110});
  EXPECT_EQ(values, (std::vector<float>{2.5f, 2, 5, 10}));
  slider.SetDirection(SliderDirection::RightToLeft);
  game.Tap({280, 110});
  EXPECT_EQ(slider.Value(), 1);
  slider.SetValue(NAN);
  EXPECT_EQ(slider.Value(), 1);
}

TEST(ScrollRect, MovesItsContentAsFarAsItsEdges) {
  ScreenGame game;
  auto& view = game.Add<ScrollRect>("view", {0, 0, 100, 100});
  auto& content = game.Add<RectTransform>("content", {0, -400, 100, 500}, &view);
  view.content = &content;
  game.Frames(1);
  EXPECT_EQ(view.NormalizedPosition(), (Vector2{0, 1}));
  game.Drag({50, 20}, {80, 70});
  EXPECT_EQ(content.Position().y, -375) << "from where it began to drag";
  EXPECT_EQ(content.Position().x, 0) << "as wide as the window";
  game.Drag({50, 20}, {50, 900});
  EXPECT_EQ(content.Position().y, 0);
  EXPECT_EQ(view.NormalizedPosition(), (Vector2{0, 0}));
  view.SetNormalizedPosition({0, 0.5f});
  EXPECT_EQ(content.Position().y, -200);
  content.SetSizeDelta({100, 50});
  game.Frames(1);
  EXPECT_EQ(content.Position().y, 50) << "what fits stands at the top";
}

TEST(InputField, TakesWhatIsTypedOnTheKeyboard) {
  ScreenGame game;
  auto& field = game.Add<InputField>("field", {0, 0, 100, 100});
  auto& text = game.Add<Text>("text", {0, 0, 100, 100}, &field);
  auto& hint = game.Add<Text>("hint", {0, 0, 100, 100}, &field);
  field.textComponent = &text;
  field.placeholder = &hint;
  field.characterLimit = 4;
  field.inputType = InputType::Password;
  std::string told;
  field.onValueChanged.Add([&](const std::string& value) { told += value + " "; });
  field.onEndEdit.Add([&](const std::string& value) { told += "end " + value; });
  EXPECT_FALSE(field.Keyboard());
  game.Tap({50, 50});
  ASSERT_TRUE(field.IsFocused());
  field.Keyboard()->text = "\xE4\xBD\xA0" "bcdef\n";
  game.Frames(1);
  EXPECT_EQ(text.GetText(), "****");
  EXPECT_FALSE(hint.Enabled());
  field.Keyboard()->status = KeyboardStatus::Done;
  game.Frames(1);
  EXPECT_EQ(told, "\xE4\xBD\xA0" "bcd end \xE4\xBD\xA0" "bcd");
  EXPECT_FALSE(field.IsFocused());

  game.Tap({50, 50});
  field.Keyboard()->text = "x";
  game.Frames(1);
  field.Keyboard()->status = KeyboardStatus::Canceled;
  game.Frames(1);
  EXPECT_EQ(field.GetText(), "\xE4\xBD\xA0" "bcd");
  game.Tap({50, 50});
  game.Tap({300, 200});
  EXPECT_EQ(field.Keyboard()->status, KeyboardStatus::LostFocus);
}

}  // namespace
