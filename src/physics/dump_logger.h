// The slot in which the game layer installs its own logger object. The engine
// holds it for the game layer and never calls it.
#pragma once

#include <memory>

namespace physics {

class IDumpLogger {
 public:
  virtual ~IDumpLogger() = default;
};

class InternalDumpLogger final : public IDumpLogger {};

struct DumpLogger {
  static inline std::shared_ptr<IDumpLogger> Instance = std::make_shared<InternalDumpLogger>();
};

}  // namespace physics
