// The pipeline of games that bring none of their own. Scripts reach it as `QualitySettingsUtils.renderPipeline`.
#pragma once

namespace render {

// Leaves one that is there already alone.
void InstallDefaultPipeline();

}  // namespace render
