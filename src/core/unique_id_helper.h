// Hands out identifiers from a range, round and round. It can remember which are in use and pass over those.
#pragma once

#include <cstdint>
#include <limits>
#include <unordered_set>

namespace core {

class UniqueIDHelper {
 public:
  explicit UniqueIDHelper(int32_t min = 0, int32_t max = std::numeric_limits<int32_t>::max(), bool check_used = true)
      : m_dwMin(min), m_dwMax(max), m_dwUniqueID(min), m_bCheckUsed(check_used) {}

  // The next free one. When all are in use: the lowest, which then has two owners.
  int32_t GetUniqueID();
  // False when it is in use. The search for free ones begins at the lowest again.
  bool AddUniqueID(int32_t id);
  void RemoveUniqueID(int32_t id) { m_UniqueIDSet.erase(id); }
  // The search for free ones begins at the lowest again.
  void RemoveUniqueIDRollBack(int32_t id);
  void RemoveAllUniqueID() { m_UniqueIDSet.clear(); }
  bool IsExsitUniqueID(int32_t id) const { return m_UniqueIDSet.contains(id); }

 private:
  int32_t m_dwMin, m_dwMax;
  int32_t m_dwUniqueID;  // the next candidate
  std::unordered_set<int32_t> m_UniqueIDSet;
  bool m_bCheckUsed;
};

}  // namespace core
