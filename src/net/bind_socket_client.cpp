#include "net/bindings.h"
#include "net/socket_client.h"

namespace net {

void BindSocketClient(lua::Registry& r) {
  r.cls<SocketClient>("Halvent.HalventEngine.Base.SocketClient")
      .prop<&SocketClient::Instance>("Instance")
      .members<&SocketClient::Init, &SocketClient::ConnectServer>()
      .fn<&SocketClient::ConnectServer>("ReconnectServer")
      .members<&SocketClient::SendMessage, &SocketClient::Close, &SocketClient::Destroy, &SocketClient::Update,
               &SocketClient::netMsgCallFunc, &SocketClient::netStatusCallFunc, &SocketClient::netErrorCloseFunc,
               &SocketClient::host, &SocketClient::port>()
      .prop<&SocketClient::readID, &SocketClient::SetReadID>("readID")
      .members<&SocketClient::sendID>();
  r.enumeration<NetStatus>("Halvent.HalventEngine.Base.NetStatus");
  r.callback<void(uint32_t, lua::ByteView, int32_t, uint16_t)>("Halvent.HalventEngine.Base.NetMsgCallFunc");
  r.callback<void(NetStatus)>("Halvent.HalventEngine.Base.NetStatusCallFunc");
  r.callback<void()>("Halvent.HalventEngine.Base.ErrorCloseCallFunc");
}

}  // namespace net
