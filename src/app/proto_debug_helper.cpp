#include "app/proto_debug_helper.h"

#include "core/game_logger.h"

namespace app {

const ProtoDebugHelper::AddProtoMethod& ProtoDebugHelper::GetAddProtoMethod() {
  if (addProtoMethod() || !std::exchange(enableFlag(), false)) return addProtoMethod();
  const auto console = developerTools().find("ProtoConsole.ProtoConsole");
  if (console == developerTools().end()) {
    core::GameLogger::Error("Type 'ProtoConsole' not found.");
    return addProtoMethod();
  }
  const auto method = console->second.find("AddProto");
  if (method == console->second.end()) core::GameLogger::Error("Method 'AddProto' not found.");
  else addProtoMethod() = method->second;
  return addProtoMethod();
}

}  // namespace app
