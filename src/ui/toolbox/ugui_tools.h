// What scripts do with the scene and the user interface all day: find children, add components by name, sort, lay out,
// ask what lies under a finger. Misuse is logged and answered with nothing.
//
// Paths are names of children with slashes between them. Component types go by the names that content uses; the
// engine's own may stand behind "Engine.".
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/animation/animator.h"
#include "engine/animation/particle_system.h"
#include "engine/callback.h"
#include "engine/colliders/collider.h"
#include "engine/graphics/material.h"
#include "engine/graphics/render_target.h"
#include "engine/scene/game_object.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_data.h"
#include "engine/ui/font.h"
#include "engine/ui/layout.h"
#include "lua/value.h"

namespace ui {

class UGUITools {
 public:
  using Object = engine::Object;
  using GameObject = engine::GameObject;
  using Component = engine::Component;
  using Transform = engine::Transform;
  using RectTransform = engine::RectTransform;
  using Vector2 = engine::Vector2;
  using Vector3 = engine::Vector3;
  using Rect = engine::Rect;

  // --- Hierarchy

  static GameObject* FindChild(const GameObject* parent, std::string_view path);
  template <class T>
  static T* GetChildComponent(const GameObject* parent, std::string_view path) {
    const GameObject* child = FindChild(parent, path);
    return child ? child->GetComponent<T>() : nullptr;
  }
  static Component* FindInChild(std::string_view typeName, const GameObject* parent, std::string_view path);

  // Anywhere below; the first in the order of the hierarchy.
  static Transform* GetChildTransform(std::string_view childName, const Transform* parent);
  static GameObject* GetChildByName(std::string_view childName, const GameObject* parent);
  static Component* GetComponent(std::string_view typeName, std::string_view childName, const GameObject* parent);
  // Only the children themselves.
  static GameObject* FindChildByName(std::string_view childName, const GameObject* parent, bool needActive);

  static std::vector<Component*> FindComponentsInChild(std::string_view componentTypeName, const GameObject* go);
  template <class T>
  static T* FindInParents(const GameObject* go) { return go ? go->GetComponentInParent<T>() : nullptr; }
  static GameObject& GetRoot(const GameObject& go) { return go.GetTransform().Root().Owner(); }
  static bool IsChild(const Transform* parent, const Transform* child) {
    return parent && child && child->IsChildOf(*parent);
  }
  // From below the parent down to the child; from the root where it is no parent of the child.
  static std::string GetChildPath(const Transform* child, const Transform* parent);

  // --- Components

  // Null for an unknown one.
  static const engine::ComponentType* GetTypeFromAssembly(std::string_view typeName);
  static Component* AddComponent(GameObject* go, std::string_view typeName);
  static Component* AddMissingComponent(GameObject* go, std::string_view typeName);
  template <class T>
  static T& AddMissingComponent(GameObject& go) {
    T* found = go.GetComponent<T>();
    return found ? *found : go.AddComponent<T>();
  }
  static engine::SphereCollider& AddMissingSphereCollider(GameObject& go, float radius);
  static engine::Rigidbody& AddMissingRigidBody(GameObject& go, bool useGravity, bool isKinematic, float mass);
  static void SetComponentAble(const GameObject* go, std::string_view typeName, bool enabled);
  static bool GetActive(const Component* behaviour) { return behaviour && behaviour->IsActiveAndEnabled(); }

  // For people: without the engine's name before it.
  static std::string GetTypeName(const Object* object);
  static std::string GetFuncName(const Object* object, std::string_view method);

  // --- Making, moving and ending objects

  // With nothing turned or scaled, on its parent's layer.
  static GameObject& AddChild(GameObject* parent);
  static GameObject& AddChild(GameObject* parent, bool /*undo*/) { return AddChild(parent); }
  static GameObject* AddChild(GameObject* parent, const GameObject* prefab);
  static GameObject* SimpleClone(const GameObject* prefab);  // beside the original
  static GameObject* Instantiate(const GameObject* prefab, Transform* parent, bool reset);

  // Relative to the parent all stays as it is, or is reset.
  static void SetTransformParent(Transform& transform, Transform* parent, bool reset);
  static void SetTransformParentEx(Transform& transform, Transform* parent, float px, float py, float pz, float sx,
                                   float sy, float sz, float rx, float ry, float rz);
  // An object leaves its parent at once, and ends with the frame.
  static void Destroy(Object* object);

  // There is no editor to tell.
  static void RegisterUndo(const Object* /*object*/, std::string_view /*name*/) {}
  static void SetDirty(const Object* /*object*/) {}

  // --- Layers, order and particles; all below the object takes part, active or not

  static void SetLayer(GameObject& go, int32_t layer);
  static void SetLayerWithIgnore(GameObject& go, int32_t layer, int32_t ignoredLayer);
  static void SetChildLayer(const Transform& transform, int32_t layer);
  static void SetSortingOrder(const GameObject& go, int32_t order);
  static void RefreshSortingOrder(const GameObject& go, int32_t order) { SetSortingOrder(go, order); }
  static void RefreshLayerAndOrder(const GameObject& go, const std::string& sortingLayerName, int32_t order);

  // Active ones only.
  static void PlayParticleSystems(const GameObject& root);
  static void SetParticleSystemsVelocity(const GameObject& root, Vector3 velocity);
  static void PlayUIPaticle(const GameObject* go);
  // Particles on the user interface keep their shape on other screens than the one of the layouts.
  static void TryToAdjustUGUIParticleScale(const GameObject* go);

  // --- Rectangles and layout

  static Rect GetSafeArea();
  // Without a rectangle on the object these do nothing.
  static void SetRectTransformOffset(const GameObject& go, Vector2 offsetMin, Vector2 offsetMax);
  static void SetRectTransformAnchor(const GameObject& go, Vector2 anchorMin, Vector2 anchorMax);
  static void SetRectTransSize(const GameObject& go, int32_t width, int32_t height);
  // As high as its content wants, or as wide.
  static void SetRectSize(RectTransform& rect, bool fixedWidth);
  static void UpdateVerticalLayeroutGroup(const GameObject& go);
  static void ForceRebuildLayoutImmediate(RectTransform& rect) { engine::RebuildLayout(rect); }
  static void FitterSetLayoutVertical(const RectTransform& rect);
  // Lower left, upper left, upper right, lower right.
  static std::array<Vector3, 4> GetWorldCorners(const RectTransform& rect) { return rect.WorldCorners(); }
  static bool IsContainUI(const RectTransform* bigger, const RectTransform* smaller);
  // In pixels of the screen, measured against the object "MiddleLayer", which fills it. Without one: nothing.
  static Rect ConvertLocalRectToCanvas(const RectTransform& rect);

  // --- Under a finger or the mouse

  static bool IsPointerOverUIObject(const engine::Canvas& canvas, Vector2 screenPosition);
  // The topmost first; none where nothing is.
  static std::optional<std::vector<engine::RaycastResult>> GetHitUIGo(Vector2 screenPosition);
  // Moves the child there. (0, 0), and no move, when the camera doesn't see the parent there.
  static Vector2 MoveToMousePoint(GameObject& child, const GameObject& parent, const engine::Camera* uiCamera);
  static bool ContainMousePoint(const GameObject& go, const engine::Camera* uiCamera);
  // In degrees, against the clock.
  static float GetVector2SignedAngle(Vector2 from, Vector2 to);

  // --- Colours and the device

  // "#" and hexadecimal digits, or a name; all 0 for anything else.
  static engine::Color TryParseHtmlString(std::string_view text);
  static std::string TryToHtmlString(const engine::Color& color);
  static std::string clipboard();
  static void SetClipboard(std::string text);
  static void VibrateTheMobile();
  // Whether it is an input field whose keyboard is "Visible", "Done", "Canceled" or "LostFocus".
  static bool CheckTouchScreenKeyboardStatus(const Component* component, std::string_view status);
  static void AddWebGLInputCom(const Component* /*input*/) {}
  static void ShowSRDEBUGGER() {}

  // --- Pictures, films and fonts

  using TextureCallback = engine::Callback<void(engine::Texture*)>;
  using MovieCallback = engine::Callback<void(bool)>;

  // Pixels of the screen at the end of this frame. The callee owns the texture.
  static engine::RoutineHandle ScreenShot(Rect rect, TextureCallback callback);
  static void StopScreenShot(const engine::RoutineHandle& routine);
  static engine::Routine GetCapture(Rect rect, TextureCallback callback);
  // Over the whole screen, until a touch ends it.
  static void TryPlayMovie(std::string path, MovieCallback callback);
  static engine::Routine PlayMovie(std::string path, MovieCallback callback);

  // Scripts hear "RebuildForFont" with a font's name in the frame after its texture has changed.
  static void SetOpenRebuildFontTexEvent(bool open);
  static void RebuildForFontEvent(engine::Font& font);
  static void AllTextRebuildMesh(const GameObject& root);

  static void InitRenderTexture(engine::RenderTarget& texture);
  // What is no material in the table is none in the list.
  static const std::vector<engine::Ref<engine::Material>>& SetMatArray(
      std::vector<engine::Ref<engine::Material>>& materials, const lua::Table& table);
  // In seconds; 0 for a clip that it doesn't have.
  static float GetCurAnimationClipLength(const engine::Animator* animator, std::string_view clipName);
  // x1, y1, x2, y2 ...
  static void SetUILineRendererPoints(engine::LineRenderer& line, const lua::Table& numbers);
};

}  // namespace ui
