#include "engine/scene/component_type.h"
#include "resources/bindings.h"
#include "resources/pictures/raw_image_setter.h"

namespace resources {

void BindRawImageSetter(lua::Registry& registry) {
  registry.cls<RawImageSetter, engine::Component>()
      .members<&RawImageSetter::StartSet>()
      .fn<&RawImageSetter::AddSprite>("AddSprite", -1, -1, nullptr)
      .members<&RawImageSetter::RemoveSprite, &RawImageSetter::InitAtlas, &RawImageSetter::ClearAtlasResetRawImage,
               &RawImageSetter::atlasWidth, &RawImageSetter::atlasHeight, &RawImageSetter::batchSetRawImageList>();
}

}  // namespace resources
