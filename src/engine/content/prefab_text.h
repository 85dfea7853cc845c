// Prefabs written by hand: JSON that names objects, their components and those fields that differ from the default.
//
//   {
//     "RectTransform": {"sizeDelta": [300, 200]},
//     "RawImage": {"texture": "ui/frame"},
//     "children": [
//       {"name": "title", "layer": "UI", "Label": {"text": "Hello", "color": "#ff8000"}},
//       {"name": "close", "active": false, "Button": {"target": "../title"}}  // comments are welcome
//     ]
//   }
//
// Vectors and other plain records may be lists of their values, a rotation a list of three angles. A reference is the
// path of an asset, or leads to an object of the prefab when it begins with a dot: ".", "./title", "../close". Any
// component may say "enabled": false; several of one kind on an object are a list. Below a RectTransform all objects
// have one.
//
// Assets that are nothing but fields are written alike, by their kind:
//
//   {"animation": {"wrapMode": "Loop", "curves": [{"property": "localEulerAngles.z", "curve": [[[0, 0], [2, 360]]]}]}}
//
// It is read in two steps, as prefabs may name each other in a circle. Mistakes throw std::invalid_argument, with the
// line in front: "12: the field is \"color\", not \"colour\"".
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/content/prefab.h"
#include "engine/content/written_json.h"

namespace engine {

// The object, or the first of its components that fits; null when none does.
Object* FindFitting(Object* object, RefCodec::Fits fits);

class PrefabText {
 public:
  // The asset of that path that fits, or the component of a prefab; null when there is none.
  using FindAsset = std::function<Object*(std::string_view path, RefCodec::Fits fits)>;

  // Makes the objects and components, or the empty asset.
  PrefabText(std::string name, const std::string& text, bool isPrefab = true);
  PrefabText(const PrefabText&) = delete;
  // Sets the fields.
  void Link(const FindAsset& find);

  // Finished, or to be linked.
  std::unique_ptr<Asset> asset;

 private:
  class References;
  struct Part {
    Component* component;
    const Json* fields;
  };

  [[noreturn]] void Fail(const Json& value, const std::string& why) const { _written.Fail(value, why); }
  void ReadAsset();
  void ReadObject(const Json& json, GameObject& object, int depth);
  void ReadComponent(const Json& json, std::string_view type, GameObject& object);

  const WrittenJson _written;
  std::vector<Part> _parts;
};

}  // namespace engine
