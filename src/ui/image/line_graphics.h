// Circles, polygons and straight lines whose look is their shader's work: dots, tails, how much of the line is there.
// Each graphic is a small mesh that carries the numbers to the shader:
//
//   first texture coordinate   the place in the graphic's rectangle, from 0 to 1
//   second                     width, fill amount; of circles below 0 without tail, without dots
//   third                      blur (circles) or edges * 10 + dotted * 2 + tail (others), number of dots
//   fourth                     distance of the dots, where they start
#pragma once

#include <cstdint>
#include <string>

#include "engine/ui/graphic.h"

namespace ui {

class UIMGLine : public engine::Graphic {
 public:
  static void Fields(auto& f) {
    Graphic::Fields(f);
    engine::List<&UIMGLine::col, &UIMGLine::width, &UIMGLine::fillAmount, &UIMGLine::isDottingLine,
                 &UIMGLine::dottingInteral, &UIMGLine::dottingOffset, &UIMGLine::dottingNum, &UIMGLine::tailLine>(f);
  }

  // Whoever changes these by code calls `SetVerticesDirty`.
  engine::Color col{1, 1, 1, 1};  // times the graphic's own
  float width = 0.1f;             // in shares of the rectangle
  float fillAmount = 1;
  bool isDottingLine = false;
  float dottingInteral = 0, dottingOffset = 0, dottingNum = 70;
  bool tailLine = false;

  // All lines of one kind share theirs.
  engine::Material* GetMaterial() const override;
  void SetMaterial(engine::Material* material) override;

 protected:
  virtual const char* ShaderName() const = 0;

  // A corner at a place in the rectangle, from 0 to 1. Second to fourth texture coordinate: see above.
  engine::UiVertex Corner(float u, float v, engine::Vector2 second, float third) const;
  // A frame between two squares round the rectangle's middle.
  void AddFrame(engine::VertexBuilder& toFill, float outerLow, float outerHigh, float innerLow, float innerHigh,
                engine::Vector2 second, float third) const;
};

class UIMGCircleLine : public UIMGLine {
 public:
  static void Fields(auto& f) {
    UIMGLine::Fields(f);
    engine::List<&UIMGCircleLine::blurSize>(f);
  }

  float blurSize = 0.005f;
  // As much as half a unit of the canvas.
  void AutoSetBlurSize();

 protected:
  const char* ShaderName() const override { return "K5/URP/M2RUI/M2R_UICircleLine"; }
  void OnPopulateMesh(engine::VertexBuilder& toFill) override;
};

class UIMGPolygonLine : public UIMGLine {
 public:
  static void Fields(auto& f) {
    UIMGLine::Fields(f);
    engine::List<&UIMGPolygonLine::edgeNum>(f);
  }
  UIMGPolygonLine() {
    width = 0.8f;
    dottingNum = 50;
  }

  int32_t edgeNum = 4;

 protected:
  const char* ShaderName() const override { return "K5/URP/M2RUI/M2R_UIPolygonLine"; }
  void OnPopulateMesh(engine::VertexBuilder& toFill) override;
};

class UIMGStraightLine : public UIMGLine {
 protected:
  const char* ShaderName() const override { return "K5/URP/M2RUI/M2R_UIStraightLine"; }
  void OnPopulateMesh(engine::VertexBuilder& toFill) override;
};

}  // namespace ui
