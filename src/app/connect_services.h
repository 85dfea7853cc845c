// What lower folders need of higher ones, joined in one place. Whoever starts the application calls it first.
#pragma once

namespace app {

void ConnectServices();

}  // namespace app
