// What each bundle needs, directly and by way of others, worked out of the dependency table when somebody asks. Tables
// come from the network, so the work grows with their lines and never with the number of ways through them or their
// depth. `ResDepender` keeps it until the table changes; all it hands out ends then.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace resources {

class BundleNeeds {
 public:
  // References on a bundle are counted once for each way to it, up to this many.
  static constexpr int32_t MaxWays = 1000;

  struct Bundle;
  struct Need {
    const Bundle* bundle;
    int32_t ways;
  };
  using Circle = std::vector<const Bundle*>;

  struct Bundle {
    std::string path;
    std::vector<Bundle*> direct;          // in the table's order
    std::shared_ptr<const Circle> circle;  // all that need each other with this one, itself included; or none

    bool IsInCircleWith(const Bundle& other) const { return circle && circle == other.circle; }

   private:
    friend class BundleNeeds;
    int32_t number = 0, lowest = 0;  // of the search for circles; from 1
    bool isOpen = false;
    uint64_t visit = 0;  // the last walk that came here, and the place that it gave
    size_t place = 0;
    std::unique_ptr<std::vector<Need>> all;
  };

  using Lists = std::function<const std::vector<std::string>*(std::string_view path)>;
  explicit BundleNeeds(Lists lists) : _lists(std::move(lists)) {}

  const Bundle& Find(const std::string& path) { return Explored(path); }
  // All that must be there with the path, each after what it needs itself.
  const std::vector<Need>& All(const std::string& path);

 private:
  Bundle& Named(const std::string& path);
  Bundle& Explored(const std::string& path);
  void Explore(Bundle& start);
  std::vector<Need> Walk(Bundle& start);

  const Lists _lists;
  std::unordered_map<std::string, Bundle> _bundles;
  int32_t _lastNumber = 0;
  uint64_t _lastVisit = 0;
};

}  // namespace resources
