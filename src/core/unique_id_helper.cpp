#include "core/unique_id_helper.h"

namespace core {

int32_t UniqueIDHelper::GetUniqueID() {
  const auto after = [](int32_t id) { return int32_t(uint32_t(id) + 1u); };
  if (!m_bCheckUsed) {
    const int32_t id = m_dwUniqueID;
    m_dwUniqueID = id == m_dwMax ? m_dwMin : after(id);
    return id;
  }
  for (bool wrapped = false;;) {
    const int32_t id = m_dwUniqueID;
    // The highest one stays the next candidate until it is found in use.
    if (id != m_dwMax) m_dwUniqueID = after(id);
    if (m_UniqueIDSet.insert(id).second) return id;
    if (id != m_dwMax) continue;
    m_dwUniqueID = m_dwMin;
    if (wrapped || m_UniqueIDSet.insert(m_dwMin).second) return m_dwMin;
    wrapped = true;
  }
}

bool UniqueIDHelper::AddUniqueID(int32_t id) {
  if (!m_UniqueIDSet.insert(id).second) return false;
  m_dwUniqueID = m_dwMin;
  return true;
}

void UniqueIDHelper::RemoveUniqueIDRollBack(int32_t id) {
  if (m_UniqueIDSet.erase(id)) m_dwUniqueID = m_dwMin;
}

}  // namespace core
