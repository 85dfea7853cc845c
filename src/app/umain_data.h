// What the whole application knows of itself, for the scripts: the start-up fills it in.
#pragma once

#include <string>

#include "engine/parts.h"
#include "engine/scene/game_object.h"
#include "update/driver_config.h"
#include "update/game/umain_helper.h"
#include "update/tp_helper.h"

namespace app {

class UMainData {
 public:
  // The object that lives as long as the application.
  static engine::GameObject* keepme() { return engine::Part<UMainData>()._keepme.Get(); }
  static void SetKeepme(engine::GameObject* object) {
    engine::Part<UMainData>()._keepme = object;
    engine::Part<UMainData>()._keepme_tr = object ? &object->GetTransform() : nullptr;
  }
  static engine::Transform* keepme_tr() { return engine::Part<UMainData>()._keepme_tr.Get(); }

  static int32_t& extraResType() { return engine::Part<UMainData>()._extraResType; }
  static std::string& luaVersion() { return engine::Part<UMainData>()._luaVersion; }

  // Empty, or without effect, until the boot has read the addresses.
  static std::string versionCustomContent() { return Urls() ? Urls()->versionCustomContent : ""; }
  static std::string baseUrl() { return Urls() ? Urls()->baseUrl : ""; }
  template <class... Url>
  static void ChangeCdn(Url... urls) { if (Urls()) Urls()->ChangeCdn(std::move(urls)...); }
  static int32_t SwitchCdn() { return update::UMainHelper::SwitchCdn(); }

  static std::string themeParkName() { return update::TPHelper::themeParkName(); }
  static std::string themeParkMapContent() { return update::TPHelper::themeParkMapContent(); }

 private:
  static update::UrlList* Urls() { return update::DriverConfig::Instance().urlList.get(); }

  engine::Ref<engine::GameObject> _keepme;
  engine::Ref<engine::Transform> _keepme_tr;
  int32_t _extraResType = 0;
  std::string _luaVersion = "0";
};

}  // namespace app
