// Which of several hosts answers fastest: `GetAddressPings` looks each name up, pings every IPv4 address found, and the
// result ranks the names, at any time, by what has answered so far. Main thread only.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "net/ip_address.h"
#include "net/ping.h"

namespace net {

class AddressPings {
 public:
  // Pings every known address anew, and those still to come.
  void Start();
  void Stop();     // what was measured stays
  void Destroy();  // nothing stays

  // Each host once, at the place of its fastest address. Addresses that haven't answered come last; equally fast ones
  // stay in the order in which they were found.
  std::vector<std::string> SortAddresses();
  bool IsAllPingDone();

  void AddAddressIPs(const std::string& host, const std::vector<IpAddress>& addresses);

 private:
  struct Record {
    IpAddress address;
    int time = Ping::Never;
    std::unique_ptr<Ping> ping;  // while it runs
  };
  void Update();

  std::map<std::string, std::string> _ip2adDict;  // the host found last owns a shared address
  std::vector<Record> _records;
  bool _isStart = false;
};

struct NetHelper {
  static constexpr double LookupLimit = 300;  // seconds; later answers don't count

  // The host in an address with or without scheme, port and path.
  static std::string GetUrlAddress(std::string_view url);
  static std::shared_ptr<AddressPings> GetAddressPings(const std::vector<std::string>& hosts, bool autoStart);
};

}  // namespace net
