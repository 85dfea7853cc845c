#include "core/script/script_event.h"
#include "core/script/script_paths.h"
#include "ui/bindings.h"
#include "ui/object_recorder.h"
#include "ui/text/href_text.h"
#include "ui/text/text_gradient.h"
#include "ui/text/text_tool.h"

namespace ui {

void BindViews(lua::Registry& registry) {
  registry.cls<NameAndGO>(core::paths::NameAndGO);
  registry.cls<UILanguageItem>(core::paths::UILanguageItem);
  registry.cls<ObjectRecorder, engine::Component>(core::paths::ObjectRecorder)
      .fn<&ObjectRecorder::Add>("Add", false)
      .fn<&ObjectRecorder::Clear>("Clear")
      .fn<&ObjectRecorder::GetObjByIndex>("GetObjByIndex")
      .fn<&ObjectRecorder::GetObjByName>("GetObjByName")
      .fn<&ObjectRecorder::Remove>("Remove")
      .prop<&ObjectRecorder::objs>("objs")
      .prop<&ObjectRecorder::languages>("languages")
      .prop<&ObjectRecorder::uiParams>("uiParams")
      .prop<&ObjectRecorder::selectGo>("selectGo")
      .prop<&ObjectRecorder::selectedOptionIndex>("selectedOptionIndex")
      .prop<&ObjectRecorder::searchQuery>("searchQuery")
      .prop<&ObjectRecorder::onlyShowNull>("onlyShowNull");

  using core::EventOf;
  registry.cls<HrefText, engine::Text>(core::paths::HrefText)
      .prop<&EventOf<&HrefText::onHrefClick>::Get>("onHrefClick")
      .prop<&EventOf<&HrefText::onNotHrefClick>::Get>("onNotHrefClick");
  registry.cls<TextGradient, engine::Component>(core::paths::TextGradient)
      .prop<&TextGradient::topColor, &TextGradient::SetTopColor>("topColor")
      .prop<&TextGradient::bottomColor, &TextGradient::SetBottomColor>("bottomColor");

  registry.cls<TextTool>(core::paths::TextTool)
      .fn<&TextTool::PopulateText>("PopulateText")
      .fn<&TextTool::GetCharPos>("GetCharPos")
      .fn<&TextTool::GetCharWidth>("GetCharWidth")
      .fn<&TextTool::GetLineStartIndex>("GetLineStartIndex")
      .fn<&TextTool::GetLineHeight>("GetLineHeight")
      .fn<&TextTool::GetLineTopY>("GetLineTopY");
}

}  // namespace ui
