// The file operations on which everything that must survive a crash rests, and the one check of paths from outside.
// They report by return value and never throw; `error` gets the system's words.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace engine {

// No folder.
bool IsFile(const std::filesystem::path& path);

std::optional<std::string> ReadFile(const std::filesystem::path& path, std::string* error = nullptr);

// Writes a temporary neighbour, syncs it and renames it over the old file: whoever reads, or comes after a crash,
// finds the whole old file or the whole new one. The neighbour has one name, "a.txt.new" or the caller's, so that what
// a killed process leaves is written over by the next.
bool ReplaceFile(const std::filesystem::path& path, std::string_view bytes, std::string* error = nullptr);
bool ReplaceFileThrough(const std::filesystem::path& temporary, const std::filesystem::path& path,
                        std::string_view bytes, std::string* error = nullptr);

// Creates the file when it is missing; its folder must be there.
bool AppendFile(const std::filesystem::path& path, std::string_view bytes, std::string* error = nullptr);

// Whether a path out of a list, a script or an archive stays below the folder that it is joined to: relative, with "/"
// between its parts, none of them empty, "." or "..", and free of backslashes and control characters. Everything that
// writes, moves or deletes under the persistent root by a name from outside asks this first.
bool IsSafeRelativePath(std::string_view path);

}  // namespace engine
