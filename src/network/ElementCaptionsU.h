// The short captions by which lists, reports and scripts name an element: its kind with what tells
// it from others of the kind, such as the component, the size of a pipe or how it is sized.
#pragma once

#include <QString>

#include "foundation/ElementKindsU.h"
#include "network/ElementU.h"

QString GetPaletteCaption(int kind);  // the kind's name in the component palette
QString GetAutoSizeText(const TElementRow& element);
// With kindOnly the data that only some elements of the kind share is left out. The element may
// still be of another kind than the one described.
QString GetElementKindDescription(const TElementRow& element, int kind, bool kindOnly);
inline QString GetElementDescription(const TElementRow& element, bool kindOnly) {
  return GetElementKindDescription(element, element.Kind(), kindOnly);
}
// The user's name of the element, or else its description in brackets.
QString GetElementDisplayName(const TElementRow& element);
QString GetNameWithNumber(const TElementRow& element);        // "HX-5 [43]"
QString GetNumberWithName(const TElementRow& element);        // the same, or "43"
QString GetGraphicObjectCaption(const TElementRow& element);  // "Text_20001"
// In the list of elements, by description or by the user's names.
QString GetElementsListCaption(const TElementRow& element, bool byDescription);
// The group under which lists show a kind.
constexpr int ElementsListGroup(int kind) {
  return kind == ekGasRegulator  ? egControllers
         : kind == ekUserDefined ? egResistances
                                 : ElementGroup(kind);
}
