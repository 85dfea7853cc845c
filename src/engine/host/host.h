// What the game can ask of the application around it on a phone: an activity and classes, reached by name, with texts
// going in. Answers to longer questions come later, as messages to named scene objects (`Player::SendMessage`).
//
// `Device::host` is null where there is no such application. `Phone` is the stand-in for one.
#pragma once

#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace engine {

// Nothing, a flag or a text.
using HostValue = std::variant<std::monostate, bool, std::string>;
using HostArguments = std::vector<std::string>;

// Everything below throws where the other side would: for a missing class, method or field, and whatever a method
// itself raises.
class HostError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// An object with its methods, or a class with its static methods and text fields.
class HostObject {
 public:
  virtual ~HostObject() = default;
  virtual HostValue Call(std::string_view method, const HostArguments& arguments) = 0;
  virtual void SetText(std::string_view field, std::string text) = 0;
};

class Host {
 public:
  virtual ~Host() = default;
  // May fail while the application is still starting: ask again later.
  virtual std::shared_ptr<HostObject> CurrentActivity() = 0;
  virtual std::shared_ptr<HostObject> FindClass(std::string_view name) = 0;
};

}  // namespace engine
