#include "engine/ui/raw_image.h"

#include "engine/scene/game_object.h"

namespace engine {

void RawImage::SetUvRect(const Rect& shares) {
  if (shares == _uvRect) return;
  _uvRect = shares;
  SetVerticesDirty();
}

void RawImage::SetSize(Vector2 size) {
  if (RectTransform* rect = GetRect()) rect->SetSizeDelta(size);
}

void RawImage::OnPopulateMesh(VertexBuilder& mesh) {
  mesh.AddQuad(CornersOf(GetRect()->LocalRect(), _uvRect, ToColor32(GetColor())));
}

}  // namespace engine
