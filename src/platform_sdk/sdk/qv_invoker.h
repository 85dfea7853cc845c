// Calls to the phone's SDK and the way back: a call is an API's name with a record, answered at once with a text. One
// with a callback carries an id, by which the answers that come later find it. Callers use `QVSDK`. Main thread only.
#pragma once

#include <functional>
#include <memory>
#include <random>
#include <string>
#include <unordered_map>

#include "engine/callback.h"
#include "engine/host/host.h"
#include "platform_sdk/sdk/qv_record.h"

namespace platform_sdk {

struct QVCode {
  static constexpr int32_t SUCC = 1, FAIL = -1, CANCEL = -2;
  static bool isSucc(int32_t code) { return code == SUCC; }
  static bool isFail(int32_t code) { return code == FAIL; }
  static bool isCancel(int32_t code) { return code == CANCEL; }
  static std::string getTag(int32_t code);
};

// Code, message, and the answer's record as JSON.
using QVBack = engine::Callback<void(int32_t code, Text msg, Text data)>;

// The SDK as a platform offers it.
class QVClient {
 public:
  virtual ~QVClient() = default;
  virtual Text invoke(const std::string& apiName, const std::string& paramJson) = 0;
  virtual bool isSupport(const std::string& apiName) = 0;
  // Where answers go from now on: a method of a scene object, both by name.
  virtual bool setCallbackDefault(const std::string& callbackFuncName, const std::string& callbackObjectName) = 0;
};

// Without its class on the phone, every call answers null or false.
class QVSDKClientAndroid : public QVClient {
 public:
  QVSDKClientAndroid();
  Text invoke(const std::string& apiName, const std::string& paramJson) override;
  bool isSupport(const std::string& apiName) override;
  bool setCallbackDefault(const std::string& callbackFuncName, const std::string& callbackObjectName) override;

 private:
  // Null for any failure, which is logged.
  template <class T>
  std::optional<T> Call(const char* method, const engine::HostArguments& arguments, const std::string& call);

  std::shared_ptr<engine::HostObject> _engine;
};

class QVSDKClient final : public QVSDKClientAndroid {};

class QVInvoker {
 public:
  explicit QVInvoker(std::unique_ptr<QVClient> client) : _client(std::move(client)) {}

  // The record gets the call's id and keeps it. An API whose name begins with "setCallback", or a record with "_keep_",
  // drops the API's earlier callbacks. No name: nothing is sent.
  Text invoke(const Text& apiName, QVParam* param = nullptr, QVBack callback = {});
  bool isSupport(const Text& apiName) const;
  bool setCallbackDefault(const Text& callbackFuncName, const Text& callbackObjectName) const;
  // One answer. What the callback throws goes on to the caller.
  void onCallbackDefault(const Text& answer);

  // For whoever wants to watch all calls and answers.
  std::function<void(const Text& apiName, const QVParam* param)> ObserveOnInvoke;
  std::function<void(const Text& apiName, int32_t code, const Text& msg, const Text& data)> ObserveOnCallback;

 private:
  struct InvokeItem {
    std::string ApiName;
    QVBack Callback;
  };
  std::string CreateCallbackId();

  const std::unique_ptr<QVClient> _client;
  std::unordered_map<std::string, InvokeItem> _backs;
  std::minstd_rand _random{std::random_device()()};
};

}  // namespace platform_sdk
