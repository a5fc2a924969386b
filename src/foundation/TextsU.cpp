/*
 * Holds one look-up function for the whole program and answers with the English text while none is
 * set.
 */
#include "foundation/TextsU.h"

#include "foundation/TextUtilsU.h"

namespace {
TTextLookup& Lookup() {
  static TTextLookup lookup;
  return lookup;
}
}  // namespace

void SetTextLookup(TTextLookup lookup) {
  Lookup() = std::move(lookup);
}

QString Text(const QString& textId, const QString& english) {
  return Lookup() ? Lookup()(textId, english) : english;
}

QString MultilineText(const QString& textId, const QString& english) {
  return ExpandLineBreakMarkers(Text(textId, english));
}

QString ErrorText(const TError& error) {
  // The arguments go in last, so a "#13#10" inside an argument is not expanded.
  return TError::Format(MultilineText(error.TextId(), error.English()), error.Arguments());
}
