#include "resources/bindings.h"
#include "resources/shader_mgr.h"
#include "resources/pictures/sprite_manager_ii.h"

namespace resources {

void BindSpritesAndShaders(lua::Registry& registry) {
  registry.cls<SpriteManagerII>("GameEngine.ResourcesNS.SpriteManagerII")
      .ctor<>()
      .prop<&SpriteManagerII::Instance>("Instance")
      .fn<&SpriteManagerII::LoadSprite>("LoadSprite", LoadPriority::High)
      .members<&SpriteManagerII::CancelLoadSprite, &SpriteManagerII::Update>()
      .fn<&SpriteManagerII::ClearFreeAtlas>("ClearFreeAtlas", false)
      .members<&SpriteManagerII::ClearCache, &SpriteManagerII::Clear, &SpriteManagerII::SetAtlasBasePath,
               &SpriteManagerII::SetMaxLoadNum>();

  registry.cls<ShaderMgr>("GameEngine.ResourcesNS.ShaderMgr")
      .prop<&ShaderMgr::instance>("instance")
      .members<&ShaderMgr::InitShaders, &ShaderMgr::Destroy>();
}

}  // namespace resources
