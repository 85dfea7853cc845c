// What a failed callback has to say, for the log.
#pragma once

#include <exception>
#include <string>

#include "lua/value.h"

namespace resources {

inline std::string ErrorText(const std::exception& failure) {
  const auto* script = dynamic_cast<const lua::Error*>(&failure);
  return script ? std::string(script->what()) + "\n" + script->traceback : failure.what();
}

}  // namespace resources
