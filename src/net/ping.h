// One echo request to an IPv4 address. The system notes when the answer arrived, so the time is exact however late
// somebody asks for it.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "net/ip_address.h"

namespace net {

class Ping {
 public:
  static constexpr int Never = 3600000;

  virtual ~Ping() = default;
  // Milliseconds; none as long as there is no answer, `Never` when there can't be one.
  virtual std::optional<int> Time() = 0;

  static std::unique_ptr<Ping> Send(const IpAddress& address);
};

// Part of the player: how pings are sent, for tests to answer in the network's stead.
struct Pinger {
  std::function<std::unique_ptr<Ping>(const IpAddress& address)> send = &Ping::Send;
};

}  // namespace net
