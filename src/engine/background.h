// Work that would hold the game up (unzipping, look-ups, pings) goes to a thread of its own, what follows from it comes
// back to the main thread:
//
//   InBackground([file] { return Unpack(file); }, [this](const Unpacked& files) { Show(files); });
//
// The first call owns values, never a Ref or anything else of the main thread. The second one may hold all of that. It
// runs at the start of a later frame, with a neutral result when the first one has failed, and never once the player
// has ended: nobody waits for the thread.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <type_traits>
#include <utility>
#include <vector>

namespace engine {

// Calls on their way to the main thread. Threads may hold it longer than there is a player; what comes late is dropped.
class Mailbox {
 public:
  void Post(std::function<void()> call);

  // Player only.
  std::vector<std::function<void()>> Take();
  void Close();

 private:
  std::mutex _lock;
  std::vector<std::function<void()>> _calls;
  bool _isOpen = true;
};

void RunInBackground(std::function<void()> work, std::function<void()> then);

template <class Work, class Then>
void InBackground(Work work, Then then) {
  using Result = std::decay_t<std::invoke_result_t<Work&>>;
  if constexpr (std::is_void_v<Result>) {
    RunInBackground(std::move(work), std::move(then));
  } else {
    const auto result = std::make_shared<Result>();
    RunInBackground([work = std::move(work), result]() mutable { *result = work(); },
                    [then = std::move(then), result]() mutable { then(std::move(*result)); });
  }
}

}  // namespace engine
