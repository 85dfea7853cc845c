// Hands out identifiers from a range, round and round. It can remember which are in use and pass over those.
#pragma once

#include <cstdint>
#include <limits>
#include <unordered_set>

namespace core {

class UniqueIDHelper {
 public:
  explicit UniqueIDHelper(int32_t min = 0, int32_t max = std::numeric_limits<int32_t>::max(), bool check_used = true)
      : _min(min), _max(max), _uniqueID(min), _checkUsed(check_used) {}

  // The next free one. When all are in use: the lowest, which then has two owners.
  int32_t GetUniqueID();
  // False when it is in use. The search for free ones begins at the lowest again.
  bool AddUniqueID(int32_t id);
  void RemoveUniqueID(int32_t id) { _uniqueIDSet.erase(id); }
  // The search for free ones begins at the lowest again.
  void RemoveUniqueIDRollBack(int32_t id);
  void RemoveAllUniqueID() { _uniqueIDSet.clear(); }
  bool IsExsitUniqueID(int32_t id) const { return _uniqueIDSet.contains(id); }

 private:
  int32_t _min, _max;
  int32_t _uniqueID;  // the next candidate
  std::unordered_set<int32_t> _uniqueIDSet;
  bool _checkUsed;
};

}  // namespace core
