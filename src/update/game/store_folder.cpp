#include "update/game/store_folder.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>

#include "engine/file_io.h"

namespace update {

namespace {

void Check(bool isGood, std::string_view what) {
  if (!isGood) throw std::system_error(errno, std::generic_category(), std::string(what));
}

}  // namespace

StoreFolder::File::~File() {
  if (_descriptor >= 0) ::close(_descriptor);
}

void StoreFolder::File::Write(std::string_view bytes) const {
  while (!bytes.empty()) {
    const ssize_t written = ::write(_descriptor, bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    Check(written >= 0, "write");
    bytes.remove_prefix(size_t(written));
  }
}

StoreFolder::File StoreFolder::Open(std::string_view& path) const {
  if (!engine::IsSafeRelativePath(path))
    throw std::runtime_error("the path leads out of its folder: " + std::string(path));
  constexpr int folderFlags = O_RDONLY | O_DIRECTORY | O_CLOEXEC;
  int folder = ::open(_root.c_str(), folderFlags);
  Check(folder >= 0, _root);
  for (size_t slash; (slash = path.find('/')) != path.npos; path.remove_prefix(slash + 1)) {
    const File parent(folder);
    const std::string name(path.substr(0, slash));
    Check(::mkdirat(folder, name.c_str(), 0755) == 0 || errno == EEXIST, name);
    folder = ::openat(parent.Descriptor(), name.c_str(), folderFlags | O_NOFOLLOW);
    Check(folder >= 0, name);
  }
  return File(folder);
}

StoreFolder::File StoreFolder::Create(const std::string& path) const {
  Delete(path);
  std::string_view name = path;
  const File folder = Open(name);
  File file(::openat(folder.Descriptor(), name.data(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0644));
  Check(file.Descriptor() >= 0, path);
  return file;
}

void StoreFolder::Move(const std::string& from, const std::string& to) const {
  std::string_view name = from, newName = to;
  const File folder = Open(name), newFolder = Open(newName);
  Check(::renameat(folder.Descriptor(), name.data(), newFolder.Descriptor(), newName.data()) == 0, to);
}

void StoreFolder::Delete(const std::string& path) const {
  std::string_view name = path;
  const File folder = Open(name);
  Check(::unlinkat(folder.Descriptor(), name.data(), 0) == 0 || errno == ENOENT, path);
}

void StoreFolder::Sync() const {
  const File folder(::open(_root.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  Check(folder.Descriptor() >= 0 && ::syncfs(folder.Descriptor()) == 0, _root);
}

}  // namespace update
