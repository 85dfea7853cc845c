// The immediate-mode interface that developer overlays draw with, anew in each frame, from callbacks of
// `Player::rendering`. Nothing is painted: the controls of the last frame can be read, and pressed for the next one.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/math.h"

namespace engine {

enum class TextAnchor { UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight, LowerLeft, LowerCenter, LowerRight };

struct GuiStyle {
  Color textColor{1, 1, 1, 1};
  int fontSize = 0;
  TextAnchor alignment = TextAnchor::UpperLeft;
};

class Gui {
 public:
  enum class Kind { Label, Button, Toggle, TextField, TextArea, ScrollView };
  struct Control {
    Kind kind;
    Rect area;
    std::string text;
    GuiStyle style;
    bool isOn = false;  // toggles
    Rect content;       // scroll views
  };

  const GuiStyle box{.alignment = TextAnchor::UpperCenter}, label{};

  void Label(Rect area, std::string text, const GuiStyle& style) { Add({Kind::Label, area, std::move(text), style}); }
  bool Button(Rect area, std::string text, const GuiStyle& style) {
    const bool pressed = _input.erase(text) > 0;
    Add({Kind::Button, area, std::move(text), style});
    return pressed;
  }
  // The new state.
  bool Toggle(Rect area, bool isOn, std::string text, const GuiStyle& style) {
    if (_input.erase(text) > 0) isOn = !isOn;
    Add({Kind::Toggle, area, std::move(text), style, isOn});
    return isOn;
  }
  // The text as the user has left it.
  std::string TextField(Rect area, std::string text, const GuiStyle& style) { return Edit(Kind::TextField, area, std::move(text), style); }
  std::string TextArea(Rect area, std::string text, const GuiStyle& style) { return Edit(Kind::TextArea, area, std::move(text), style); }
  // The scroll position as the user has left it. What follows, until the end, lies inside.
  Vector2 BeginScrollView(Rect area, Vector2 position, Rect content) {
    Add({Kind::ScrollView, area, {}, {}, false, content});
    return position;
  }
  void EndScrollView() {}

  // Of the last frame that drew, in order.
  const std::vector<Control>& Controls() const { return _controls; }
  const Control* Find(std::string_view text) const {
    for (const Control& control : _controls)
      if (control.text == text) return &control;
    return nullptr;
  }

  // The user's doing, taken up by the next button, toggle or field that shows the text.
  void Press(std::string text) { _input[std::move(text)]; }
  void Type(std::string over, std::string text) { _input[std::move(over)] = std::move(text); }

  // Player only.
  void BeginFrame() { _controls.clear(); }

 private:
  void Add(Control control) { _controls.push_back(std::move(control)); }
  std::string Edit(Kind kind, Rect area, std::string text, const GuiStyle& style) {
    if (auto typed = _input.extract(text)) text = std::move(typed.mapped());
    Add({kind, area, text, style});
    return text;
  }

  std::vector<Control> _controls;
  std::map<std::string, std::string> _input;  // by the text of the control
};

}  // namespace engine
