// The stand-in for the application around the game on a phone. The headless player runs on it; tests program it:
//
//   Phone& phone = Phone::Connect();
//   phone.methods["UtilsManager.getMobileInfo"] = [](const HostArguments&) { return "Carrier"; };
//   phone.methods["com.shop.Bridge.buy"] = [&](const HostArguments& given) {   // a static method
//     phone.Send("Shop", "OnBought", given[0]);                                // answered later
//     return "accepted";
//   };
//   ...
//   EXPECT_EQ(phone.calls.back().method, "com.shop.Bridge.buy");
//
// From the start it does what a game needs to boot: it answers "checkAppReady", knows its version and its network,
// keeps confirm dialogs until somebody answers them, ends the game on "exit" and really downloads packages.
// Main thread only, but for `Send`.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/host/device.h"
#include "engine/host/host.h"
#include "engine/host/package_download.h"
#include "engine/host/phone_sdk.h"

namespace engine {

class Phone final : public Host {
 public:
  using Method = std::function<HostValue(const HostArguments&)>;
  struct Call { std::string method; HostArguments arguments; };
  struct Confirm { std::string title, message, okLabel, cancelLabel, id; };

  static Phone& Connect();
  Phone();
  ~Phone() override;

  // Of the activity ("exit"), of its managers ("SdkManager.getIsDowningApk") and static ones ("com.kdq.Config.name").
  // A manager's method that isn't here answers an empty text; any other missing one is an error of the call.
  std::map<std::string, Method, std::less<>> methods;
  // The static text fields of classes, by full name.
  std::map<std::string, std::string, std::less<>> texts;
  bool hasActivity = true;

  // The latest thousand, failed ones too.
  std::deque<Call> calls;

  PhoneSdk sdk{*this};

  // Calls the object's method in the next frame. Any thread.
  void Send(std::string object, std::string method, std::string text = {}) const;
  // The same to the object that the game has named for the activity's own messages.
  void Tell(std::string method, std::string text = {}) const { Send(_receiver, std::move(method), std::move(text)); }

  std::string versionName = "1.0.0";
  std::string wifiInfo = "player:100:4";  // network, speed, strength
  std::string carrier = "carrier";

  // Sets what the device says too, and tells the game.
  void SwitchNetwork(Reachability network);
  void SetDownloadingApk(bool isDownloading);

  // Dialogs that wait for the user, in order; an answer closes the first.
  std::deque<Confirm> confirms;
  void AnswerConfirm(bool ok);

 private:
  class Receiver;
  struct Download {
    std::unique_ptr<PackageDownload> transfer;
    std::optional<PackageDownload::Status> reported;
    double nextReport = 0;
  };

  std::shared_ptr<HostObject> CurrentActivity() override;
  std::shared_ptr<HostObject> FindClass(std::string_view name) override;
  HostValue Invoke(std::string name, HostArguments arguments);
  void AddActivityMethods();
  void AddDownloadMethods();
  const char* NetworkCode() const;
  void Step();
  void Report(const std::string& id, const PackageDownload& download) const;

  const std::shared_ptr<Phone> _self{this, [](Phone*) {}};  // tells what outlives this
  std::string _receiver;
  bool _isDownloadingApk = false, _listens = false;
  std::map<std::string, Download, std::less<>> _downloads;  // by the game's id
};

}  // namespace engine
