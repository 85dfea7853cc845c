// Stores a logger object. Nothing calls it.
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
