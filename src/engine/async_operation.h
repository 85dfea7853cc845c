// Work that ends in a later frame: asset and scene loads, downloads, unloading. The player polls each once a frame,
// so none completes inside the call that began it. Routines wait on it with `co_await`.
#pragma once

#include <memory>

#include "engine/callback.h"

namespace engine {

class AsyncOperation {
 public:
  virtual ~AsyncOperation() = default;

  bool IsDone() const { return _done; }
  virtual float Progress() const { return _done ? 1.0f : 0.0f; }

  // Called once, in the frame in which the operation ends. Set after the end, it is never called.
  Callback<void()> completed;

  // Player only. Advances the work; true when it has ended.
  bool Step() {
    if (!_done && Poll()) {
      _done = true;
      completed();
    }
    return _done;
  }

 protected:
  virtual bool Poll() = 0;

 private:
  bool _done = false;
};

using AsyncOperationPtr = std::shared_ptr<AsyncOperation>;

}  // namespace engine
