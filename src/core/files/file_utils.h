// The one way in which the system and its scripts touch files. No operation raises a file-system error: each logs one
// line and gives a neutral result (false, nothing, 0, an empty list). No operation locks; nobody writes one path from
// two threads.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/files/text_encoding.h"
#include "engine/graphics/texture.h"

namespace engine {
class Texture;
}

namespace core {

class FileUtils {
 public:
  using Path = const std::string&;

  static constexpr TextEncoding DEFAULT_ENCODING = TextEncoding::UTF8;
  static constexpr int32_t DELETE_WAITTIME = 10;     // milliseconds between two looks at a folder being deleted
  static constexpr int32_t DELETE_WAITTIMES = 1000;  // looks at most

  static bool IsDirExists(Path path);
  static bool IsFileExists(Path path);
  static std::optional<std::string> GetFileDir(Path path);
  static int64_t GetFileSize(Path path);  // 0 when there is none
  static std::optional<std::string> GenFileMD5(Path path);

  static std::optional<std::string> ReadTxtFromFile(Path path);  // without its byte-order mark
  static std::optional<std::string> ReadBinFromFile(Path path);
  // For files that somebody may hold open, such as the live log. Bytes: none for an empty file.
  static std::optional<std::string> ReadTxtFromShareRWFile(Path path);
  static std::optional<std::string> ReadBinFromShareRWFile(Path path);

  // Writing anew creates the folder and replaces an old file in one step: a crash leaves the old one or the new one.
  static bool CreateTxtFile(Path path, std::string_view text);
  static bool CreateTxtFile(Path path, const std::vector<std::string>& lines);
  static bool CreateBinFile(Path path, std::string_view bytes);
  static bool AppendTextFile(Path path, std::string_view text);
  static bool AppendBinFile(Path path, std::string_view bytes);
  // The destination must not exist.
  static bool MoveFile(Path source, Path destination);
  static bool CopyFile(Path source, Path destination);
  static bool DeleteFile(Path path);

  static bool CreateDir(Path path);
  // `isSync` waits until the folder is gone, for up to ten seconds.
  static bool DeleteDir(Path path, bool isSync);
  static bool ClearDir(Path path);

  // Texts that scripts store out of plain sight. These two throw std::invalid_argument for an empty key, and reading
  // also for a file that can't be read.
  static bool CreateXorFile(Path path, std::string_view text, std::string_view key);
  static std::string ReadXorFile(Path path, std::string_view key);

  // Names below `rootPath` that match a pattern of "*" and "?": "a.txt", "/sub/b.txt". `sub_root` is for the recursion.
  // The answer is one shared list, emptied by the next call; one thread at a time.
  static const std::vector<std::string>& ListDir(Path rootPath, bool recursive, std::string_view pattern = "*",
                                                 const std::string& sub_root = {});

  // The same operations under the names that say what all of them do.
  static bool DeleteFileWithoutLock(Path path) { return DeleteFile(path); }
  static bool DeleteDirWithoutLock(Path path, bool isSync) { return DeleteDir(path, isSync); }
  static bool ClearDirWithoutLock(Path path) { return ClearDir(path); }
  static bool CreateTxtFileWithoutLock(Path path, std::string_view text) { return CreateTxtFile(path, text); }
  static bool CreateTxtFileWithoutLock(Path path, const std::vector<std::string>& lines) {
    return CreateTxtFile(path, lines);
  }
  static bool CreateBinFileWithoutLock(Path path, std::string_view bytes) { return CreateBinFile(path, bytes); }
  static bool MoveFileWithoutLock(Path source, Path destination) { return MoveFile(source, destination); }
  static std::optional<std::string> GenFileMD5WithoutLock(Path path) { return GenFileMD5(path); }
  static bool AppendBinFileWithoutLock(Path path, std::string_view bytes) { return AppendBinFile(path, bytes); }
  static bool AppendTextFileWithoutLock(Path path, std::string_view text) { return AppendTextFile(path, text); }

 private:
  inline static std::vector<std::string> _list;
};

class FileUtils_ex {
 public:
  // The scripts' cache folder.
  static std::string cachePath();

  // Full paths, sorted. An `option` above 0 searches the folders below too.
  static std::vector<std::string> GetFiles(const std::string& path);
  static std::vector<std::string> GetFiles(const std::string& path, std::string_view pattern, int32_t option = 0);
  static std::string GetFileName(const std::string& path);

  // Pictures as files and as Base64 text. Type 1 is JPEG, 2 is PNG; for any other the answer is false or empty.
  // A picture that can't be read or decoded is false and null.
  static bool GetTextureFromFile(const std::string& path, engine::Texture*& texture);
  // Below the cache folder, which folder and name must not leave. `path` is set in every case. `SaveImage` takes plain
  // readable textures only, `SaveTexture` any.
  static bool SaveImage(const engine::Texture& texture, std::string_view folder, std::string_view name, int32_t type,
                        std::string& path);
  static bool SaveTexture(const engine::Texture& texture, std::string_view folder, std::string_view name, int32_t type,
                          std::string& path);
  static bool SaveTextureToCustomPath(const engine::Texture& texture, const std::string& path, int32_t type,
                                      int32_t quality = 80);
  static std::string ConvertTexture2DToString(const engine::Texture& texture, int32_t type);
  static std::string ConvertTextureToString(const engine::Texture& texture, int32_t type);
  // Stays 256 x 256 and empty when the text is no picture.
  static engine::Texture* ConvertStringToTexture2D(std::string_view base64);
};

}  // namespace core
