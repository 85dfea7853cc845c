// The running game's end of the road to the application around it: from `Init` on, the application's messages come
// here, among them those for the scripts.
#pragma once

#include "platform_sdk/host/base_native_proxy.h"

namespace platform_sdk {

class NativeProxy final : public BaseNativeProxy {
 public:
  static NativeProxy& Init(engine::GameObject& object);
  static NativeProxy* Instance();

  // Messages, by these names.
  void HandleNativeCall(const std::string& jsonStr);  // for the scripts' "NativeInterface.HandleNativeCall"
  void NCallNetworkChange(std::string_view type);
  void NCallCheckUpdateDownload(std::string_view text);
  void NCallSetDownloadBBPkgState(const std::string& jsonObj);
  bool OnMessage(std::string_view name, std::string_view text) override;

  // Hears how the application's package download goes on.
  using SetPkgDownloadInfo = engine::Callback<void(const std::string& jsonObj)>;
  static SetPkgDownloadInfo& setPkgDownloadInfo();

 private:
  struct Shared {
    engine::Ref<NativeProxy> instance;
    SetPkgDownloadInfo setPkgDownloadInfo;
  };
};

}  // namespace platform_sdk
