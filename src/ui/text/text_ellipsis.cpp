#include "ui/text/text_ellipsis.h"

#include <unicode/regex.h>
#include <unicode/utext.h>

#include "engine/console.h"
#include "engine/scene/game_object.h"
#include "engine/ui/rect_transform.h"
#include "engine/utf8.h"

namespace ui {

using namespace engine;

void TextEllipsis::OnStart() {
  textComponent = Owner().GetComponent<Text>();
  if (!textComponent) return;
  const RectTransform* rect = textComponent->GetRect();
  const Rect box = rect ? rect->LocalRect() : Rect();
  setting = textComponent->GetGenerationSettings({box.width, box.height});
  initFoneSize = textComponent->FontSize();
}

void TextEllipsis::OnFrame() {
  if (!textComponent || textComponent->GetText() == textContent) return;
  textComponent->SetFontSize(initFoneSize);
  SetTextWithEllipsis();
  textContent = textComponent->GetText();
}

void TextEllipsis::SetTextWithEllipsis() {
  if (!textComponent) return;
  const std::string input = textComponent->GetText();
  const Tags tags = FindTags(input);
  std::string plain = input;
  for (auto tag = tags.rbegin(); tag != tags.rend(); ++tag) plain.erase(tag->first, tag->second.size());

  TextGenerator generator;
  generator.Populate(plain, setting);
  const std::u32string characters = DecodeUtf8(plain);
  const auto shown = size_t(generator.VisibleCharacterCount());
  if (shown == 0 || shown >= characters.size()) return textComponent->SetText(plain);
  if (minFontSize < textComponent->FontSize()) textComponent->SetFontSize(minFontSize);
  textComponent->SetText(RecoverHtmlString(EncodeUtf8(characters.substr(0, shown)), tags) + "...");
}

TextEllipsis::Tags TextEllipsis::FindTags(const std::string& text) const {
  constexpr int32_t Patience = 50;  // milliseconds or so, for texts that were made to be slow
  Tags tags;
  UErrorCode status = U_ZERO_ERROR;
  const icu::LocalUTextPointer source(utext_openUTF8(nullptr, text.data(), int64_t(text.size()), &status));
  icu::RegexMatcher matcher(icu::UnicodeString::fromUTF8(htmlPattern), UREGEX_CASE_INSENSITIVE, status);
  if (U_SUCCESS(status)) {
    matcher.setTimeLimit(Patience, status);
    matcher.reset(source.getAlias());
  }
  while (U_SUCCESS(status) && matcher.find(status)) {
    const auto start = size_t(matcher.start64(status)), end = size_t(matcher.end64(status));
    if (end > start) tags.emplace_back(start, text.substr(start, end - start));
  }
  if (U_FAILURE(status)) Console::Warning(Name() + ": can't look for tags: " + u_errorName(status));
  return tags;
}

// Places are those in the tagged text: putting the tags back in order makes them right again.
std::string TextEllipsis::RecoverHtmlString(std::string str, const Tags& tags) {
  for (const auto& [place, tag] : tags) {
    if (place > str.size()) return str + tag;  // closes what the cut has left open
    str.insert(place, tag);
  }
  return str;
}

}  // namespace ui
