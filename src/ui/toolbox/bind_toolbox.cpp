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
  registry.cls<T>("GameEngine.Utils.UGUITools")
      .members<&T::FindChild, &T::FindInChild>()
      .fn<&T::FindChildByName>("FindChildByName", false)
      .members<&T::GetComponent, &T::GetTypeFromAssembly, &T::AddComponent>()
      .fn<[](GameObject* go, std::string_view typeName) { return T::AddMissingComponent(go, typeName); }>(
          "AddMissingComponent")
      .members<&T::SetComponentAble>()
      .fn<[](const Object* object) { return !object; }>("IsNil")
      .fn<[](const lua::Any&) { return false; }>("IsNil")
      .fn<[](GameObject* parent) -> GameObject& { return T::AddChild(parent); }>("AddChild")
      .fn<[](GameObject* parent, bool undo) -> GameObject& { return T::AddChild(parent, undo); }>("AddChild")
      .fn<[](GameObject* parent, const GameObject* prefab) { return T::AddChild(parent, prefab); }>("AddChild")
      .members<&T::SimpleClone, &T::Instantiate, &T::SetTransformParent, &T::SetTransformParentEx, &T::Destroy,
               &T::SetLayer, &T::SetLayerWithIgnore, &T::SetSortingOrder, &T::RefreshLayerAndOrder,
               &T::RefreshSortingOrder, &T::SetParticleSystemsVelocity, &T::PlayUIPaticle,
               &T::TryToAdjustUGUIParticleScale, &T::GetSafeArea, &T::ForceRebuildLayoutImmediate>()
      .fn<[](const RectTransform& rect) {
        const auto corners = T::GetWorldCorners(rect);
        return std::vector(corners.begin(), corners.end());
      }>("GetWorldCorners")
      .members<&T::IsPointerOverUIObject, &T::GetHitUIGo>()
      .fn<[](Vector2 screenPosition, const lua::Table&) { return T::GetHitUIGo(screenPosition); }>("GetHitUIGo")
      .prop<&T::clipboard, &T::SetClipboard>("clipboard")
      .members<&T::CheckTouchScreenKeyboardStatus, &T::AddWebGLInputCom, &T::ShowSRDEBUGGER,
               &T::SetOpenRebuildFontTexEvent, &T::AllTextRebuildMesh>();

  using H = GameObjectHelper;
  registry.cls<H>("GameEngine.Utils.GameObjectHelper")
      .members<&H::localPosition, &H::position, &H::localScale, &H::eulerAngles, &H::localRotation, &H::localPositionC,
               &H::positionC, &H::anchoredPosition3D, &H::rectTransformSize>();
}

}  // namespace ui
