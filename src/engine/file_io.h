// The two file operations on which everything that must survive a crash rests. They report by return value and never
// throw; `error` gets the system's words.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace engine {

std::optional<std::string> ReadFile(const std::filesystem::path& path, std::string* error = nullptr);

// Writes a temporary neighbour, syncs it and renames it over the old file: whoever reads, or comes after a crash,
// finds the whole old file or the whole new one.
bool ReplaceFile(const std::filesystem::path& path, std::string_view bytes, std::string* error = nullptr);

}  // namespace engine
