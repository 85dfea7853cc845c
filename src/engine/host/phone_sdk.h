// The stand-in for the SDK that a phone's application brings along: accounts, payment, voice messages, event logs. The
// game reaches it through one class of `Phone`, with an API's name and JSON; what a call brings comes later, as
// messages. Here a player named "player" logs in, all payments succeed, and voice files are kept under their codes;
// tests say otherwise:
//
//   phone.sdk.apis["pay"] = [](const Json&) { return PhoneSdk::Answer{-2, "cancelled"}; };
//   phone.sdk.Tell("setCallbackLoginState", {5});            // logged out by somebody else
#pragma once

#include <functional>
#include <map>
#include <string>

#include "engine/json.h"

namespace engine {

class Phone;

class PhoneSdk {
 public:
  struct Answer {
    int code = 1;            // 1 = success, -1 = failure, -2 = cancelled; some APIs have more
    std::string message;
    std::string data;        // a JSON object, or empty
    std::string immediate;   // what the call itself gives back; empty = null
  };

  explicit PhoneSdk(Phone& phone);
  PhoneSdk(const PhoneSdk&) = delete;
  PhoneSdk& operator=(const PhoneSdk&) = delete;

  // By name; what isn't here is not supported and fails.
  std::map<std::string, std::function<Answer(const Json& param)>, std::less<>> apis;

  // To whoever has registered with that API. An API whose name begins with "setCallback" goes on telling.
  void Tell(const std::string& api, const Answer& answer) const;

 private:
  void AddApis();
  std::string Invoke(const std::string& api, const std::string& paramJson);
  void Send(const std::string& id, bool goesOn, const Answer& answer) const;

  Phone& _phone;
  std::string _receiver, _method;             // of all answers
  std::map<std::string, std::string> _registered;  // API to callback id
  std::map<std::string, std::string> _voices;      // code to bytes
};

}  // namespace engine
