// A text that stands in the scene. The mesh renderer on the same object draws it, and comes with it; sorting and
// material are set there. Without a material it shows plainly.
//
//   TextMesh& number = object.AddComponent<TextMesh>();
//   number.text = "42";
//   object.GetComponent<MeshRenderer>()->sortingOrder = 3;
#pragma once

#include <string>

#include "engine/graphics/renderer.h"
#include "engine/ui/text_generator.h"

namespace engine {

enum class TextAlignment { Left, Center, Right };

class TextMesh : public MeshSource {
 public:
  static void Fields(auto& f) {
    List<&TextMesh::text, &TextMesh::font, &TextMesh::fontSize, &TextMesh::fontStyle, &TextMesh::characterSize,
         &TextMesh::lineSpacing, &TextMesh::tabSize, &TextMesh::richText, &TextMesh::color, &TextMesh::anchor,
         &TextMesh::alignment>(f);
  }

  std::string text;
  Ref<Font> font;          // none = the device's own
  int fontSize = 0;        // in pixels, of which ten make a unit; 0 = the font's own, else 13
  FontStyle fontStyle = FontStyle::Normal;
  float characterSize = 1;  // scales the whole text
  float lineSpacing = 1;
  float tabSize = 4;  // in blanks
  bool richText = true;
  Color color{1, 1, 1, 1};
  TextAnchor anchor = TextAnchor::UpperLeft;        // the point of the text that lies at the object's place
  TextAlignment alignment = TextAlignment::Left;  // of its lines among themselves

  void OnCreate() override;
  const Mesh* GetMesh() override;
  const Texture* MainTexture() override;

 private:
  TextGenerator _generator;
  Mesh _mesh;
  // What the mesh was made of.
  std::string _shown;
  TextGenerationSettings _settings;
  float _unitsPerPixel = 0, _tabSize = 0;
  int _textureVersion = -1;
};

}  // namespace engine
