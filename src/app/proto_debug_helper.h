// The hook of a developer console that shows the messages to and from the game server. Released games have no such
// console: then the hook stays empty.
#pragma once

#include <map>
#include <string>

#include "engine/callback.h"

namespace app {

class ProtoDebugHelper {
 public:
  using AddProtoMethod = engine::Callback<void(bool send, const std::string& name, const std::string& proto, double serverTime,
                                               double clientTime, const std::string& stack)>;

  // A build with developer tools names their functions here: class, then function.
  inline static std::map<std::string, std::map<std::string, AddProtoMethod>> developerTools;

  // Looks for the console once.
  static const AddProtoMethod& GetAddProtoMethod();
  // Where scripts hand over a message; released games drop it.
  static void AddProto(bool /*send*/, const std::string& /*name*/, const std::string& /*proto*/, double /*serverTime*/,
                       double /*clientTime*/, const std::string& /*stack*/) {}

  inline static bool enableFlag = true;
  inline static AddProtoMethod addProtoMethod;
};

}  // namespace app
