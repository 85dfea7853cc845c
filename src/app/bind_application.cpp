#include "app/bindings.h"
#include "app/fps.h"
#include "app/proto_debug_helper.h"
#include "app/umain_data.h"
#include "core/script/script_paths.h"

namespace app {

void BindApplication(lua::Registry& r) {
  r.cls<UMainData>("GRUM.UMainData")
      .fn<&UMainData::SwitchCdn>("SwitchCdn")
      .prop<&UMainData::baseUrl>("baseUrl")
      .prop<&UMainData::extraResType>("extraResType")
      .prop<&UMainData::keepme, &UMainData::SetKeepme>("keepme")
      .prop<&UMainData::luaVersion>("luaVersion")
      .prop<&UMainData::themeParkMapContent>("themeParkMapContent")
      .prop<&UMainData::themeParkName>("themeParkName")
      .prop<&UMainData::versionCustomContent>("versionCustomContent");
  r.cls<ProtoDebugHelper>("ProtoConsole.ProtoDebugHelper")
      .ctor<>()
      .fn<&ProtoDebugHelper::AddProto>("AddProto")
      .prop<&ProtoDebugHelper::addProtoMethod>("addProtoMethod");
  r.cls<FPS, engine::Component>(core::paths::FPS).fn<&FPS::AddMe>("AddMe").fn<&FPS::DelMe>("DelMe");
}

}  // namespace app
