// Puts files into a folder under names from outside, and leaves that folder by none of them: neither by the name itself
// nor by a link that lies on the way. New bytes go into a temporary file first; `Sync` makes sure of them before the
// move that makes them count. Any thread.
#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace update {

// Everything throws std::runtime_error when it fails.
class StoreFolder {
 public:
  class File {
   public:
    explicit File(int descriptor) : _descriptor(descriptor) {}
    File(File&& other) noexcept : _descriptor(std::exchange(other._descriptor, -1)) {}
    ~File();
    void Write(std::string_view bytes) const;
    int Descriptor() const { return _descriptor; }

   private:
    int _descriptor;
  };

  explicit StoreFolder(std::string root) : _root(std::move(root)) {}

  // Takes the place of an old one; makes the folders on the way.
  File Create(const std::string& path) const;
  void Move(const std::string& from, const std::string& to) const;
  // When there is one.
  void Delete(const std::string& path) const;
  // All that has been written so far, at once: that costs little more than one file by itself.
  void Sync() const;

 private:
  // Of the path's last folder; `path` keeps the name in it.
  File Open(std::string_view& path) const;
  std::string _root;
};

}  // namespace update
