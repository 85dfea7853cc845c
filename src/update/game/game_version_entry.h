// The lines of a game version list: what the content server offers, what the device holds, what an update package
// brings.
//
//   Vesk/UI/login.ab,0cc175b9c0f1b6a831c399e269772661,4096,812,21      path, MD5, bytes, build number, resource type
//   #version,10203,7,0                                                release, its newest content package, -
//   #up_c_7_full.zip,92eb5ffee6ae2fec3ad71c777531578f,73400320,812    an update package
//   #config,dlcMaxVersion:3,luaVersion:12                             settings
//
// The resource type is the server's to say: nobody writes it. Bad lines are logged and skipped; so are paths that would
// leave the folder they are joined to.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "update/entry_map.h"

namespace update {

struct GameVersionEntry {
  explicit GameVersionEntry(std::string version) : version(std::move(version)) {}

  std::string version;  // of files: the MD5

  // The line without its end.
  virtual std::string ToVersionStr() const { return {}; }
  bool IsTheSameVersion(std::string_view other) const { return version == other; }
  bool IsTheSameVersionWith(const GameVersionEntry* other) const { return other && other->IsTheSameVersion(version); }
};

struct GameMajorVersion final : GameVersionEntry {
  explicit GameMajorVersion(std::string version, std::string versionA = "0", std::string versionB = "0")
      : GameVersionEntry(std::move(version)), versionA(std::move(versionA)), versionB(std::move(versionB)) {}

  std::string versionA;  // number of the newest content package that this release knows
  std::string versionB;

  static std::optional<GameMajorVersion> CreateFromStr(std::string_view line);
  std::string ToVersionStr() const override;
  void WriteToSW(std::string& writer) const;
};

struct GameResVerEntry final : GameVersionEntry {
  GameResVerEntry(std::string filePath, std::string version, int32_t byteSize, int32_t svnVersion, int32_t resType = 1)
      : GameVersionEntry(std::move(version)), filePath(std::move(filePath)), byteSize(byteSize), svnVersion(svnVersion),
        resType(resType) {}

  std::string filePath;
  int32_t byteSize;
  int32_t svnVersion;
  int32_t resType;  // ones: how it is fetched; tens: the content level that it belongs to

  static std::optional<GameResVerEntry> CreateFromStr(std::string_view line);
  std::string ToVersionStr() const override;
  void WriteToSW(std::string& writer) const;
  bool CheckNeedUpdateWithNewEntry(const GameResVerEntry* newEntry) const;
};

struct GameUpdatePkgVerEntry final : GameVersionEntry {
  GameUpdatePkgVerEntry(std::string filePath, std::string version, int64_t byteSize, int32_t svnVersion)
      : GameVersionEntry(std::move(version)),
        filePath(std::move(filePath)),
        byteSize(byteSize),
        svnVersion(svnVersion) {}

  // An update takes these and no others: all of a release, and what has changed since.
  static constexpr std::string_view BaseName = "up_bb_", ChangesName = "up_c_";
  bool IsBase() const { return filePath.starts_with(BaseName); }
  bool HasChanges() const { return filePath.starts_with(ChangesName); }

  std::string filePath;  // the package's name
  int64_t byteSize;
  int32_t svnVersion;

  static std::optional<GameUpdatePkgVerEntry> CreateFromStr(std::string_view line);
  std::string ToVersionStr() const override;
  void WriteToSW(std::string& writer) const;
};

class GameVersionConfigData {
 public:
  static constexpr std::string_view HEAD_STR = "#config";
  static constexpr char DELIM_CHAR = ',';
  static constexpr char DICT_CHAR = ':';

  static GameVersionConfigData CreateFromStr(std::string_view line);
  void SetValue(std::string_view key, std::string_view value);
  std::optional<std::string> GetValue(std::string_view key) const;
  // Nothing when neither a line nor a value ever came.
  void WriteToSW(std::string& writer) const;

 private:
  std::optional<std::vector<std::pair<std::string, std::string>>> _dataDict;
};

struct GameVersionList {
  std::optional<GameMajorVersion> majorVersion;
  EntryMap<GameResVerEntry> resources;
  EntryMap<GameUpdatePkgVerEntry> packages;
  GameVersionConfigData config;
};

class GameVersionEntryUtils {
 public:
  // Reads from the last line to the first, and the maps get that order. Of lines for one file the last of the text
  // counts, as a list grows by appending; of "#version" and "#config" the first.
  static GameVersionList LoadVersionsInfoFromStr(std::string_view text);
  // The resource lines alone, in the order of the text.
  static std::vector<GameResVerEntry> LoadResVersFromStr(std::string_view text);
};

}  // namespace update
