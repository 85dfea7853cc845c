// What the queued loads hand out: one loaded thing, counted, with a content as rich as somebody asked for. From the
// same bundle the content can be set anew when a richer one is wanted later.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/object.h"

namespace resources {

// A higher number is a richer content.
enum class RIContentType : int32_t {
  RICT_AB_SETERROR = -1,
  RICT_UNDEFINE = 0,
  RICT_RESOBJ = 1,               // one built-in resource
  RICT_RESOBJLIST = 2,           // all built-in resources below a path
  RICT_AB = 3,                   // a bundle
  RICT_AB_RESOBJ = 4,            // a bundle's main asset
  RICT_AB_ASYNC_RESOBJ = 5,      // the same, loaded over some frames
  RICT_AB_RESOBJLIST = 6,        // all assets of a bundle
  RICT_AB_ASYNC_RESOBJLIST = 7,  // the same, loaded over some frames
};

class BaseContent : public std::enable_shared_from_this<BaseContent> {
 public:
  using BasicResSetFinished = std::function<void(bool success)>;

  // Null for a type that has no content.
  static std::shared_ptr<BaseContent> Create(RIContentType type);
  virtual ~BaseContent() = default;

  // Takes the loaded object over; `finished` may run inside the call.
  virtual void BasicResSet(const std::string& path, engine::Object* resource, BasicResSetFinished finished) = 0;
  // Frees what it holds.
  virtual void Destroy() = 0;
  // Another content takes over its basic resource.
  virtual void UpdateStop() {}

  RIContentType contentType() const { return _contentType; }
  engine::Object* basicRes() const { return _basicRes.Get(); }
  virtual std::vector<engine::Ref<engine::Object>> Assets() const { return {_basicRes}; }

  // Frees an asset. Scene objects and components belong to their scene and stay.
  static void UnloadUObj(engine::Object* object);

 protected:
  explicit BaseContent(RIContentType type) : _contentType(type) {}
  engine::Ref<engine::Object> _basicRes;

 private:
  const RIContentType _contentType;
};

class ResItem;

struct ResSetParam {
  std::shared_ptr<ResItem> resItem;  // none when it failed
  std::string resPath;
  RIContentType ricType = RIContentType::RICT_UNDEFINE;
  bool isUpRICTypeLoad = false;  // a loaded item gets a richer content
};

class ResItem {
 public:
  using ResSetFinished = std::function<void(const ResSetParam&)>;

  // These three go for the items that this one depends on as well.
  void AddRef();
  void ReleaseRef();
  void UpdateRequestTime();

  void ResSet(engine::Object* object, ResSetParam param, ResSetFinished finished);
  void Destroy();

  int32_t refCount() const { return _refCount; }
  float requestTime() const { return _requestTime; }
  engine::Object* basicRes() const { return _content ? _content->basicRes() : nullptr; }
  RIContentType GetContentType() const;
  // The assets, or the bundle, that were asked for.
  std::vector<engine::Ref<engine::Object>> Assets() const;

 private:
  friend struct LoadTaskFeed;
  int32_t _refCount = 0;
  float _requestTime = 0;
  std::vector<std::shared_ptr<ResItem>> _dependedResItems;
  std::shared_ptr<BaseContent> _content;
};

}  // namespace resources
