#include "terrain/scene/nav_mesh.h"

#include <DetourAlloc.h>
#include <DetourCommon.h>
#include <DetourNavMesh.h>
#include <DetourNavMeshBuilder.h>
#include <DetourNavMeshQuery.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <map>
#include <utility>

#include "engine/console.h"

namespace terrain {

using engine::Vector3;

namespace {

constexpr size_t MaxCorners = DT_VERTS_PER_POLYGON;
constexpr size_t MaxCount = 0x7ffe;  // of corners and polygons; the library keeps flags in the last bit
constexpr unsigned short None = 0xffff;

bool IsFinite(Vector3 v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

// The mesh as the library wants it: equal corners are one, polygons small and all the same way round, and each edge
// knows its neighbour.
class Ground {
 public:
  explicit Ground(const NavMeshData& data) : _data(data) {
    for (const auto& polygon : data.polygons) Add(polygon);
    Connect();
  }

  std::vector<Vector3> corners;
  std::vector<unsigned short> polygons;  // for each `MaxCorners` corners and as many neighbours
  std::vector<unsigned short> areaFlags;

 private:
  void Add(const NavMeshData::Polygon& polygon) {
    const int32_t area = AreaType::Mask(polygon.area);
    const auto isKnown = [&](int32_t i) {
      return i >= 0 && size_t(i) < _data.corners.size() && IsFinite(_data.corners[size_t(i)]);
    };
    if (!area || !std::ranges::all_of(polygon.corners, isKnown)) return;
    std::vector<unsigned short> loop;
    float surface = 0;
    for (size_t i = 0; i < polygon.corners.size(); ++i) {
      const Vector3 a = _data.corners[size_t(polygon.corners[i])];
      const Vector3 b = _data.corners[size_t(polygon.corners[(i + 1) % polygon.corners.size()])];
      surface += a.x * b.z - b.x * a.z;
      const auto [known, isNew] = _known.try_emplace({a.x, a.y, a.z}, corners.size());
      if (isNew) corners.push_back(a);
      if (corners.size() > MaxCount) return;
      loop.push_back(static_cast<unsigned short>(known->second));
    }
    if (surface == 0) return;
    if (surface > 0) std::ranges::reverse(loop);
    for (size_t first = 1; first + 1 < loop.size() && areaFlags.size() < MaxCount; first += MaxCorners - 2) {
      const size_t last = std::min(first + MaxCorners - 1, loop.size());
      std::vector<unsigned short> part{loop[0]};
      part.insert(part.end(), loop.begin() + long(first), loop.begin() + long(last));
      part.resize(2 * MaxCorners, None);
      polygons.insert(polygons.end(), part.begin(), part.end());
      areaFlags.push_back(static_cast<unsigned short>(area));
    }
  }

  void Connect() {
    std::map<std::pair<unsigned short, unsigned short>, unsigned short> owners;  // of each edge, in its direction
    const auto forEachEdge = [&](auto&& call) {
      for (size_t polygon = 0; polygon < areaFlags.size(); ++polygon) {
        unsigned short* const loop = &polygons[polygon * 2 * MaxCorners];
        const size_t count = size_t(std::find(loop, loop + MaxCorners, None) - loop);
        for (size_t i = 0; i < count; ++i)
          call(static_cast<unsigned short>(polygon), loop[i], loop[(i + 1) % count], loop[MaxCorners + i]);
      }
    };
    forEachEdge([&](unsigned short polygon, unsigned short from, unsigned short to, unsigned short&) {
      owners.emplace(std::pair(from, to), polygon);
    });
    forEachEdge([&](unsigned short, unsigned short from, unsigned short to, unsigned short& neighbour) {
      if (const auto other = owners.find({to, from}); other != owners.end()) neighbour = other->second;
    });
  }

  const NavMeshData& _data;
  std::map<std::array<float, 3>, size_t> _known;
};

dtQueryFilter FilterFor(int32_t areaMask) {
  dtQueryFilter filter;
  filter.setIncludeFlags(static_cast<unsigned short>(areaMask));
  return filter;
}

}  // namespace

NavMesh::NavMesh(const NavMeshData& data) : _mesh(nullptr, &dtFreeNavMesh), _query(nullptr, &dtFreeNavMeshQuery) {
  const Ground ground(data);
  if (ground.corners.size() > MaxCount || ground.areaFlags.size() >= MaxCount)
    engine::Console::Error("The ground " + data.Name() + " has too many polygons: some are left out");
  if (ground.areaFlags.empty()) return;
  Vector3 min = ground.corners[0], max = min;
  for (const Vector3 corner : ground.corners) {
    min = {std::min(min.x, corner.x), std::min(min.y, corner.y), std::min(min.z, corner.z)};
    max = {std::max(max.x, corner.x), std::max(max.y, corner.y), std::max(max.z, corner.z)};
  }
  _bounds = engine::Bounds::Between(min, max);
  _cell = std::max({max.x - min.x, max.y - min.y, max.z - min.z}) / 65000;
  if (!std::isfinite(_cell)) return;

  std::vector<unsigned short> gridCorners;
  for (const Vector3 corner : ground.corners)
    for (const float offset : {corner.x - min.x, corner.y - min.y, corner.z - min.z})
      gridCorners.push_back(static_cast<unsigned short>(offset / _cell));
  const std::vector<unsigned char> areas(ground.areaFlags.size());  // all cost the same

  dtNavMeshCreateParams params{};
  params.verts = gridCorners.data();
  params.vertCount = int(ground.corners.size());
  params.polys = ground.polygons.data();
  params.polyFlags = ground.areaFlags.data();
  params.polyAreas = areas.data();
  params.polyCount = _polygonCount = int(ground.areaFlags.size());
  params.nvp = int(MaxCorners);
  std::memcpy(params.bmin, &min, sizeof min);
  std::memcpy(params.bmax, &max, sizeof max);
  params.cs = params.ch = _cell;
  params.buildBvTree = true;
  unsigned char* tile = nullptr;
  int size = 0;
  if (!dtCreateNavMeshData(&params, &tile, &size)) return;

  // It knows the corners only to the nearest cell of its grid; whoever asks whether a point lies on the mesh needs them
  // as they are. They stand behind the header.
  static_assert(sizeof(Vector3) == 3 * sizeof(float));
  std::memcpy(tile + dtAlign4(sizeof(dtMeshHeader)), ground.corners.data(), ground.corners.size() * sizeof(Vector3));

  _mesh.reset(dtAllocNavMesh());
  if (!_mesh || dtStatusFailed(_mesh->init(tile, size, DT_TILE_FREE_DATA))) {
    dtFree(tile);
    return;
  }
  _query.reset(dtAllocNavMeshQuery());
  if (!_query || dtStatusFailed(_query->init(_mesh.get(), std::min(2 * _polygonCount + 16, 65535)))) _query.reset();
}

NavMesh::~NavMesh() = default;

std::optional<NavMesh::Place> NavMesh::Find(Vector3 point, int32_t areaMask, float maxDistance) const {
  if (!_query || !IsFinite(point)) return std::nullopt;
  const dtQueryFilter filter = FilterFor(areaMask);
  const float reach = maxDistance + 2 * _cell;
  const Vector3 extents{reach, reach, reach};
  Place found{};
  const dtStatus status = _query->findNearestPoly(&point.x, &extents.x, &filter, &found.polygon, &found.point.x);
  if (dtStatusFailed(status) || !found.polygon || !((found.point - point).Length() <= maxDistance)) return std::nullopt;
  return found;
}

std::optional<Vector3> NavMesh::Nearest(Vector3 point, int32_t areaMask, float maxDistance) const {
  const auto found = Find(point, areaMask, maxDistance);
  return found ? std::optional(found->point) : std::nullopt;
}

std::optional<std::vector<Vector3>> NavMesh::FindPath(Vector3 from, Vector3 to, int32_t areaMask) const {
  constexpr float near = 0.01f;
  const auto start = Find(from, areaMask, near), end = Find(to, areaMask, near);
  if (!start || !end) return std::nullopt;
  const dtQueryFilter filter = FilterFor(areaMask);
  std::vector<dtPolyRef> way(static_cast<size_t>(_polygonCount));
  int count = 0;
  const dtStatus status = _query->findPath(start->polygon, end->polygon, &start->point.x, &end->point.x, &filter,
                                           way.data(), &count, _polygonCount);
  if (dtStatusFailed(status) || count == 0) return std::nullopt;
  Vector3 last = end->point;
  if (const dtPolyRef reached = way[size_t(count) - 1]; reached != end->polygon)
    _query->closestPointOnPoly(reached, &end->point.x, &last.x, nullptr);

  std::vector<Vector3> corners(size_t(count) + 2);
  int cornerCount = 0;
  if (dtStatusFailed(_query->findStraightPath(&start->point.x, &last.x, way.data(), count, &corners[0].x, nullptr,
                                              nullptr, &cornerCount, int(corners.size())))) return std::nullopt;
  corners.resize(size_t(cornerCount));
  return corners;
}

}  // namespace terrain
