/*
 * Composes the captions under which elements appear: a kind, a detail such as type, size or
 * component, a name and a number. GetElementKindDescription joins the palette caption with what
 * Detail finds for the kind. The other functions choose between name, description and number,
 * falling back on one when another is missing.
 */
#include "network/ElementCaptionsU.h"

#include "datastore/PaletteU.h"
#include "dictionary/InputRowU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "network/PipeRoutinesU.h"
#include "platform/NumberFormatU.h"
#include "program/AppObjectsU.h"

namespace {

// The pick list from which a junction takes its type.
int JunctionTypeList(int kind) {
  switch (kind) {
    case ekBend:
    case ekTee:
      return 38;
    case ekMitreBend:
      return 40;
    case ekWye:
      return 41;
    case ekCross:
      return 43;
    default:
      // No pick list, which Detail recognizes by the negative number.
      return -1;
  }
}

QString ComponentDetail(const TElementRow& element) {
  return element.Integer(fmAutoSize) == 1 ? GetAutoSizeText(element)
                                          : element.Text(fmComponentDBName);
}

QString PipeDetail(const TElementRow& pipe) {
  if (HasDatabaseSize(pipe)) return pipe.Text(fmPipeDescription);
  // Without a database size the dimensions come from the columns that the section names for this
  // geometry; an unknown geometry gives no detail.
  const TPipeSection* section = PipeSectionOf(pipe.Integer(fmPipeGeometry));
  if (!section) return {};
  QString size = FloatToText(pipe.Float(section->Size1));
  // A section with one dimension names the same column twice and shows it once. Sizes 200 and 100
  // in mm read "200 x 100 mm", a single size 100 reads "100 mm".
  if (section->Size2 != section->Size1) size += " x " + FloatToText(pipe.Float(section->Size2));
  return size + u' ' + AppUnitServer().GetUnitName(pipe.Integer(section->Unit));
}

// The order of the cases matters: flow direction, junction type and relief valve role come before
// the test of kindOnly, so they are shown even when only the kind is asked for. Pipe sizes and
// other components are left out then.
QString Detail(const TElementRow& element, int kind, bool kindOnly) {
  if (kind == ekKnownFlow)
    return element.Integer(fmBoundaryFlowDirection) == -1 ? Text("_KnownFlowDirectionIn", "(In)")
                                                          : Text("_KnownFlowDirectionOut", "(Out)");
  if (const int list = JunctionTypeList(kind); list >= 0)
    return TranslatedPickListLabel(list, element.Integer(fmComponentNameIndex));
  if (kind == ekReliefValve)
    return element.Integer(fmReliefValveRole) == 1 ? TranslatedPickListLabel(73, 1)
                                                   : ComponentDetail(element);
  if (kindOnly) return {};
  if (IsPipeKind(kind)) return PipeDetail(element);
  // Only these may do without a component. Others keep something else in the property's place.
  const bool mayLackComponent = kind >= ekGenericK && kind <= ekGenericKv;
  return mayLackComponent && element.Integer(fmUseComponentDatabase) != 1
             ? QString()
             : ComponentDetail(element);
}

}  // namespace

QString GetPaletteCaption(int kind) {
  return Text("strKind" + QString::number(kind), AppRDBDatabase().Palette().GetName(kind));
}

QString GetAutoSizeText(const TElementRow& element) {
  return element.Integer(fmAutoSizeType) == 1
             ? Text("_AutoSizedOnPressureLossGain", "Sized on Pressure Loss/Gain")
             : Text("_AutoSizedOnFlow", "Sized on Flow");
}

QString GetElementKindDescription(const TElementRow& element, int kind, bool kindOnly) {
  const QString caption = GetPaletteCaption(kind);
  // An open pipe is described by its caption alone, and an empty detail also drops the dash.
  const QString detail = kind == ekOpenPipe ? QString() : Detail(element, kind, kindOnly);
  return detail.isEmpty() ? caption : caption + " - " + detail;
}

QString GetElementDisplayName(const TElementRow& element) {
  const QString name = element.Text(fmUniqueName);
  // The brackets show that a description stands in for a missing name.
  return name.isEmpty() ? u'[' + GetElementDescription(element, false) + u']' : name;
}

QString GetNameWithNumber(const TElementRow& element) {
  // Both texts go in with a single call of arg, so a name that itself contains "%2" is not taken
  // for a placeholder.
  return QStringLiteral("%1 [%2]").arg(GetElementDisplayName(element),
                                       QString::number(element.Id()));
}

// Without a name the number is all that a column of elements needs.
QString GetNumberWithName(const TElementRow& element) {
  return element.Text(fmUniqueName).isEmpty() ? QString::number(element.Id())
                                              : GetNameWithNumber(element);
}

QString GetGraphicObjectCaption(const TElementRow& element) {
  const int kind = element.Kind();
  return Text("strKind" + QString::number(kind), ElementKindName(kind)) + u'_' +
         QString::number(element.Id());
}

QString GetElementsListCaption(const TElementRow& element, bool byDescription) {
  // Graphic objects keep their own caption, whatever byDescription says.
  if (IsGraphicKind(element.Kind())) return GetGraphicObjectCaption(element);
  return byDescription ? GetElementDescription(element, false) : GetElementDisplayName(element);
}
