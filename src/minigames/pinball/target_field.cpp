#include "minigames/pinball/target_field.h"

#include <algorithm>
#include <limits>
#include <random>

#include "core/primitive_extensions.h"
#include "engine/colliders/physics_2d.h"
#include "engine/console.h"
#include "minigames/pinball/field.h"
#include "minigames/pinball/pin_ball_game_controller.h"
#include "minigames/pinball/pin_ball_game_prop_trigger.h"
#include "minigames/pinball/pin_ball_game_shape.h"
#include "ui/toolbox/ugui_tools.h"

namespace minigames {

using engine::GameObject;
using engine::Vector3;

void PinBallTargetField::CacheShapeTemplates() {
  _shapeTemplates.clear();
  _shapeTemplateByName.clear();
  const engine::Transform& pool = *_game.ShapePool();
  for (int i = 0; i < pool.ChildCount(); ++i) {
    GameObject& child = pool.GetChild(i)->Owner();
    _shapeTemplateByName[child.Name()] = &child;
    if (!core::PrimitiveExtensions::Parse<int32_t>(child.Name())) _shapeTemplates.push_back(&child);
  }
  HideTemplates();
}

void PinBallTargetField::HideTemplates() const {
  for (const auto& [name, shape] : _shapeTemplateByName)
    if (shape) shape->SetActive(false);
}

const GameObject* PinBallTargetField::PickTemplate(int32_t propId) const {
  const char* key = propId == 7011004   ? "triangle"
                    : propId == 7011005 ? "square"
                    : propId == 7011006 ? "pentagon"
                                        : "circle";
  for (const auto& shape : _shapeTemplates)
    if (shape && PinBallGameShape::IsNamedAfter(shape->Name(), key)) return shape.Get();
  static std::minstd_rand random{std::random_device{}()};
  return _shapeTemplates[random() % _shapeTemplates.size()].Get();
}

template <class Data>
GameObject& PinBallTargetField::Spawn(const GameObject& original, const Data& data, int order) {
  GameObject& object = _game.Spawn(original, *_game.ShapePool());
  engine::Transform& place = object.GetTransform();
  place.localPosition = {PinBallField::Ux(data.x), PinBallField::Uy(data.y), 0};
  place.SetLocalEulerAngles({0, 0, data.angle});
  if (data.w > 0) place.localScale.x *= data.w / PinBallField::ShapeBaseSizePixels;
  if (data.h > 0) place.localScale.y *= data.h / PinBallField::ShapeBaseSizePixels;
  for (auto* renderer : object.GetComponentsInChildren<engine::Renderer>(true))
    _game.Display().ApplySorting(*renderer, order);
  object.SetActive(true);
  return object;
}

void PinBallTargetField::SpawnUnitsFromData(const std::vector<UnitData>& units) {
  std::erase_if(_shapeTemplates, [](const auto& shape) { return !shape; });
  if (_shapeTemplates.empty() || !_game.ShapePool()) return;
  for (const UnitData& unit : units) {
    GameObject& object = Spawn(*PickTemplate(unit.prop_id), unit, 2);
    ui::UGUITools::AddMissingComponent<engine::Rigidbody2D>(object).bodyType = engine::Rigidbody2D::BodyType::Kinematic;
    auto& shape = ui::UGUITools::AddMissingComponent<PinBallGameShape>(object);
    shape.controller = &_game;
    shape.Init(unit.hp, _unitIndexCounter++, unit.move_distance * PinBallField::GH);
    shape.DeathFxId = unit.death_fx_id;
    shape.onDestroyed = {this, &PinBallTargetField::OnShapeDestroyed};
    _activeShapes.push_back(&shape);
    ++_activeUnitCount;
  }
}

void PinBallTargetField::SpawnPropsFromData(const std::vector<PropData>& props) {
  if (!_game.ShapePool()) return;
  for (const PropData& data : props) {
    const std::string name = std::to_string(data.prop_id);
    const auto found = _shapeTemplateByName.find(name);
    if (found == _shapeTemplateByName.end() || !found->second) {
      engine::Console::Warning("[PinBallGame] Prop template not found in ShapePool: " + name);
      continue;
    }
    GameObject& object = Spawn(*found->second, data, 4);
    object.SetName(name);
    auto& prop = ui::UGUITools::AddMissingComponent<PinBallGamePropTrigger>(object);
    prop.controller = &_game;
    prop.propId = data.prop_id;
    prop.propType = data.prop_type;
    prop.hp = data.hp;
    prop.moveDistance = std::max(data.move_distance, 0.0f) * PinBallField::GH;
    prop.deathFxId = data.death_fx_id;
    prop.effects = data.effect;
    prop.SetupIcon(data.icon);
    _propObjects.push_back(&object);
  }
}

void PinBallTargetField::Clear() {
  for (const auto& shape : _activeShapes)
    if (shape) PinBallGameController::Discard(shape->Owner());
  for (const Prop& prop : _propObjects)
    if (prop) PinBallGameController::Discard(*prop);
  _activeShapes.clear();
  _propObjects.clear();
  _unitIndexCounter = _activeUnitCount = 0;
}

void PinBallTargetField::OnShapeDestroyed(PinBallGameShape* shape) {
  --_activeUnitCount;
  _game.PlayDeathFx(shape->DeathFxId, shape->GetTransform().localPosition);
  _game.Tell(_game.onKill, shape->unitIndex, shape->LastScoreMultiplier());
}

void PinBallTargetField::CleanDestroyedShapes() {
  std::erase_if(_activeShapes, [](const auto& shape) { return !shape; });
}

void PinBallTargetField::RemoveProp(const GameObject* prop) {
  std::erase_if(_propObjects, [&](const Prop& known) { return known == prop; });
}

void PinBallTargetField::MoveShapesUp() {
  CleanDestroyedShapes();
  for (const auto& shape : _activeShapes) shape->GetTransform().localPosition.y += shape->MoveDistance();
  for (const Prop& object : _propObjects) {
    const auto* prop = object ? object->GetComponent<PinBallGamePropTrigger>() : nullptr;
    if (!prop || prop->moveDistance <= 0) continue;
    const float room = PinBallField::DangerLineLocalY - GetPropTopLocalY(*object);
    if (room > 0) object->GetTransform().localPosition.y += std::min(prop->moveDistance, room);
  }
}

bool PinBallTargetField::ReachesDangerLine(bool afterNextRise) const {
  engine::Physics2D::Instance().SyncTransforms();
  return std::ranges::any_of(_activeShapes, [&](const auto& shape) {
    return shape && !shape->IsDead() &&
           GetShapeTopLocalY(*shape) + (afterNextRise ? shape->MoveDistance() : 0) >= PinBallField::DangerLineLocalY;
  });
}

float PinBallTargetField::GetShapeTopLocalY(const PinBallGameShape& shape) const {
  const auto* collider = shape.Owner().GetComponent<engine::Collider2D>();
  return collider ? _game.TopLocalY(collider->GetBounds()) : shape.GetTransform().localPosition.y;
}

float PinBallTargetField::GetPropTopLocalY(const GameObject& prop) const {
  if (const auto colliders = prop.GetComponentsInChildren<engine::Collider2D>(true); !colliders.empty())
    return _game.TopLocalY(colliders.front()->GetBounds());
  const auto renderers = prop.GetComponentsInChildren<engine::Renderer>(true);
  const auto bounds = renderers.empty() ? std::nullopt : renderers.front()->WorldBounds();
  return bounds ? _game.TopLocalY(*bounds) : prop.GetTransform().localPosition.y;
}

}  // namespace minigames
