#include "net/host_lookup.h"

#include <netdb.h>

#include <memory>
#include <stdexcept>

#include "engine/background.h"

namespace net {

std::vector<IpAddress> HostLookup::AskSystem(const std::string& host) {
  addrinfo wanted{}, *found = nullptr;
  wanted.ai_socktype = SOCK_STREAM;
  if (const int failure = getaddrinfo(host.c_str(), nullptr, &wanted, &found))
    throw std::runtime_error(gai_strerror(failure));
  const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owner(found, &freeaddrinfo);
  std::vector<IpAddress> addresses;
  for (; found; found = found->ai_next)
    if (const IpAddress address(*found->ai_addr); !address.IsLoopback()) addresses.push_back(address);
  return addresses;
}

void HostLookup::Find(const std::string& host, std::function<void(const Answer&)> done) const {
  const auto ask = [host, resolve = resolve] {
    Answer found;
    try {
      found.addresses = resolve(host);
    } catch (const std::exception& failure) {
      found.error = failure.what();
    }
    return found;
  };
  engine::InBackground(ask, std::move(done));
}

}  // namespace net
