#include "update/game/zip_archive.h"

#include <array>
#include <stdexcept>
#include <zip.h>

namespace update {

ZipArchive::ZipArchive(const std::string& file) : _archive(nullptr, &zip_discard) {
  int code = 0;
  _archive.reset(zip_open(file.c_str(), ZIP_RDONLY, &code));
  if (_archive) return;
  zip_error_t error;
  zip_error_init_with_code(&error, code);
  const std::string reason = zip_error_strerror(&error);
  zip_error_fini(&error);
  throw std::runtime_error(reason);
}

bool ZipArchive::Read(const std::string& entryName, const std::function<void(std::string_view)>& take) const {
  const zip_int64_t index = zip_name_locate(_archive.get(), entryName.c_str(), ZIP_FL_ENC_GUESS);
  if (index < 0) return false;
  const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> entry(zip_fopen_index(_archive.get(), zip_uint64_t(index), 0),
                                                                &zip_fclose);
  if (!entry) throw std::runtime_error(zip_strerror(_archive.get()));
  std::array<char, 64 * 1024> piece;
  for (;;) {
    const zip_int64_t count = zip_fread(entry.get(), piece.data(), piece.size());
    if (count < 0) throw std::runtime_error(zip_file_strerror(entry.get()));
    if (count == 0) return true;
    take({piece.data(), size_t(count)});
  }
}

std::optional<std::string> ZipArchiveExtensions::GetEntryStrContent(const ZipArchive& zip,
                                                                    const std::string& entryName) {
  std::string text;
  const bool isThere = zip.Read(entryName, [&](std::string_view piece) {
    if (text.size() + piece.size() > MaxTextSize) throw std::runtime_error("the text is too long");
    text += piece;
  });
  if (!isThere) return std::nullopt;
  if (text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3);
  return text;
}

}  // namespace update
