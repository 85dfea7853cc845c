// The records that travel to the phone's SDK and back: declared fields, and beside them whatever else arrived, under
// any key. `QVParam` is the base of them all: `qv_record.h` shows how one is declared.
//
//   QVParam param;
//   param.fromJson(R"({"uid": 12345678901234567, "vip": true, "role": {"name": "a"}})");
//   param.get("UID");          // "12345678901234567": keys are equal in any letter case
//   param.get("vip", false);   // true
//   param.toJson();            // {"uid":"12345678901234567","vip":"true","role":{"name":"a"}}
#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <typeindex>
#include <variant>
#include <vector>

#include "core/primitive_extensions.h"
#include "platform_sdk/sdk/caseless_map.h"
#include "platform_sdk/sdk/json_node.h"

namespace platform_sdk {

using Text = std::optional<std::string>;  // none = null

class QVEntity;
class QVField;
using QVFields = std::vector<std::shared_ptr<const QVField>>;
using QVEntityPtr = std::shared_ptr<QVEntity>;
// What stands under a key beside plain values: nothing, a record, or a list.
using QVObject = std::variant<std::monostate, QVEntityPtr, JsonNode>;

using QVMarkerType = std::optional<std::type_index>;

class QVEntity {
 public:
  QVEntity() = default;
  virtual ~QVEntity() = default;
  // `from` copies.
  QVEntity(QVEntity&&) = default;
  QVEntity& operator=(QVEntity&&) = default;

  // What the text doesn't name stays as it is. Anything but an object reads nothing; malformed JSON throws
  // std::runtime_error.
  virtual void fromJson(const Text& json);
  std::string toJson() const { return ToNode().ToJson(); }
  // Fields with a marker of that type go under its alias.
  template <class Marker>
  std::string toJson() const { return ToNode(typeid(Marker)).ToJson(); }
  std::string toJsonWithNull() const { return ToNode().ToJson(true); }
  std::string ToString() const { return toJson(); }
  QVEntity& from(const QVEntity* other);

  // Beside the declared fields. A null value removes the key.
  QVEntity& put(const Text& key, const Text& value);
  QVEntity& putObj(const Text& key, QVObject value);
  // Null when there is no such key. Declared fields are found too, lists and records as JSON.
  Text get(const Text& key) const;
  template <class T>
  T get(const Text& key, T fallback) const { return parseValue(get(key), std::move(fallback)); }
  QVObject getObj(const Text& key) const;
  const CaselessMap<std::string>& getDictionary() const { return _mapStr; }
  const CaselessMap<QVObject>& getDictionaryObj() const { return _mapObj; }

  // Reads the record field of that name as a T, which must derive from the field's type.
  template <std::derived_from<QVEntity> T>
  void setParseKeyType(const Text& key) {
    if (key) _mapKeyType.Set(*key, [] { return QVEntityPtr(std::make_shared<T>()); });
  }
  using Maker = QVEntityPtr (*)();
  Maker getParseKeyType(const Text& key) const;

  // Marker types of this record's own, which work like the three built-in ones.
  QVMarkerType customAttributeJsonKey, customAttributeJsonKeyIn, customAttributeJsonKeyOut;

  // For the query of an address.
  std::string ToUrlQuery() const;
  std::string FillUrl(const Text& url) const;

  // What can't be read as a T is the fallback, but false for flags.
  template <class T>
  static T parseValue(const Text& text, T fallback) {
    if (!text) return fallback;
    if constexpr (std::constructible_from<T, const std::string&>) {
      return T(*text);
    } else if constexpr (std::same_as<T, bool>) {
      return JsonNode::OfText(*text).ToFlag();
    } else if constexpr (std::is_arithmetic_v<T>) {
      return core::PrimitiveExtensions::Parse<T>(*text).value_or(fallback);
    } else if constexpr (requires { fallback->fromJson(text); }) {
      auto record = std::make_shared<typename T::element_type>();
      record->fromJson(text);
      return record;
    } else {
      return fallback;
    }
  }

  // The same as trees.
  void Read(const JsonNode& object);     // nothing from anything else
  void ReadAny(const JsonNode& value);   // an object, or a text as `fromJson` takes it
  JsonNode ToNode(QVMarkerType marker = {}) const;

 protected:
  virtual const QVFields& Declared() const;

 private:
  bool ReadField(const JsonNode& member);

  CaselessMap<std::string> _mapStr;
  CaselessMap<QVObject> _mapObj;
  CaselessMap<Maker> _mapKeyType;
};

class QVParam : public QVEntity {
 public:
  static constexpr const char *KEY_ID = "_id_", *KEY_API = "_api_", *KEY_KEEP = "_keep_", *KEY_RESULT = "_result_";

  // A text that is no object is kept whole as the result.
  void fromJson(const Text& json) override;

  void putResult(const Text& result) { put(KEY_RESULT, result); }
  Text getReslut() const { return get(KEY_RESULT); }
  template <class T> T getReslut(T fallback) const { return get(KEY_RESULT, std::move(fallback)); }
  void putResultObj(QVObject result) { putObj(KEY_RESULT, std::move(result)); }
  QVObject getReslutObj() const { return getObj(KEY_RESULT); }
};

template <std::derived_from<QVEntity> T = QVParam>
T ParseRecord(const Text& json) {
  T record;
  record.fromJson(json);
  return record;
}

}  // namespace platform_sdk
