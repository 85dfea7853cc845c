// The addresses of the content servers. All of them lie on the one in use; when it fails, another of the backup list
// takes its place in every address: the next, any, or the one that answers pings fastest.
//
// The application package brings the list. The server configuration, read at every start, then says which release this
// version of the application gets, and may name other servers. Main thread only.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/callback.h"
#include "engine/scene/routine.h"
#include "net/net_helper.h"

namespace update {

class UrlList {
 public:
  struct ConfigVersionData {
    static constexpr size_t VER_COUNT = 3;
    std::array<int32_t, VER_COUNT> verNums{};

    static ConfigVersionData Parse(std::string_view text);
    std::string ToString() const;
    // Part by part: 1.5.0 doesn't reach 1.4.9, whose last part is higher.
    bool Reaches(const ConfigVersionData& other) const;
  };
  struct ConfigVersionDataPair {
    ConfigVersionData begin, end;
    std::string value;
  };

  std::string baseUrl;
  std::string configFileUrl;     // "{0}" keeps caches away
  std::string updateUrl;         // of single files; "{0}" stands for the file's version, "{1}" for the release
  std::string updatePackageUrl;  // the same
  std::string kernelFileUrl;
  std::string versionCustomContent;  // the release's own text, for the scripts
  std::string gameReleaseVersion;    // tells one application package from the next
  std::string useBackup;             // servers, with bars between them: "a.com|b.com"
  int32_t switchCdnType = 0;         // 0 the next one, 1 any, 2 the fastest
  engine::Callback<void()> onServerChanged;

  UrlList() = default;
  ~UrlList() { EndBGTask(); }
  UrlList(const UrlList&) = delete;
  UrlList& operator=(const UrlList&) = delete;

  // None when the text is no JSON object. Members of the wrong kind count as missing.
  static std::unique_ptr<UrlList> FromJson(std::string_view text);

  void LoadConfig(std::string_view configContent);
  // Networks that ask for a login answer everything with words of theirs. Taken for the configuration, they would lead
  // to another release.
  static bool IsConfig(std::string_view text);

  // Puts the new base into the place of the old one in all addresses. Nothing leads from https to http.
  void ChangeCdn(const std::string& newBaseUrl);
  void ChangeCdn(std::string newBaseUrl, std::string newConfigFileUrl, std::string newUpdateUrl,
                 std::string newUpdatePackageUrl, std::string newKernelFileUrl);

  // After a failed download: 0 nothing changed, 1 now on the first server of the list, 2 on another.
  int32_t SwitchCdnState();
  // The same address on the next server, without going there; as it was when there is none.
  std::string OnNextServer(const std::string& url);
  void ProcUseBackup();
  int32_t ChangeCdnInner(bool isAutoChange);
  engine::Routine BGPingCdnTask(float waitTime, float watchTime);
  void EndBGTask();

  const std::string& GetWebVersion() const { return _webVersion; }
  void UpdateDataCDN() {}

 private:
  struct Config;
  static std::array<std::string UrlList::*, 5> Addresses();
  void Replace(std::string_view old, std::string_view with);
  void FindServer();
  int NextServer() const;
  int ServerOf(std::string_view host) const;  // -1 when none of the list has that name

  float _scWaitTime = 5;
  float _scWatchTime = 60;
  std::string _updateUrlRaw, _updatePackageUrlRaw;
  bool _isFirstLoadConfig = true;
  std::string _webVersion = "6.0.0";
  std::vector<std::string> _cdnStrArray;
  int32_t _curCdnUseIdx = -1;
  bool _hasProcUseBackup = false;
  std::shared_ptr<net::AddressPings> _aps;
  std::vector<std::string> _curSortedAddresses;
  engine::RoutineHandle _curBGTask;
  bool _hasAutoChangeCdnUseIdx = false;
};

}  // namespace update
