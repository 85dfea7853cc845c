// The user interface's own door for the rest of the engine: its components, by the names that content and scripts use.
#pragma once

namespace engine {

void RegisterUi();

}  // namespace engine
