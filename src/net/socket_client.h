// The game-server connection as the scripts see it: they connect, send and close, and set callbacks that hear of every
// message and of every change of the link. The application pumps it once a frame, after the scripts' own update, and
// ends it before the scripts. Callbacks may call anything here.
//
// A message to the server is u16 send id, u32 protocol id, payload; one from it u16 message id, u32 protocol id, u16
// error code, payload; all big-endian.
#pragma once

#include <bitset>
#include <cstdint>
#include <deque>
#include <string>

#include "engine/callback.h"
#include "lua/convert.h"
#include "net/sn_tcp_protocol.h"

namespace net {

enum class NetStatus : int32_t {
  LINK_NULL = 0,     // never connected
  LINK_OK = 1,       // usable
  LINK_FAIL = 2,     // ended without the scripts asking
  LINK_CLOSE = 3,    // closed by the scripts
  LINK_TIMEOUT = 4,  // for the scripts' own use
  LINKING = 5,
};

using NetMsgCallFunc =
    engine::Callback<void(uint32_t protocolId, lua::ByteView payload, int32_t length, uint16_t error)>;
using NetStatusCallFunc = engine::Callback<void(NetStatus)>;
using ErrorCloseCallFunc = engine::Callback<void()>;

class SocketClient {
 public:
  static SocketClient& Instance();

  // Before this and after `Destroy` nothing connects.
  void Init();
  // The address may carry a port and a gateway token, see `SNTcpProtocol::Connect`.
  void ConnectServer(const std::string& host, int32_t port);
  void Close();
  void Destroy();

  // The message's send id. Without a connection, made or on its way, the message is dropped.
  uint16_t SendMessage(uint32_t protocolId, lua::ByteView payload);
  // Tells what has happened since the last call: changes of the link, then messages.
  void Update();

  bool isConnected() const { return _proto.isConnected(); }
  // A connection stands or is being made.
  bool IsInUse() const { return _netStatus == NetStatus::LINKING || _netStatus == NetStatus::LINK_OK; }
  void SetConnectTimeout(int32_t connecting, int32_t verifying);  // milliseconds, for later attempts

  uint16_t readID() const { return _readMsgID; }  // of the last message that had one
  void SetReadID(uint16_t id) { if (id != 0) _readMsgID = id; }

  NetMsgCallFunc netMsgCallFunc;
  NetStatusCallFunc netStatusCallFunc;
  ErrorCloseCallFunc netErrorCloseFunc;  // besides LINK_FAIL, and before it
  uint16_t sendID = 0;  // the last one used
  std::string host;
  int32_t port = 0;

 private:
  void SetStatus(NetStatus status);
  void Deliver(const SNBuffer& packet);

  bool _isInit = false;
  SNTcpProtocol _proto;
  NetStatus _netStatus = NetStatus::LINK_NULL;
  std::deque<NetStatus> _netStatusList;  // not yet told
  uint16_t _readMsgID = 0;
  std::bitset<8> _toldSizes;  // of messages without a whole header, in this frame: a server may send 100,000 of them
};

}  // namespace net
