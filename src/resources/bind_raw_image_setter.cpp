#include "core/script/script_paths.h"
#include "engine/component_type.h"
#include "resources/bindings.h"
#include "resources/raw_image_setter.h"

namespace resources {

void BindRawImageSetter(lua::Registry& registry) {
  registry.cls<RawImageSetter, engine::Component>(core::paths::RawImageSetter)
      .fn<&RawImageSetter::StartSet>("StartSet")
      .fn<&RawImageSetter::AddSprite>("AddSprite", -1, -1, nullptr)
      .fn<&RawImageSetter::RemoveSprite>("RemoveSprite")
      .fn<&RawImageSetter::InitAtlas>("InitAtlas")
      .fn<&RawImageSetter::ClearAtlasResetRawImage>("ClearAtlasResetRawImage")
      .prop<&RawImageSetter::atlasWidth>("atlasWidth")
      .prop<&RawImageSetter::atlasHeight>("atlasHeight")
      .prop<&RawImageSetter::batchSetRawImageList>("batchSetRawImageList");
}

}  // namespace resources
