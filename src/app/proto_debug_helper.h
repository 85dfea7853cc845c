// The hook of a developer console that shows the messages to and from the game server. Released games have no such
// console: then the hook stays empty.
#pragma once

#include <map>
#include <string>

#include "engine/callback.h"
#include "engine/parts.h"

namespace app {

class ProtoDebugHelper {
 public:
  using AddProtoMethod = engine::Callback<void(bool send, const std::string& name, const std::string& proto,
                                               double serverTime, double clientTime, const std::string& stack)>;

  // A build with developer tools names their functions here: class, then function.
  using Tools = std::map<std::string, std::map<std::string, AddProtoMethod>>;
  static Tools& developerTools() { return engine::Part<ProtoDebugHelper>()._developerTools; }

  // Looks for the console once.
  static const AddProtoMethod& GetAddProtoMethod();
  // Where scripts hand over a message; released games drop it.
  static void AddProto(bool /*send*/, const std::string& /*name*/, const std::string& /*proto*/, double /*serverTime*/,
                       double /*clientTime*/, const std::string& /*stack*/) {}

  static bool& enableFlag() { return engine::Part<ProtoDebugHelper>()._enableFlag; }
  static AddProtoMethod& addProtoMethod() { return engine::Part<ProtoDebugHelper>()._addProtoMethod; }

 private:
  Tools _developerTools;
  bool _enableFlag = true;
  AddProtoMethod _addProtoMethod;
};

}  // namespace app
