#include "engine/scene/asset.h"
#include "engine/graphics/texture.h"
#include "net/bindings.h"
#include "net/http_request.h"

namespace net {

void BindHttpRequest(lua::Registry& r) {
  r.cls<HttpRequest>("Halvent.HalventEngine.Utils.HttpRequest")
      .fn<[](HttpRequest::Path url, HttpRequest::TextFinished finished) {
        return HttpRequest::GetEx(url, std::move(finished), {});
      }>("Get")
      .members<&HttpRequest::GetEx, &HttpRequest::Post, &HttpRequest::PostJson, &HttpRequest::GetTexture,
               &HttpRequest::GetData, &HttpRequest::GetDataByUrl, &HttpRequest::GetDataByUrl2,
               &HttpRequest::UploadBytes, &HttpRequest::CancelRequest>();
}

}  // namespace net
