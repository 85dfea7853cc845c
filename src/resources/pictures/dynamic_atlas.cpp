#include "resources/pictures/dynamic_atlas.h"

#include <algorithm>

#include "core/scene/shader_utils.h"
#include "engine/console.h"
#include "engine/graphics/gpu_device.h"
#include "engine/scene/game_object.h"

namespace resources {

using engine::Console;
using engine::Texture;

SpriteInfo::SpriteInfo(const Texture& atlas, int32_t index, const engine::Rect& area)
    : rectIndex(index), rect(area), sizeDelta{area.width, area.height} {
  const float width = float(atlas.Width()), height = float(atlas.Height());
  uvRect = {rect.x / width, rect.y / height, rect.width / width, rect.height / height};
}

void SpriteInfo::SetSpriteToRawImage(engine::RawImage* element, Texture* atlas, bool resizeImage) const {
  if (!element) return;
  element->texture = atlas;
  element->SetUvRect(uvRect);
  if (resizeImage) element->SetSize(sizeDelta);
}

void FreeAreaRecycleBin::AddFreeArea(const std::string& spriteId, const SpriteInfo& info) {
  const auto sameId = std::ranges::find(freeSpriteDic, spriteId, [](const auto& area) { return area.first; });
  if (sameId != freeSpriteDic.end()) {
    if (sameId->second.GetRectIndex() != info.GetRectIndex())
      Console::Error("vdm FreeAreaRecycleBin AddFreeArea ContainsKey repeat spriteId: " + spriteId);
    return;
  }
  const auto isSameArea = [&](const auto& area) { return area.second.GetRectIndex() == info.GetRectIndex(); };
  if (std::ranges::any_of(freeSpriteDic, isSameArea)) {
    Console::Error("vdm FreeAreaRecycleBin AddFreeArea not ContainsKey repeat RectIndex: " +
                   std::to_string(info.GetRectIndex()));
    return;
  }
  freeSpriteDic.emplace_back(spriteId, info);
}

bool FreeAreaRecycleBin::GetSuitableFreeArea(const std::string& spriteId, int32_t width, int32_t height,
                                             SpriteInfo& info) {
  const auto fits = [&](const auto& area) {
    return area.second.GetRect().width == float(width) && area.second.GetRect().height == float(height);
  };
  auto found =
      std::ranges::find_if(freeSpriteDic, [&](const auto& area) { return area.first == spriteId && fits(area); });
  if (found == freeSpriteDic.end()) found = std::ranges::find_if(freeSpriteDic, fits);
  if (found == freeSpriteDic.end()) {
    info = {};
    return false;
  }
  info = found->second;
  freeSpriteDic.erase(found);
  return true;
}

void SpriteRefStatic::AddRefInfo(const std::string& spriteId, const Element& element) {
  std::string& used = rImageUseSprite[element];
  if (used == spriteId) return;
  if (const auto old = spriteUseByRawImage.find(used); old != spriteUseByRawImage.end()) old->second.erase(element);
  spriteUseByRawImage[spriteId].insert(element);
  used = spriteId;
}

std::optional<std::string> SpriteRefStatic::RemoveRefInfo(const Element& element) {
  const auto used = element ? rImageUseSprite.find(element) : rImageUseSprite.end();
  if (used == rImageUseSprite.end()) return std::nullopt;
  std::string spriteId = std::move(used->second);
  rImageUseSprite.erase(used);
  spriteUseByRawImage[spriteId].erase(element);
  return spriteId;
}

int32_t SpriteRefStatic::GetSpriteRefCount(const std::string& spriteId) {
  const auto users = spriteUseByRawImage.find(spriteId);
  if (users == spriteUseByRawImage.end()) return 0;
  std::erase_if(users->second, [](const Element& element) { return !element; });
  return int32_t(users->second.size());
}

void SpriteRefStatic::ClearStatic() {
  rImageUseSprite.clear();
  spriteUseByRawImage.clear();
}

bool DynamicAtlas::Init(int32_t width, int32_t height, const std::string& name) {
  if (isInit) return true;
  if (!IsPowerOfTwo(width) || !IsPowerOfTwo(height) || !BlitMat()) return false;
  atlasWidth = width;
  atlasHeight = height;
  packer = std::make_unique<RectanglePacker>(width, height, padding);
  InitAtlasTexture(name);
  isInit = bool(atlasTexture);
  return isInit;
}

engine::RenderTarget* DynamicAtlas::AtlasTexture() {
  if (!atlasTexture) InitAtlasTexture({});
  return atlasTexture.Get();
}

engine::Material* DynamicAtlas::BlitMat() {
  if (blitMat) return blitMat.Get();
  if (!fillShader) fillShader = core::ShaderUtils::Find(FillShaderName);
  // The look-up may answer with its default instead, which would draw nothing of use.
  if (!fillShader || fillShader->Name() != FillShaderName) {
    fillShader = nullptr;
    Console::Error("vdm DynamicAtlas shader == null");
    return nullptr;
  }
  blitMat = &engine::Assets::Create<engine::Material>(FillShaderName, fillShader);
  return blitMat.Get();
}

void DynamicAtlas::InitAtlasTexture(const std::string& name) {
  engine::RenderTarget::ReleaseTemporary(atlasTexture.Get());
  atlasTexture = engine::RenderTarget::GetTemporary(atlasWidth, atlasHeight);
  if (!atlasTexture) return;
  if (!name.empty()) atlasTexture->SetName(name);
  engine::CommandBuffer commands("dynamic atlas");
  commands.SetRenderTarget(atlasTexture);
  commands.ClearRenderTarget(engine::ClearColor, {0, 0, 0, 1});
  engine::Part<engine::GpuDevice>().Execute(commands);
}

bool DynamicAtlas::InsertSprite(Texture* texture, int32_t insertWidth, int32_t insertHeight, std::string id) {
  if (!texture) return false;
  if (id.empty()) id = texture->Name();
  if (spriteInfoDict.contains(id)) return true;
  if (!isInit) return false;

  const auto side = [](int32_t wanted, int32_t own) { return wanted <= 0 || wanted >= own ? own : wanted; };
  const int32_t width = side(insertWidth, texture->Width()), height = side(insertHeight, texture->Height());
  SpriteInfo info;
  if (!_freeAreaRecycleBin.GetSuitableFreeArea(id, width, height, info)) {
    const int32_t index = packer->InsertRectangle(width, height);
    if (index < 0) return false;
    info = SpriteInfo(*AtlasTexture(), index, packer->GetRectangle(index).Rect());
  }
  CoverTexColorIntoAtlas(texture, int32_t(info.GetRect().x), int32_t(info.GetRect().y), width, height);
  spriteInfoDict.emplace(std::move(id), info);
  return true;
}

void DynamicAtlas::InsertSpriteBatch(Texture* texture) {
  if (texture) batchProcess.push_back(texture);
}

void DynamicAtlas::BatchProcessInsert() {
  auto textures = std::exchange(batchProcess, {});
  std::erase(textures, nullptr);
  std::ranges::stable_sort(textures, [](const auto& a, const auto& b) { return CompareTexAreaSize(*a, *b); });
  for (const auto& texture : textures) InsertSprite(texture.Get());
}

bool DynamicAtlas::GetSpriteInfo(const std::string& spriteId, SpriteInfo& info) const {
  const auto found = spriteInfoDict.find(spriteId);
  info = found == spriteInfoDict.end() ? SpriteInfo() : found->second;
  return found != spriteInfoDict.end();
}

bool DynamicAtlas::SetSpriteToRawImage(engine::RawImage* element, const std::string& spriteId, bool resizeImage) {
  SpriteInfo info;
  if (!element || spriteId.empty() || !GetSpriteInfo(spriteId, info)) return false;
  info.SetSpriteToRawImage(element, AtlasTexture(), resizeImage);
  refStatic.AddRefInfo(spriteId, element);
  return true;
}

void DynamicAtlas::RemoveSprite(engine::RawImage* element) {
  const auto spriteId = refStatic.RemoveRefInfo(element);
  if (!spriteId || refStatic.GetSpriteRefCount(*spriteId) > 0) return;
  const auto removed = spriteInfoDict.extract(*spriteId);
  if (removed.empty()) return;
  _freeAreaRecycleBin.AddFreeArea(*spriteId, removed.mapped());
  const engine::Rect& area = removed.mapped().GetRect();
  if (clearRemoveSpriteCol)
    CoverTexColorIntoAtlas(nullptr, int32_t(area.x), int32_t(area.y), int32_t(area.width), int32_t(area.height));
}

void DynamicAtlas::CoverTexColorIntoAtlas(const Texture* texture, int32_t x, int32_t y, int32_t width, int32_t height) {
  engine::RenderTarget* atlas = AtlasTexture();
  engine::Material* material = BlitMat();
  if (!atlas || !material) return;
  const float w = float(atlasWidth), h = float(atlasHeight);
  material->SetVector("_VertexRecalculate", {float(x) / w, float(x + width) / w, float(y) / h, float(y + height) / h});
  engine::CommandBuffer commands("dynamic atlas");
  commands.Blit(texture ? *texture : engine::BlackTexture(), atlas, material, 1);
  engine::Part<engine::GpuDevice>().Execute(commands);
}

bool DynamicAtlas::CompareTexAreaSize(const Texture& a, const Texture& b) {
  return int64_t(a.Width()) * a.Height() > int64_t(b.Width()) * b.Height();
}

void DynamicAtlas::Destroy() {
  batchProcess.clear();
  spriteInfoDict.clear();
  refStatic.ClearStatic();
  _freeAreaRecycleBin.Clear();
  engine::GameObject::DestroyNow(blitMat.Get());
  fillShader = nullptr;
  engine::RenderTarget::ReleaseTemporary(atlasTexture.Get());
  packer.reset();
  isInit = false;
}

}  // namespace resources
