#include "animation_fx_sound/bones/shell_instance_controller.h"

#include <algorithm>

#include "core/scene/scene_object_extensions.h"
#include "engine/console.h"
#include "engine/player.h"

namespace animation_fx_sound {

using engine::Assets;
using engine::GameObject;
using engine::Material;
using engine::Mesh;
using engine::Transform;
using engine::Vector3;

void ShellInstanceController::LayerHandle::Destroy() {
  GameObject::Destroy(furMat.Get());
  GameObject::Destroy(go.Get());
}

engine::Renderer* ShellInstanceController::Source() const {
  if (isSkinMeshRender) return originSMR.Get();
  return originMR.Get();
}

bool ShellInstanceController::InitRenderData() {
  if (!renderObject) return false;
  originSMR = isSkinMeshRender ? renderObject->GetComponent<engine::SkinnedMeshRenderer>() : nullptr;
  originMR = isSkinMeshRender ? nullptr : renderObject->GetComponent<engine::MeshRenderer>();
  originMF = isSkinMeshRender ? nullptr : renderObject->GetComponent<engine::MeshFilter>();
  if (!Source() || !Source()->SharedMaterial()) return false;
  if (isSkinMeshRender ? !originSMR->mesh : !originMF || !originMF->mesh) return false;
  currentMesh = isSkinMeshRender ? nullptr : originMF->mesh;
  if (disableWhenRun) renderObject->SetActive(false);
  return true;
}

void ShellInstanceController::OnDisable() {
  isInit = false;
  GameObject::Destroy(headMesh.Get());
  GameObject::Destroy(tailMesh.Get());
  for (const auto& mesh : std::exchange(middleMesh, {})) GameObject::Destroy(mesh.Get());
  for (LayerHandle& layer : std::exchange(furLayerHandleList, {})) layer.Destroy();
  headMesh = tailMesh = nullptr;
}

bool ShellInstanceController::CheckFurData() {
  const bool isPlain = originMF && originMR;
  const char* const fault = !renderObject                   ? "COntroller CheckFurData renderObject == null"
                            : !originSMR && !isPlain        ? "COntroller CheckFurData SMR MF MR == null"
                            : isSkinMeshRender && !originSMR ? "Controller CheckFurData SMR == null"
                            : !isSkinMeshRender && !isPlain ? "Controller CheckFurData MF MR == null"
                            : !Source()->SharedMaterial()   ? "Controller CheckFurData mat == null"
                                                            : nullptr;
  if (fault) engine::Console::Warning(std::string("vdm ShellInstance") + fault);
  layerCount = std::max(layerCount, 1);
  return !fault;
}

void ShellInstanceController::DrawLayer(int layer) {
  if (!CheckFurData()) return;
  if (isSkinMeshRender) {
    if (!headMesh) headMesh = &Assets::Create<Mesh>("head");
    originSMR->BakeMesh(*headMesh);
    if (furSwing) Swing();
  }
  const int shellCount = int(furLayerHandleList.size());
  for (int i = 0; i < layerCount; ++i) {
    if (i >= shellCount) {
      furLayerHandleList.push_back(MakeLayer(i));
    } else if (LayerHandle& shell = furLayerHandleList[size_t(i)]; shell.IsLost()) {
      shell.Destroy();
      shell = MakeLayer(i);
    }
  }
  for (int i = 0; i < shellCount; ++i) {
    LayerHandle& shell = furLayerHandleList[size_t(i)];
    if (shell.IsLost()) continue;  // one beyond the count
    const bool isVisible = layer < 0 ? i < layerCount : i == std::min(layer, layerCount - 1);
    if (shell.go->ActiveSelf() != isVisible) shell.go->SetActive(isVisible);
    if (isVisible) UpdateLayer(shell, i, shellCount);
  }
}

ShellInstanceController::LayerHandle ShellInstanceController::MakeLayer(int index) const {
  const std::string number = std::to_string(index);
  const Transform& model = renderObject->GetTransform();
  const engine::Renderer& source = *Source();
  GameObject& go = GameObject::Create("fur_layer" + number, model.Parent());
  go.SetLayer(renderObject->Layer());
  Transform& place = go.GetTransform();
  place.localPosition = model.localPosition;
  place.localRotation = model.localRotation;
  place.localScale = model.localScale;
  auto& renderer = go.AddComponent<engine::MeshRenderer>();
  renderer.shadowCastingMode = source.shadowCastingMode;
  renderer.receiveShadows = source.receiveShadows;
  return {&go, &renderer, &go.AddComponent<engine::MeshFilter>(),
          &Assets::Create<Material>("mat" + number, *source.SharedMaterial()), place.Rotation()};
}

void ShellInstanceController::UpdateLayer(LayerHandle& layer, int index, int shellCount) {
  static const engine::PropertyId Offset = "_LayerOffset";
  const engine::Renderer& source = *Source();
  const Material& original = *source.SharedMaterial();
  layer.furMat->properties = original.properties;
  layer.furMat->keywords = original.keywords;
  layer.furMat->renderQueue = original.Queue() + (renderqueueInc ? index : 0);
  layer.furMat->SetFloat(Offset, 1.0f / float(layerCount) * float(index));
  layer.mr->SetSharedMaterial(layer.furMat.Get());

  const Transform& model = renderObject->GetTransform();
  Transform& place = layer.go->GetTransform();
  if (isSkinMeshRender) {
    layer.mf->mesh = furSwing ? middleMesh[size_t(index)] : headMesh;
    place.localPosition = model.localPosition;
    place.localRotation = model.localRotation;
    // The model's size is in the baked points already.
    const Vector3 above = place.Parent() ? place.Parent()->LossyScale() : Vector3{1, 1, 1};
    const auto undo = [](float scale) { return scale == 0 ? 0 : 1 / scale; };
    place.localScale = {undo(above.x), undo(above.y), undo(above.z)};
  } else {
    layer.mf->mesh = currentMesh;
    if (furSwing) {
      const float lag = std::sqrt(float(shellCount - index) / float(shellCount));
      const float share = engine::Player::Current().clock.DeltaTime() * lag * 20 * furTenacity;
      layer.preRotation = Lerp(layer.preRotation, model.Rotation(), std::clamp(share, 0.0f, 1.0f));
      place.SetRotation(layer.preRotation);
    }
  }

  if (layer.go->Layer() != renderObject->Layer())
    core::SceneObjectExtensions::SetLayerRecursively(*layer.go, renderObject->Layer());
  layer.mr->sortingLayerName = source.sortingLayerName;
  layer.mr->sortingOrder = source.sortingOrder;
  layer.mr->rendererPriority = source.rendererPriority + index;
}

void ShellInstanceController::Swing() {
  const engine::Geometry& head = headMesh->Shape();
  // Another mesh may have taken the place of the first.
  if (!tailMesh) tailMesh = &Assets::Create<Mesh>("tail", head);
  else if (tailMesh->Shape().positions.size() != head.positions.size()) tailMesh->Edit() = head;
  std::vector<Vector3>& tail = tailMesh->Edit().positions;
  std::vector<Vector3> away = head.positions;
  const float share = std::clamp(furTenacity * engine::Player::Current().clock.DeltaTime() * 2, 0.0f, 1.0f);
  for (size_t i = 0; i < tail.size(); ++i) {
    away[i] = head.positions[i] - tail[i];
    tail[i] = tail[i] + away[i] * share;
  }
  for (size_t i = size_t(layerCount); i < middleMesh.size(); ++i) GameObject::Destroy(middleMesh[i].Get());
  middleMesh.resize(size_t(layerCount));
  for (size_t layer = 0; layer < middleMesh.size(); ++layer) {
    if (!middleMesh[layer]) middleMesh[layer] = &Assets::Create<Mesh>("middle");
    engine::Geometry& shape = middleMesh[layer]->Edit() = head;
    const float lag = std::sqrt(float(middleMesh.size() - layer) / float(middleMesh.size()));
    for (size_t i = 0; i < tail.size(); ++i) shape.positions[i] = tail[i] + away[i] * lag;
  }
}

}  // namespace animation_fx_sound
