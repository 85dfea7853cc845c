#include "platform_sdk/sdk/qvsdk_call_back_handler.h"

#include <exception>

namespace platform_sdk {

void QVSDKCallBackHandler::Post(std::function<void()> action) {
  if (!action) return;
  if (_mainThreadId == std::this_thread::get_id()) return action();
  std::lock_guard lock(_lock);
  _mainThreadQueue.push_back(std::move(action));
  _queueCount = _mainThreadQueue.size();
}

void QVSDKCallBackHandler::OnUpdate() {
  if (_queueCount == 0) return;
  std::vector<std::function<void()>> actions;
  {
    std::lock_guard lock(_lock);
    actions.swap(_mainThreadQueue);
    _queueCount = 0;
  }
  std::exception_ptr error;
  for (const auto& action : actions) {
    try {
      action();
    } catch (...) {
      if (!error) error = std::current_exception();
    }
  }
  if (error) std::rethrow_exception(error);
}

}  // namespace platform_sdk
