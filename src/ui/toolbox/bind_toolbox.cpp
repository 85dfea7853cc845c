#include "core/script/script_paths.h"
#include "lua/any.h"
#include "ui/bindings.h"
#include "ui/toolbox/game_object_helper.h"
#include "ui/toolbox/ugui_tools.h"

namespace ui {

using engine::GameObject;
using engine::Object;
using engine::RectTransform;
using engine::Vector2;

void BindToolbox(lua::Registry& registry) {
  using T = UGUITools;
  registry.cls<engine::ComponentType>(core::paths::ComponentType).prop<&engine::ComponentType::name>("Name");
  registry.cls<T>(core::paths::UGUITools)
      .fn<&T::FindChild>("FindChild")
      .fn<&T::FindInChild>("FindInChild")
      .fn<&T::FindChildByName>("FindChildByName", false)
      .fn<&T::GetComponent>("GetComponent")
      .fn<&T::GetTypeFromAssembly>("GetTypeFromAssembly")
      .fn<&T::AddComponent>("AddComponent")
      .fn<[](GameObject* go, std::string_view typeName) { return T::AddMissingComponent(go, typeName); }>(
          "AddMissingComponent")
      .fn<&T::SetComponentAble>("SetComponentAble")
      .fn<[](const Object* object) { return !object; }>("IsNil")
      .fn<[](const lua::Any&) { return false; }>("IsNil")
      .fn<[](GameObject* parent) -> GameObject& { return T::AddChild(parent); }>("AddChild")
      .fn<[](GameObject* parent, bool undo) -> GameObject& { return T::AddChild(parent, undo); }>("AddChild")
      .fn<[](GameObject* parent, const GameObject* prefab) { return T::AddChild(parent, prefab); }>("AddChild")
      .fn<&T::SimpleClone>("SimpleClone")
      .fn<&T::Instantiate>("Instantiate")
      .fn<&T::SetTransformParent>("SetTransformParent")
      .fn<&T::SetTransformParentEx>("SetTransformParentEx")
      .fn<&T::Destroy>("Destroy")
      .fn<&T::SetLayer>("SetLayer")
      .fn<&T::SetLayerWithIgnore>("SetLayerWithIgnore")
      .fn<&T::SetSortingOrder>("SetSortingOrder")
      .fn<&T::RefreshLayerAndOrder>("RefreshLayerAndOrder")
      .fn<&T::RefreshSortingOrder>("RefreshSortingOrder")
      .fn<&T::SetParticleSystemsVelocity>("SetParticleSystemsVelocity")
      .fn<&T::PlayUIPaticle>("PlayUIPaticle")
      .fn<&T::TryToAdjustUGUIParticleScale>("TryToAdjustUGUIParticleScale")
      .fn<&T::GetSafeArea>("GetSafeArea")
      .fn<&T::ForceRebuildLayoutImmediate>("ForceRebuildLayoutImmediate")
      .fn<[](const RectTransform& rect) {
        const auto corners = T::GetWorldCorners(rect);
        return std::vector(corners.begin(), corners.end());
      }>("GetWorldCorners")
      .fn<&T::IsPointerOverUIObject>("IsPointerOverUIObject")
      .fn<&T::GetHitUIGo>("GetHitUIGo")
      .fn<[](Vector2 screenPosition, const lua::Table&) { return T::GetHitUIGo(screenPosition); }>("GetHitUIGo")
      .prop<&T::clipboard, &T::SetClipboard>("clipboard")
      .fn<&T::CheckTouchScreenKeyboardStatus>("CheckTouchScreenKeyboardStatus")
      .fn<&T::AddWebGLInputCom>("AddWebGLInputCom")
      .fn<&T::ShowSRDEBUGGER>("ShowSRDEBUGGER")
      .fn<&T::SetOpenRebuildFontTexEvent>("SetOpenRebuildFontTexEvent")
      .fn<&T::AllTextRebuildMesh>("AllTextRebuildMesh");

  using H = GameObjectHelper;
  registry.cls<H>(core::paths::GameObjectHelper)
      .fn<&H::localPosition>("localPosition")
      .fn<&H::position>("position")
      .fn<&H::localScale>("localScale")
      .fn<&H::eulerAngles>("eulerAngles")
      .fn<&H::localRotation>("localRotation")
      .fn<&H::localPositionC>("localPositionC")
      .fn<&H::positionC>("positionC")
      .fn<&H::anchoredPosition3D>("anchoredPosition3D")
      .fn<&H::rectTransformSize>("rectTransformSize");
}

}  // namespace ui
