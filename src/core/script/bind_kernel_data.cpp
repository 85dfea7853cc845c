#include "core/kernel_data.h"
#include "core/script/bindings.h"

namespace core {

using Font = engine::Ref<engine::Font>;

void BindKernelData(lua::Registry& r) {
  r.cls<KernelData>("GameEngine.Utils.KernelData")
      .members<&KernelData::GetKernelDataByKeys, &KernelData::GetKernelDetailDataByKeys,
               &KernelData::ReleaseFontAsset>()
      .prop<&KernelData::font, [](Font font) { KernelData::font() = font; }>("font")
      .prop<&KernelData::blod_font, [](Font font) { KernelData::blod_font() = font; }>("blod_font");
}

}  // namespace core
