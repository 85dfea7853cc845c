// Reads zip archives entry by entry. Nothing here holds a whole archive in memory; an archive moves between threads,
// but only one at a time uses it.
#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

struct zip;

namespace update {

// Everything throws std::runtime_error when the archive is damaged.
class ZipArchive {
 public:
  explicit ZipArchive(const std::string& file);

  // Hands the entry's bytes over piece by piece. False when there is no such entry.
  bool Read(const std::string& entryName, const std::function<void(std::string_view)>& take) const;

 private:
  std::unique_ptr<zip, void (*)(zip*)> _archive;
};

struct ZipArchiveExtensions {
  static constexpr size_t MaxTextSize = 256 << 20;
  // Without its byte-order mark. None when there is no such entry.
  static std::optional<std::string> GetEntryStrContent(const ZipArchive& zip, const std::string& entryName);
};

}  // namespace update
