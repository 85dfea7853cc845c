// Random fingers on a panel with a list, its cards, buttons and a board, of which parts leave at random moments: hidden,
// pooled, destroyed, switched off, also by those who are just being told of a finger. Then the panel rests, and is used
// once as players use it: that must be as on a fresh one, and whoever has heard of a begin has heard of one end.
#include <map>
#include <random>

#include "engine/scene/game_object.h"
#include "engine/ui/layout.h"
#include "engine/ui/scroll_rect.h"
#include "engine/ui/slider.h"
#include "minigames/drawing/drawing_controller.h"
#include "resources/object_pool.h"
#include "support/screen_game.h"
#include "ui/control/pointer_bridges.h"

using namespace engine;

namespace {

class Panel {
 public:
  explicit Panel(ScreenGame& game) : _game(game) {
    for (const float y : {10, 60}) {
      auto& button = game.Add<Button>("button", {160, y, 80, 40}, &_panel);
      button.onClick.Add([this] { Note("click"); });
      _parts.push_back(&button);
    }
    _slider->handleRect = game.Add<UiImage>("handle", {0, 0, 10, 20}, _slider.Get()).GetRect();
    _rows->childForceExpandHeight = false;
    _rows->Owner().AddComponent<ContentSizeFitter>().verticalFit = FitMode::PreferredSize;
    _rows->GetRect()->SetPivot({0, 1});
    _list->content = _rows->GetRect();
    _parts.insert(_parts.end(), {_list, _slider});
    for (int i = 0; i < Cards; ++i) AddCard();

    auto& display = game.Add<RawImage>("board", {250, 0, 150, 300}, &_panel);
    display.texture = minigames::ScreenDrawLine::CreateRT(15, 30);
    _board = &display.Owner().AddComponent<minigames::DrawingController>([&](auto& board) {
      board.drawLine = &display.Owner().AddComponent<minigames::ScreenDrawLine>();
      board.rtDisplayRect = display.GetRect();
      board.allowManualDrawing = true;
    });
    auto& other = GameObject::Create("viewer", &_panel.GetTransform());
    _viewer = &other.AddComponent<minigames::DrawingController>(
        [&](auto& board) { board.drawLine = &other.AddComponent<minigames::ScreenDrawLine>(); });
    _board->OnSyncCommandReady.Add([this](const auto& bytes) { _viewer->ReceiveSyncCommand(lua::ByteView(bytes->bytes)); });
    game.Frames(2);
  }
  ~Panel() {
    GameObject::DestroyNow(&_panel.Owner());
    _game.Frames(1);
  }

  void Play(uint32_t seed) {
    _random.seed(seed);
    for (int step = 5 + Any(15); step > 0; --step) {
      if (Any(3) > 0) Touch(Any(3));
      else if (Any(2)) _next = Any(1000);  // whoever hears of something next does that
      else Do(Any(1000));
      constexpr float Times[] = {1.0f / 300, 1.0f / 60, 1.0f / 60, 1.0f / 3};
      if (Any(3)) _game.Frames(1 + Any(2), Times[Any(4)]);
    }
  }

  // What players see and hear of a tap, a drag, a scroll and a stroke.
  std::string UseOnce() {
    Rest();
    for (const Vector2 place : {Vector2{200, 30}, {75, 280}}) _game.Tap(place);
    _game.Drag({75, 60}, {75, 160});
    _game.Drag({165, 130}, {200, 130});
    _game.Drag({260, 30}, {390, 200});
    _game.RunFor(0.5);
    for (const auto& part : _parts) Note(std::to_string(part->Owner().GetComponent<Graphic>()->tint.r));
    Note("list " + std::to_string(_list->content->AnchoredPosition().y));
    Note("slider " + std::to_string(_slider->Value()));
    Note("strokes " + std::to_string(_board->GetStrokeCount() - _strokes) + " of " + std::to_string(_board->drawLine->LineCount() - _lines));
    if (_board->GetStrokeCount() != _viewer->GetStrokeCount()) Note("others see another board");
    for (const auto& [who, count] : _open)
      if (count) Note(who + " has no end");
    return _heard + _faults;
  }

 private:
  static constexpr int Cards = 8;

  int Any(int count) { return int(_random() % uint32_t(count)); }
  void Note(const std::string& what) { _heard += what + "\n"; }

  void AddCard() {
    auto& card = _game.Add<UiImage>("card", {0, 0, 150, 60}, _rows.Get()).Owner();
    auto& bridge = *ui::UGUIPointerUpDownHandler::Get(&card);
    bridge.checkScrolRect();
    bridge.CanScrollRectDrag = true;
    const auto begin = [this](const char* what) { return [=, this](GameObject* go, PointerEventData* finger) { Hear(what, *go, *finger, 1); }; };
    const auto end = [this](const char* what) { return [=, this](GameObject* go, PointerEventData* finger) { Hear(what, *go, *finger, -1); }; };
    bridge.onPointerEnter = begin("enter");
    bridge.onPointerExit = end("enter");
    bridge.onPointerDown = begin("press");
    bridge.onPointerUp = end("press");
    bridge.onBeginDrag = begin("drag");
    bridge.onEndDrag = end("drag");
  }
  void Hear(const char* what, GameObject& who, const PointerEventData& finger, int change) {
    int& open = _open[what + (" " + std::to_string(who.InstanceId())) + " " + std::to_string(finger.pointerId)];
    open += change;
    Note(std::string(what) + (change > 0 ? "+" : "-") + std::to_string(who.GetTransform().SiblingIndex()));
    if (open < 0 || open > 1) _faults += std::string("one ") + what + " too many\n";
    if (_next) Do(*std::exchange(_next, std::nullopt));
  }

  void Touch(int id) {
    auto& touches = Part<Input>().touches;
    const Vector2 place{float(Any(400)), float(Any(300))};
    const auto there = std::ranges::find(touches, id, &engine::Touch::fingerId);
    if (there == touches.end()) return touches.push_back({id, place, TouchPhase::Began});
    if (there->phase == TouchPhase::Began || there->phase >= TouchPhase::Ended) return;  // not yet seen
    constexpr TouchPhase Phases[] = {TouchPhase::Moved, TouchPhase::Moved, TouchPhase::Ended, TouchPhase::Cancelled};
    *there = {id, place, Phases[Any(4)]};
  }

  void Do(int what) {
    const Transform& rows = _rows->GetTransform();
    GameObject* const card = rows.ChildCount() ? &rows.GetChild(what / 10 % rows.ChildCount())->Owner() : nullptr;
    Component& part = *_parts[size_t(what / 10) % _parts.size()];
    const auto pool = resources::ObjectPoolManager::GetInstance().GetPool("card", false);
    switch (what % 10) {
      case 0: return part.SetEnabled(!part.Enabled());
      case 1: return part.Owner().SetActive(!part.Owner().ActiveSelf());
      case 2: return _panel.Owner().SetActive(!_panel.Owner().ActiveSelf());
      case 3: return _board->Owner().SetActive(!_board->Owner().ActiveSelf());
      default: break;
    }
    if (!card) return;
    auto* const bridge = card->GetComponent<ui::UGUIPointerUpDownHandler>();
    switch (what % 10) {
      case 4: return card->SetActive(!card->ActiveSelf());
      case 5: return bridge->SetEnabled(!bridge->Enabled());
      case 6:
        GameObject::Destroy(card);
        return AddCard();
      case 7:
        pool->PushGameObject(card, "card");
        if (GameObject* const again = pool->PopGameObject()) again->GetTransform().SetParent(&_rows->GetTransform(), false);
        return;
      default: return card->GetTransform().SetSiblingIndex(0);
    }
  }

  void Rest() {
    _next.reset();
    for (engine::Touch& touch : Part<Input>().touches) touch.phase = TouchPhase::Ended;
    _game.Frames(2);
    _panel.Owner().SetActive(true);
    _board->Owner().SetActive(true);
    for (const auto& part : _parts) {
      part->Owner().SetActive(true);
      part->SetEnabled(true);
    }
    const Transform& rows = _rows->GetTransform();
    for (int i = 0; i < rows.ChildCount(); ++i) {
      rows.GetChild(i)->Owner().SetActive(true);
      rows.GetChild(i)->Owner().GetComponent<ui::UGUIPointerUpDownHandler>()->SetEnabled(true);
    }
    _game.Frames(2);
    _list->SetNormalizedPosition({0, 1});
    _slider->SetValue(0);
    _game.RunFor(1);
    _heard.clear();
    _strokes = _board->GetStrokeCount();
    _lines = _board->drawLine->LineCount();
  }

  ScreenGame& _game;
  RectTransform& _panel = _game.Add<RectTransform>("panel", {0, 0, 400, 300});
  Ref<ScrollRect> _list = &_game.Add<ScrollRect>("list", {0, 0, 150, 300}, &_panel);
  Ref<VerticalLayoutGroup> _rows = &_game.Add<VerticalLayoutGroup>("rows", {0, 0, 150, 300}, _list.Get());
  Ref<Slider> _slider = &_game.Add<Slider>("slider", {160, 120, 80, 20}, &_panel);
  Ref<minigames::DrawingController> _board, _viewer;
  std::vector<Ref<Component>> _parts;

  std::mt19937 _random;
  std::optional<int> _next;
  std::map<std::string, int> _open;
  std::string _heard, _faults;
  int _strokes = 0;
  size_t _lines = 0;
};

TEST(Fingers, LeaveAPanelAsFreshAsTheyFoundIt) {
  ScreenGame game;
  const std::string fresh = Panel(game).UseOnce();
  for (uint32_t seed = 1; seed <= 30; ++seed) {
    Panel panel(game);
    panel.Play(seed);
    EXPECT_EQ(panel.UseOnce(), fresh) << seed;
  }
}

}  // namespace
