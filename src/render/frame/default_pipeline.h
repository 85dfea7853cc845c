// The pipeline of games that bring none of their own. Scripts reach it as `QualitySettingsUtils.renderPipeline`.
#pragma once

namespace render {

// In place of any other. It keeps the settings that scripts have given it.
void InstallDefaultPipeline();

}  // namespace render
