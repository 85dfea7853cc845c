// Which log messages are worth a report: those that hold none of the texts of one list, and not all texts of an entry
// of the other. Scripts add to both. Main thread only.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace net {

class ApmSystemHelper {
 public:
  using Texts = std::vector<std::string>;

  static void AddORFilterData(const Texts& texts);
  static void AddANDFilterData(Texts texts);  // an empty entry matches nothing
  // True = no report.
  static bool MsgFilter(std::string_view message);

 private:
  // The first ones belong to transfers, which report their failures themselves, and to the connection's threads.
  Texts _msgFilterORList{
      "CreateBinFile", "Download Failed", "Download File MD5", "OnDownLoadFailed", "download timeout", "Disk full",
      "CreateDir Failed", "[SWDownloadFile]", "[SWSinDownloader]", "[SimpleDownloader]", "<DownloadFile>",
      "SNTcpProtocol", "[SN]", "[MD5Hash]", "GameVersion:", "cur rvl:1", "Vesk/Code/IFix",
      "Cannot Play a disabled VideoPlayer", "need up RICType", "has more than the 8 submeshes",
      "getIncentiveTaskShareInfo"};
  std::vector<Texts> _msgFilterANDList;
};

}  // namespace net
