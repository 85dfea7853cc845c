#include "engine/background.h"

#include <map>
#include <system_error>
#include <thread>

#include "engine/console.h"
#include "engine/player.h"

namespace engine {

void Mailbox::Post(std::function<void()> call) {
  std::lock_guard lock(_lock);
  if (_isOpen) _calls.push_back(std::move(call));
}

std::vector<std::function<void()>> Mailbox::Take() {
  std::lock_guard lock(_lock);
  return std::exchange(_calls, {});
}

void Mailbox::Close() {
  std::vector<std::function<void()>> dropped;  // they go after the lock: what they hold may post in its last moments
  std::lock_guard lock(_lock);
  _isOpen = false;
  dropped.swap(_calls);
}

// What follows, by number: the threads know no more than that.
struct Followers {
  std::map<int, std::function<void()>> waiting;
  int last = 0;

  static void Run(int number) {
    if (const auto found = Part<Followers>().waiting.extract(number)) found.mapped()();
  }
};

void RunInBackground(std::function<void()> work, std::function<void()> then) {
  Followers& followers = Part<Followers>();
  const int number = ++followers.last;
  followers.waiting.emplace(number, std::move(then));
  const auto mailbox = Player::Current().mailbox;
  const auto answer = [mailbox, number](const std::string& fault) {
    mailbox->Post([number, fault] {
      if (!fault.empty()) Console::Exception(fault);
      Followers::Run(number);
    });
  };
  try {
    std::thread([work = std::move(work), answer]() mutable {
      std::string fault;
      try {
        work();
      } catch (const std::exception& error) {
        fault = error.what();
      }
      work = nullptr;  // before anybody hears that it is done
      answer(fault);
    }).detach();
  } catch (const std::system_error& error) {
    answer(error.what());
  }
}

}  // namespace engine
