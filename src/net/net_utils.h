// Where a host name points, for whoever isn't the game-server connection. Answers come on the main thread.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "net/ip_address.h"

namespace net {

struct NetUtils {
  using ResolveAddressCallback = std::function<void(const std::optional<IpAddress>&)>;
  using ResolveMultiAddressCallback = std::function<void(const std::vector<IpAddress>&)>;

  // The first address, or none. A text that is an address itself is answered inside the call.
  static void ResolveAddressAsync(const std::string& address, ResolveAddressCallback callback);
  static void ResolveMultiAddressAsync(const std::string& address, ResolveMultiAddressCallback callback);
};

}  // namespace net
