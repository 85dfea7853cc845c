// A switch with a mark that shows its state, and the group in which only one switch is on.
#pragma once

#include "engine/ui/selectable.h"

namespace engine {

class Toggle;

class ToggleGroup : public UiComponent {
 public:
  static void Fields(auto& f) { List<&ToggleGroup::allowSwitchOff>(f); }

  bool allowSwitchOff = false;  // else one always stays on

  bool AnyTogglesOn() const { return ActiveToggle(); }
  // The one that is on, if any is seen.
  Toggle* ActiveToggle() const { return ActiveToggle(nullptr); }
  void SetAllTogglesOff();

  void OnFrame() override { Fill(); }

 private:
  friend class Toggle;
  Toggle* ActiveToggle(const Toggle* besides) const;
  // When the one that was on has gone, the first that is seen takes its place, unless a script has chosen.
  void Fill();
  std::vector<Ref<Toggle>> _toggles;  // hidden ones, too: they may be chosen
  bool _isVacant = false;
};

class Toggle : public Selectable, public PointerClickHandler {
 public:
  static void Fields(auto& f) {
    Selectable::Fields(f);
    List<&Toggle::_isOn, &Toggle::graphic, &Toggle::_group>(f);
  }

  Ref<Graphic> graphic;  // seen while it is on
  CallbackList<void(bool)> onValueChanged;

  bool IsOn() const { return _isOn; }
  void SetIsOn(bool isOn, bool tell = true);
  ToggleGroup* Group() const { return _group.Get(); }
  void SetGroup(ToggleGroup* group);

  void OnPointerClick(PointerEventData& event) override;
  void OnEnable() override;
  void OnDestroy() override;
  void OnPooled() override { Leave(); }
  void OnFieldsChanged() override;

 private:
  friend class ToggleGroup;
  void Join();
  void Leave();
  // Whatever its group says.
  void Switch(bool isOn, bool tell);
  void ShowMark();

  bool _isOn = true;
  Ref<ToggleGroup> _group, _joined;
};

}  // namespace engine
