#include "resources/bindings.h"
#include "resources/shader_mgr.h"
#include "resources/sprite_manager_ii.h"

namespace resources {

void BindSpritesAndShaders(lua::Registry& registry) {
  registry.cls<SpriteManagerII>("GameEngine.ResourcesNS.SpriteManagerII")
      .ctor<>()
      .prop<&SpriteManagerII::Instance>("Instance")
      .fn<&SpriteManagerII::LoadSprite>("LoadSprite", LoadPriority::High)
      .fn<&SpriteManagerII::CancelLoadSprite>("CancelLoadSprite")
      .fn<&SpriteManagerII::Update>("Update")
      .fn<&SpriteManagerII::ClearFreeAtlas>("ClearFreeAtlas", false)
      .fn<&SpriteManagerII::ClearCache>("ClearCache")
      .fn<&SpriteManagerII::Clear>("Clear")
      .fn<&SpriteManagerII::SetAtlasBasePath>("SetAtlasBasePath")
      .fn<&SpriteManagerII::SetMaxLoadNum>("SetMaxLoadNum");

  registry.cls<ShaderMgr>("GameEngine.ResourcesNS.ShaderMgr")
      .prop<&ShaderMgr::instance>("instance")
      .fn<&ShaderMgr::InitShaders>("InitShaders")
      .fn<&ShaderMgr::Destroy>("Destroy");
}

}  // namespace resources
