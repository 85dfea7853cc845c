#include "core/script/script_paths.h"
#include "net/bindings.h"
#include "net/socket_client.h"

namespace net {

void BindSocketClient(lua::Registry& r) {
  r.cls<SocketClient>(core::paths::SocketClient)
      .prop<&SocketClient::Instance>("Instance")
      .fn<&SocketClient::Init>("Init")
      .fn<&SocketClient::ConnectServer>("ConnectServer")
      .fn<&SocketClient::ConnectServer>("ReconnectServer")
      .fn<&SocketClient::SendMessage>("SendMessage")
      .fn<&SocketClient::Close>("Close")
      .fn<&SocketClient::Destroy>("Destroy")
      .fn<&SocketClient::Update>("Update")
      .prop<&SocketClient::netMsgCallFunc>("netMsgCallFunc")
      .prop<&SocketClient::netStatusCallFunc>("netStatusCallFunc")
      .prop<&SocketClient::netErrorCloseFunc>("netErrorCloseFunc")
      .prop<&SocketClient::host>("host")
      .prop<&SocketClient::port>("port")
      .prop<&SocketClient::readID, &SocketClient::SetReadID>("readID")
      .prop<&SocketClient::sendID>("sendID");
  r.enumeration<NetStatus>(core::paths::NetStatus, {{"LINK_NULL", NetStatus::LINK_NULL},
                                                    {"LINK_OK", NetStatus::LINK_OK},
                                                    {"LINK_FAIL", NetStatus::LINK_FAIL},
                                                    {"LINK_CLOSE", NetStatus::LINK_CLOSE},
                                                    {"LINK_TIMEOUT", NetStatus::LINK_TIMEOUT},
                                                    {"LINKING", NetStatus::LINKING}});
  r.callback<void(uint32_t, lua::ByteView, int32_t, uint16_t)>(core::paths::NetMsgCallFunc);
  r.callback<void(NetStatus)>(core::paths::NetStatusCallFunc);
  r.callback<void()>(core::paths::ErrorCloseCallFunc);
}

}  // namespace net
