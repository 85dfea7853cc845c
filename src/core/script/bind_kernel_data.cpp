#include "core/kernel_data.h"
#include "core/script/bindings.h"
#include "core/script/script_paths.h"

namespace core {

using Font = engine::Ref<engine::Font>;

void BindKernelData(lua::Registry& r) {
  r.cls<KernelData>(paths::KernelData)
      .fn<&KernelData::GetKernelDataByKeys>("GetKernelDataByKeys")
      .fn<&KernelData::GetKernelDetailDataByKeys>("GetKernelDetailDataByKeys")
      .fn<&KernelData::ReleaseFontAsset>("ReleaseFontAsset")
      .prop<&KernelData::font, [](Font font) { KernelData::font() = font; }>("font")
      .prop<&KernelData::blod_font, [](Font font) { KernelData::blod_font() = font; }>("blod_font");
}

}  // namespace core
