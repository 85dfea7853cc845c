// A component that writes down every hook, and lets a test act inside one.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/scene/component.h"

using Events = std::vector<std::string>;

struct Probe : engine::Component {
  std::string label;
  Events* events = nullptr;
  std::map<std::string, std::function<void()>> on;

  void Tell(const std::string& hook) {
    if (events) events->push_back(label + hook);
    if (const auto found = on.find(hook); found != on.end()) std::function(found->second)();  // it may clear the map
  }
  void OnCreate() override { Tell("create"); }
  void OnEnable() override { Tell("enable"); }
  void OnStart() override { Tell("start"); }
  void OnFixedStep() override { Tell("fixed"); }
  void OnFrame() override { Tell("frame"); }
  void OnLateFrame() override { Tell("late"); }
  void OnDisable() override { Tell("disable"); }
  void OnDestroy() override { Tell("destroy"); }
};
