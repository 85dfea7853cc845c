#include "core/script/script_paths.h"
#include "engine/asset.h"
#include "engine/graphics/texture.h"
#include "net/bindings.h"
#include "net/http_request.h"

namespace net {

void BindHttpRequest(lua::Registry& r) {
  r.cls<engine::RoutineHandle>(core::paths::Routine);
  r.cls<engine::HttpRequest>(core::paths::WebRequest);
  r.cls<HttpRequest>("Halvent.HalventEngine.Utils.HttpRequest")
      .fn<[](HttpRequest::Path url, HttpRequest::TextFinished finished) {
        return HttpRequest::GetEx(url, std::move(finished), {});
      }>("Get")
      .fn<&HttpRequest::GetEx>("GetEx")
      .fn<&HttpRequest::Post>("Post")
      .fn<&HttpRequest::PostJson>("PostJson")
      .fn<&HttpRequest::GetTexture>("GetTexture")
      .fn<&HttpRequest::GetData>("GetData")
      .fn<&HttpRequest::GetDataByUrl>("GetDataByUrl")
      .fn<&HttpRequest::GetDataByUrl2>("GetDataByUrl2")
      .fn<&HttpRequest::UploadBytes>("UploadBytes")
      .fn<&HttpRequest::CancelRequest>("CancelRequest");
}

}  // namespace net
