// Spreads costly instantiation over frames. An `ObjectCreator` keeps requests by priority and calls as many of their
// handlers in a frame as its budget allows; the handler makes the instance. `ObjectInstanceManager` owns the creators
// by name. While a request waits, it holds a reference on its asset's bundle.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/callback.h"
#include "lua/any.h"
#include "resources/object_pool.h"

namespace resources {

enum class InstPriority : int32_t { Highest = 0, High = 1, Normal = 2, Low = 3, Lowest = 4 };

class ObjectCreator : public std::enable_shared_from_this<ObjectCreator> {
 public:
  using Handler = engine::Callback<void(engine::Object* asset, const lua::Any& param)>;

  uint8_t score_recorve = 100;  // regained in a frame
  uint8_t max_score = 100;
  uint8_t min_score = 60;  // needed to handle a request
  int32_t cur_score = 100;

  // Fills the pool of request records, and empties it.
  static void Prepare();
  static void RemovePrepare();

  // `score` is what the request takes from the budget. Returns its id, unique within this creator.
  int32_t AddInstRequest(uint8_t score, engine::Object* asset, std::string res_path, Handler handler,
                         lua::Any param = {}, InstPriority priority = InstPriority::Normal);
  void RemoveInstRequest(int32_t id);
  // Once a frame.
  void Update();
  // Drops all that waits, calling nobody.
  void Clear();

 private:
  struct InstRequest;
  using InstRequestPtr = std::shared_ptr<InstRequest>;

  inline static const std::string PoolName = "ObjectCreator_InstRequest";
  int32_t _id_helper = 0;
  std::array<std::map<int32_t, InstRequestPtr>, 5> _instRequests;  // by id, so in order of arrival
};

class ObjectInstanceManager {
 public:
  static ObjectInstanceManager& GetInstance();

  // Made on first use.
  std::shared_ptr<ObjectCreator> GetCreator(const std::string& name);
  void ClearCreator(const std::string& name);
  void ClearAll();
  // Once a frame.
  void Update();
  // Of all creators that there are.
  void AdjustCreatorScore(int32_t minScore, int32_t maxScore, int32_t recorveScore);

 private:
  bool _hasPrepareObjCreator = false;
  std::vector<std::pair<std::string, std::shared_ptr<ObjectCreator>>> _creatorDict;
};

}  // namespace resources
