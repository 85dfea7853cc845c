// Memory and downloads as the scripts and the application steer them. All paths go by their variant.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/callback.h"
#include "engine/parts.h"
#include "lua/convert.h"
#include "update/transfers/sw_download_file.h"

namespace resources {

class ResCtrl {
 public:
  // Unless forced, at most every five seconds.
  static void LuaGC(bool force);
  static void UnloadUnusedAssets();
  static void GCCollect();
  static void FullGC();

  // These three are about the cache of queued loads.
  static void ClearRes();
  static void SetLoaderCount(int32_t count);
  static void SetCacheUpdateParam(float checkTime, int32_t checkDelMaxNum, float checkStepTime, int32_t checkStepNum,
                                  float clearTime);

  // What interrupted downloads have left. Only while none is running.
  static void ClearTMPDownloadFile();
  // From the URL list: at the start, and whenever another content server is taken.
  static void UpdateUrlPrefix();

  static std::string GetResUrl(const std::string& path);
  static std::string GetResFilePathOrUrl(const std::string& path);
  static bool LocalResExist(const std::string& path);
  static bool ServerResExist(const std::string& path);
  static bool ResNeedUpdate(const std::string& path);
  static int64_t GetResSize(const std::string& path);  // -1 when the server doesn't have it

  // Results are those of `SWDownloadFile`. The caller of the first keeps the download and calls its `Update`; the
  // second runs by itself, and ends with -1 when the size isn't known.
  using Downloaded = engine::Callback<void(int32_t result)>;
  static std::shared_ptr<update::SWDownloadFile> DownloadRes(const std::string& path, Downloaded onDownloaded);
  static void DownloadRes(const std::string& path, Downloaded onDownloaded, engine::Callback<void(float)> onProgress);

  // The scripts' protocol schema; whoever loads it sets the source.
  static std::shared_ptr<lua::ByteArray> GetProtoData() { return protoDataSource()(); }
  using ProtoDataSource = engine::Callback<std::shared_ptr<lua::ByteArray>()>;
  static ProtoDataSource& protoDataSource() { return engine::Part<ResCtrl>()._protoDataSource; }

  static void ClearLuaProtoData() {}

  // The rules for repeated downloads are fixed; callers may still name theirs.
  static void SetRetryData(int32_t /*retryNum*/) {}
  static void SetRetryDatas(int32_t /*retryNum*/, int32_t /*maxRetryTime*/, float /*retryWaitTime*/,
                            float /*timeOut*/) {}

 private:
  ProtoDataSource _protoDataSource;
};

}  // namespace resources
