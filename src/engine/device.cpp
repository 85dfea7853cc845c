#include "engine/device.h"

#include "engine/player.h"

namespace engine {

void Device::RequestPermission(std::string permission, Callback<void(bool)> answer) {
  Player::Post([this, permission = std::move(permission), answer = std::move(answer)] {
    if (userAgrees) permissions.insert(permission);
    answer(permissions.contains(permission));
  });
}

}  // namespace engine
