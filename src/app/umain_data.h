// What the whole application knows of itself, for the scripts: the start-up fills it in.
#pragma once

#include <string>

#include "engine/game_object.h"
#include "update/driver_config.h"
#include "update/tp_helper.h"
#include "update/umain_helper.h"

namespace app {

class UMainData {
 public:
  // The object that lives as long as the application.
  static engine::GameObject* keepme() { return _keepme.Get(); }
  static void SetKeepme(engine::GameObject* object) {
    _keepme = object;
    _keepme_tr = object ? &object->GetTransform() : nullptr;
  }
  static engine::Transform* keepme_tr() { return _keepme_tr.Get(); }

  inline static int32_t extraResType = 0;
  inline static std::string luaVersion = "0";

  // Empty, or without effect, until the boot has read the addresses.
  static std::string versionCustomContent() { return Urls() ? Urls()->versionCustomContent : ""; }
  static std::string baseUrl() { return Urls() ? Urls()->baseUrl : ""; }
  template <class... Url>
  static void ChangeCdn(Url... urls) { if (Urls()) Urls()->ChangeCdn(std::move(urls)...); }
  static int32_t SwitchCdn() { return update::UMainHelper::SwitchCdn(); }

  static std::string themeParkName() { return update::TPHelper::themeParkName; }
  static std::string themeParkMapContent() { return update::TPHelper::themeParkMapContent; }

 private:
  static update::UrlList* Urls() { return update::DriverConfig::urlList.get(); }

  inline static engine::Ref<engine::GameObject> _keepme;
  inline static engine::Ref<engine::Transform> _keepme_tr;
};

}  // namespace app
