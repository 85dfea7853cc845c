#include "update/simple_downloader.h"

#include "core/game_logger.h"

namespace update {

using core::GameLogger;

std::string SimpleDownloader::UVRFileUrl(std::string_view url, std::string_view md5, int32_t svn) {
  std::string filled(url);
  try {
    filled = core::Format(url, md5);
  } catch (const core::FormatError& error) {
    GameLogger::Error("UVRFileUrl op({0}/{1}/{2}) error({3})", url, md5, svn, error);
    return filled;
  }
  return UVRFileUrl(filled, svn);
}

std::string SimpleDownloader::UVRFileUrl(std::string_view url, int32_t svn) {
  std::string versioned(url);
  if (url.empty()) {
    GameLogger::Error("SimpleDownloader url is empty");
    return versioned;
  }
  const std::string number = "_" + std::to_string(svn);
  const size_t dot = url.rfind('.'), slash = url.find_last_of("/\\");
  if (dot == url.npos || dot == 0 || (slash != url.npos && slash > dot)) {
    GameLogger::Warning("SimpleDownloader url not have ext({0})", url);
    return versioned + number;
  }
  if (slash == url.npos || slash == 0) GameLogger::Warning("SimpleDownloader url not have slash({0})", url);
  return versioned.insert(dot, number);
}

std::string SimpleDownloader::EscapeUri(std::string_view url) {
  constexpr std::string_view digits = "0123456789ABCDEF", marks = "-._~:/?#[]@!$&'()*+,;=";
  std::string escaped;
  for (const char c : url) {
    const auto byte = static_cast<unsigned char>(c);
    const bool plain = (c >= '0' && c <= '9') || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || marks.find(c) != marks.npos;
    if (plain) escaped += c;
    else escaped += {'%', digits[byte >> 4], digits[byte & 15]};
  }
  return escaped;
}

}  // namespace update
