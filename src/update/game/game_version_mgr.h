// The two game version lists: the server list says what the content server offers, the local list what the device
// holds, with the MD5 of every resource and update package. Every load asks them where a file comes from, every
// download is recorded here.
//
// The local list is a file. A finished download appends a line to it; now and then it is written anew, which leaves one
// line for each path. Main thread only. Entries that are handed out hold until their list changes.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/parts.h"
#include "update/game/game_version_entry.h"
#include "update/game_comm_paths.h"

namespace update {

class GameVersionMgr {
 public:
  static constexpr std::string_view LOCALGAMEVERSIONFILE_TMPEXT = GameCommPaths::DownloadTMPSuffixs[3];
  // "1.2.3", as installed; whoever starts the application sets it. It counts when a list doesn't tell its release.
  static std::string& applicationVersion() { return engine::Part<ApplicationVersion>().text; }

  static GameVersionMgr& Instance();
  static void ReleaseInstance();
  void Destroy();

  // Start-up: the path first. An application that was installed over an older one merges what it brings along with
  // what the device has downloaded, and deletes downloads that are older than what it brings.
  void InitLocalGameVerionFilePath(std::string path);
  void InitLocalVersion(std::string_view text);
  void InitLocalVersion(std::string_view applicationText, std::string_view localText);
  void InitServerVersion(std::string_view text);

  // Writes the whole local list anew; when that fails, the old file stays.
  void UpdateLocalVersionFile();
  // When this fails, the file is deleted: the next start then builds it from the application's list.
  void AppendLocalVersionFile(std::string_view text);
  static bool AppendLocalVersionFileWithoutLock(const std::string& path, std::string_view text);

  // Before files are replaced: were the process killed between the new file and its line, the list would name the old
  // version for ever, and trust it when the server goes back to that.
  void ForgetOutdated(const std::vector<GameResVerEntry>& coming);
  // These take off the local list what the device has lost or damaged: the next update fetches it. Before each update;
  // and by whoever couldn't read the file.
  void ForgetLost();
  void ForgetDamaged(const std::string& path);
  // These record in the local list, and in its file, what has been brought up to date.
  void MarkAppendUpdated(std::string_view path);
  void MarkAppendUpdatedResEntry(const GameResVerEntry* entry);
  void MarkAppendUpdatedResEntry(const std::vector<GameResVerEntry>& entries);
  void MarkPkgUpdated(std::string_view name);
  void MarkConfig(std::string_view key, std::string_view value);
  void UpdateMajorVersion();

  // These change the server list in memory.
  bool AddLoadResVer(GameResVerEntry entry);
  bool DelLoadResVer(std::string_view path);
  void ClearServerResVers();

  // False, with an empty text and 0, when the list lacks the path.
  bool GetServerResVVT(std::string_view path, std::string& md5, int32_t& svn, int32_t& type) const;
  bool GetServerResVV(std::string_view path, std::string& md5, int32_t& svn) const;
  bool GetLocalResVV(std::string_view path, std::string& md5, int32_t& svn) const;
  int32_t GetServerResByte(std::string_view path) const;  // -1 when absent
  // The path in the list that differs from this one only by its capitals; empty when there is none.
  std::string FindServerResByOtherCapitals(std::string_view path) const;
  bool IsServerResExist(std::string_view path) const { return _server.resources.Find(path); }
  bool IsLocalResExist(std::string_view path) const { return _local.resources.Find(path); }
  // A resource or a package; null, and a line in the log, when there is neither.
  const GameVersionEntry* GetServerVersionEntry(std::string_view path) const;
  const GameVersionEntry* GetLocalVersionEntry(std::string_view path) const;
  const GameResVerEntry* GetLocalResVerEntry(std::string_view path) const { return _local.resources.Find(path); }

  bool IsNeedToUpdate(std::string_view path) const;
  // For the bulk download at a content level. `downState`: 0 no level is there, 1 some are, 2 all are.
  bool IsNeedToUpdate(std::string_view path, const GameResVerEntry& serverEntry, int32_t dlc, int32_t downState) const;
  void CollectNeedToUpdateGameReses(std::vector<GameResVerEntry>& list, int64_t& totalByteSize, int32_t dlc,
                                    int32_t downState) const;
  // Packages that the device lacks, sorted by name. `total` counts also those of this release that it has.
  void CollectUpdatePkgs(std::vector<GameUpdatePkgVerEntry>& list, int64_t& listByteSize, int64_t& total) const;
  // Of an update package's own list: what is newer than the local files and used by this device.
  void CollectResEntrys(std::string_view text, std::vector<GameResVerEntry>& list, int64_t& totalByteSize) const;
  std::vector<GameResVerEntry> GenResVerDictByStr(std::string_view text) const;

  std::optional<std::string> GetServerConfigValue(std::string_view key) const { return _server.config.GetValue(key); }
  std::optional<std::string> GetLocalConfigValue(std::string_view key) const { return _local.config.GetValue(key); }
  // The content level that is here, and the highest that there is.
  int32_t GetLocalDLC() const;
  int32_t GetLocalMaxDLC() const;
  const GameMajorVersion* localMajorVer() const { return _local.majorVersion ? &*_local.majorVersion : nullptr; }

  // 1.2.3 -> 10203. Stops, with an error in the log, at a part that is no number.
  static int32_t GetNumByVersion(std::string_view version);
  static std::string GetNumStrByVersion(std::string_view version) { return std::to_string(GetNumByVersion(version)); }

  int32_t minLastTime = 5;  // kept for the scripts

 private:
  struct ApplicationVersion { std::string text; };

  GameVersionList _local, _server;
  std::string _localGameVersionFilePath;
  bool _isLocalFileLost = false;
};

class GameVersionMgrHelper {
 public:
  // Whether this device uses the file: of quality variants and of videos it needs one.
  static bool NeedCheckUpdate(std::string_view path);
  // What all single files of this release weigh, as the server list says; false when it doesn't.
  static bool GetSingleFilesSize(int64_t& total);
  static void CollectNeedToUpdateGameReses(std::vector<GameResVerEntry>& list, int64_t& total);
  static void CollectDLCNeedToUpdateGameReses(int32_t dlc, std::vector<GameResVerEntry>& list, int64_t& total);
};

}  // namespace update
