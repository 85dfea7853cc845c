#include "core/kernel_data.h"
#include "core/script/bindings.h"
#include "core/script/script_paths.h"

namespace core {

void BindKernelData(lua::Registry& r) {
  r.cls<engine::Font>(paths::Font);
  r.cls<KernelData>(paths::KernelData)
      .fn<&KernelData::GetKernelDataByKeys>("GetKernelDataByKeys")
      .fn<&KernelData::GetKernelDetailDataByKeys>("GetKernelDetailDataByKeys")
      .fn<&KernelData::ReleaseFontAsset>("ReleaseFontAsset")
      .prop<&KernelData::font>("font")
      .prop<&KernelData::blod_font>("blod_font");
}

}  // namespace core
