// A file of named assets, in order; by custom the last one is its main asset. Opening reads the list and nothing
// else, and each asset is read when it is asked for. An open bundle is an object of the player: hold it by Ref, end it
// with `Unload`.
//
// Bundles come from the network: a missing, damaged or foreign file opens as none, a damaged asset loads as none, and
// neither says a word; only a prefab's unknown component types give error lines. The file of an open bundle may be
// replaced or deleted: the bundle keeps the old one.
//
// File: "bundle", line feed, "1"; u32 length of the list, the list, the content. All numbers are little-endian. The
// list is JSON, its places and lengths count from the start of the content:
//   {"id": "ui/login", "assets": [{"name": "logo", "kind": "texture", "fields": [0, 42], "data": [42, 4096]}]}
// `fields` is the JSON object of the asset's fields. A reference in there names an asset, and its bundle when it is
// another: {"bundle": "ui/common", "asset": "logo", "kind": "texture"}.
#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/async_operation.h"
#include "engine/engine_fwd.h"
#include "engine/scene/asset.h"

namespace engine {

// Ends in a later frame; then `bundle` is set, or missing for a file that is no bundle. Whoever keeps the bundle takes
// it: else it closes with the request, as when the routine that waited has ended.
class BundleRequest : public AsyncOperation {
 public:
  ~BundleRequest() override;
  AssetBundle* Take();

  Ref<AssetBundle> bundle;

 private:
  bool _isTaken = false;
};

// Ends in a later frame; then `assets` has what was found, and `asset` the first of it.
class AssetRequest : public AsyncOperation {
 public:
  Ref<Object> asset;
  std::vector<Ref<Object>> assets;
};

class AssetBundle : public NamedObject {
 public:
  static constexpr std::string_view Magic = "bundle\n1";

  // Null when the file is missing or no bundle. A file opened twice is two bundles, each with assets of its own.
  static AssetBundle* Open(const std::filesystem::path& file);
  static AssetBundle* OpenBytes(std::string bytes);
  static std::shared_ptr<BundleRequest> OpenAsync(std::filesystem::path file);
  static std::shared_ptr<BundleRequest> OpenBytesAsync(std::string bytes);

  const std::string& Id() const { return _id; }
  const std::vector<std::string>& AssetNames() const { return _names; }
  bool Contains(std::string_view name) const { return _byName.contains(name); }

  // Null when there is no such asset. Prefabs come as their root GameObject. Several assets may share a name: with a
  // type, the first one of that type is taken. Asked again, the bundle gives the same object, as long as that lives.
  template <class T = Object>
  T* Load(std::string_view name) { return dynamic_cast<T*>(Load(name, Is<T>)); }
  template <class T = Object>
  std::vector<T*> LoadAll() {
    std::vector<T*> found;
    for (Object* asset : LoadAll(Is<T>)) found.push_back(dynamic_cast<T*>(asset));
    return found;
  }
  template <class T = Object>
  std::shared_ptr<AssetRequest> LoadAsync(std::string name) { return LoadAsync(std::move(name), Is<T>); }
  template <class T = Object>
  std::shared_ptr<AssetRequest> LoadAllAsync() { return LoadAllAsync(Is<T>); }

  // The same for callers that know the wanted type only at run time.
  using Filter = bool (*)(const Object*);
  Object* Load(std::string_view name, Filter wanted);
  std::vector<Object*> LoadAll(Filter wanted);
  std::shared_ptr<AssetRequest> LoadAsync(std::string name, Filter wanted);
  std::shared_ptr<AssetRequest> LoadAllAsync(Filter wanted);

  // Closes the bundle: every Ref to it reads as missing. What it has loaded lives on, or is destroyed with it.
  void Unload(bool withObjects);

 private:
  friend class Assets;
  // Small files are kept in memory. A large one stays open and is read piece by piece, not mapped: touching a map costs
  // more than reading a small asset, and a file that somebody cuts short would end the process.
  class File {
   public:
    File() = default;
    explicit File(const std::filesystem::path& path);
    explicit File(std::string bytes) : _start(Blob::Of(std::move(bytes))), _size(_start.bytes.size()) {}
    File(File&& other) noexcept;
    File& operator=(File other) noexcept;
    ~File();
    uint64_t Size() const { return _size; }
    // None when the file doesn't hold so much, or no longer does.
    std::optional<Blob> Read(uint64_t offset, uint64_t size) const;

   private:
    Blob _start;
    uint64_t _size = 0;
    int _descriptor = -1;  // when there is more than `_start`
  };
  struct Range { uint64_t offset, size; };
  struct Entry {
    std::string kind;
    Range fields, data;
    AnyRef served;  // once loaded
    bool damaged = false;
  };
  struct Loading;
  class References;

  template <class T> static bool Is(const Object* object) { return dynamic_cast<const T*>(object) != nullptr; }
  static AssetBundle* Open(File file);
  bool ReadList();
  Object* LoadEntry(size_t index);
  // The asset without its fields, which `LoadEntry` fills in later: so a long chain of references needs no deep stack.
  Object* Begin(size_t index, std::vector<Loading>& loading);

  std::string _id;
  File _file;
  std::vector<std::string> _names;
  std::vector<Entry> _entries;  // in the order of `_names`
  std::multimap<std::string_view, size_t> _byName;
};

}  // namespace engine
