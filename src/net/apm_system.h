// Reports to the service that watches how the game fares: a coded event with a message, the player and the device,
// posted and forgotten. Every folder above sends them, the scripts do, and the logger's warnings and errors become
// reports by themselves where `SendLog` is registered with it. Main thread only, but for `SendLog`.
#pragma once

#include <deque>
#include <optional>
#include <string>

#include "core/base_logger.h"

namespace net {

class ApmSystem {
 public:
  static constexpr int32_t AS_LOG_ERR = 5000, AS_LOG_WARN = 5001, AS_LOG_FILE = 5002;

  // Where reports go; none are sent without. It carries the application's key. Anything but https is refused, except on
  // this very device.
  static bool SetAddress(const std::string& url);

  static void Send(int32_t code, const std::string& message);
  // The file's bytes go along when it can be read and isn't empty.
  static void Send(int32_t serverId, const std::optional<std::string>& userId, int32_t code, const std::string& message,
                   const std::optional<std::string>& filePath = {});
  // Tells where the address led: "ip=... url=... message".
  static void Send(const std::string& url, int32_t code, const std::string& message);
  // The same for failed downloads, whose messages begin with "url=" and the address; its server is looked up once.
  static void SendAP(int32_t code, const std::string& message);
  // The content server has changed.
  static void ResetCDNIP();

  // The logger's message callback, on any thread. A repeated message is reported once, and no more than ten a second at
  // once; others wait, a hundred at most.
  static void SendLog(const std::string& message, core::LogLevel level);
  static void SendLogFile(const std::string& path);
  static void SetSendLogLevel(int32_t levels);

  static void SetServerID(int32_t id);
  static void SetUID(std::optional<std::string> text);
  static void SetRoleName(std::string text);
  static void SetGeo(std::string text);
  static void SetGameVersion(std::string text);

 private:
  static constexpr size_t SendLogPoolNum = 100, RememberedMessages = 10;
  static constexpr int SendMaxNumPreSec = 10;
  // Whose report it is is settled when something happens: by the time it leaves, another may play.
  struct Sender {
    int32_t serverId = 0;
    std::optional<std::string> uid = "";
    std::string roleName, geo;
  };
  struct SendLogData {
    std::string msg;
    core::LogLevel level;
    Sender sender;
  };
  class SendLogPoolTask;

  static ApmSystem& Instance();
  static void Send(const Sender& sender, int32_t code, const std::string& message,
                   const std::optional<std::string>& filePath = {});
  static void SendLogMessage(const SendLogData& log);
  void Forward(SendLogData log);

  std::string _address;
  std::string _gameVersion = "<unknown>";
  Sender _sender;
  std::string _cdnIP;
  int _cdnChanges = 0;

  int32_t _sendLogLevels = 60;
  std::deque<std::string> _hashqueue;
  std::deque<SendLogData> _sendLogPool;  // held back
  int _curSendNum = 0;
  int64_t _curSecValue = 0;
};

}  // namespace net
