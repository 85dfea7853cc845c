// One TCP connection to the game server: looks the host up, connects, proves itself to a gateway where the address
// carries a token, and then moves packets, each a big-endian length and that many bytes. `SocketClient` owns one and is
// its only user.
//
// All of it is called on the main thread and never waits: each attempt has one network thread, which sleeps until the
// socket or the owner has something for it. What it finds becomes visible with `UpdateState`, once a frame.
#pragma once

#include <chrono>
#include <deque>
#include <memory>
#include <string>

#include "net/sn_buffer.h"

namespace net {

class SNTcpProtocol {
 public:
  // Each holds for attempts that begin afterwards.
  struct Options {
    std::chrono::milliseconds connectingTimeout{5000};
    std::chrono::milliseconds verifyingTimeout{20000};
    // Without a sign of life from the server's system the connection is lost: none comes when the phone has slept, or
    // has gone to another network.
    std::chrono::milliseconds silenceTimeout{30000};
    uint32_t maxBodySize = 64 << 20;  // a server that announces more is none of ours
  };
  enum class Change { None, Connected, Failed };

  SNTcpProtocol();
  ~SNTcpProtocol();

  // "host", "host:port", either with "/?token=..." behind it; the port argument counts where the text has none. Ends
  // what was there before. The same address again goes to where the name led the last time, unless that has failed.
  void Connect(const std::string& address, int32_t port);
  // Drops what is not yet received. What was sent before still leaves.
  void Close();
  // Also forgets the address.
  void Destroy();

  // Takes over what the network thread has done since the last call. A connection that ended tells so once all that
  // arrived before has been received.
  Change UpdateState();
  bool isConnected() const { return _connected; }

  // Waits for a connection that is on its way; without one the packet is dropped.
  void SendPacket(SNBuffer::Ptr packet);
  // The oldest packet, or null.
  SNBuffer::Ptr ReceivePacket();

  Options options;
  SNBuffer::Pool pool;

 private:
  struct Target;
  class Link;

  std::shared_ptr<Target> _target;  // where the last attempt went
  std::shared_ptr<Link> _link;      // the attempt or connection
  std::deque<SNBuffer::Ptr> _received;
  bool _connected = false;
  int _attempts = 0;
};

}  // namespace net
