// Runs what is posted on the main thread: at once when it comes from there, else with the next `OnUpdate`, in order.
// Take `Instance` on the main thread; `Post` may then be called from any.
#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "engine/parts.h"

namespace platform_sdk {

class QVSDKCallBackHandler {
 public:
  static QVSDKCallBackHandler& Instance() { return engine::Part<QVSDKCallBackHandler>(); }

  // The calling thread is the main thread from now on; until then all actions wait.
  void Init() { _mainThreadId = std::this_thread::get_id(); }
  void Post(std::function<void()> action);
  // Once a frame. An action that throws doesn't keep the others from running; the first error is thrown at the end.
  void OnUpdate();

 private:
  std::atomic<std::thread::id> _mainThreadId;
  std::mutex _lock;
  std::vector<std::function<void()>> _mainThreadQueue;
  std::atomic<size_t> _queueCount = 0;  // so that a frame without actions takes no lock
};

}  // namespace platform_sdk
