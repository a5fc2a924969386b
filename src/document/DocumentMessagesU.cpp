#include "document/DocumentMessagesU.h"

#include <QRegularExpression>
#include <QStringTokenizer>
#include <algorithm>
#include <cstdlib>
#include <functional>
#include <utility>

#include "document/DocumentObjectsU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/TextsU.h"
#include "network/NetworkIntf.h"
#include "platform/ErrorU.h"
#include "program/RVSettingsU.h"
#include "solver/MessageTextsU.h"
#include "solver/SolverWarningsU.h"

using enum TMessageKind;

namespace {

// Equal texts stand together: of a hundred fast pipes one line tells enough.
bool Precedes(const TMessageItem& a, const TMessageItem& b) {
  if (a.Kind != b.Kind) return a.Kind < b.Kind;
  if (a.Kind == mkUser) return false;  // a script tells one thing after the other
  if (const int texts = a.Text.compare(b.Text, Qt::CaseInsensitive); texts != 0) return texts < 0;
  const auto place = [](const TMessageItem& item) {
    return std::pair(ClassifyElementId(item.ElementId), std::abs(item.ElementId));
  };
  return place(a) < place(b);
}

bool IsAbout(const TMessageItem& item) {
  return item.ElementId != 0 && item.Kind != mkCalculationError;
}

}  // namespace

TDocumentMessages::TKey::TKey(const TMessageItem& item)
    : Kind(item.Kind), Id(item.Id), ElementId(item.ElementId) {
  if (Kind == mkDBError || Kind == mkHint || Kind == mkUser) Text = item.Text.toLower();
}

const std::vector<TMessageItem>& TDocumentMessages::Items() const {
  if (!FSorted) std::ranges::stable_sort(FItems, Precedes);
  FSorted = true;
  return FItems;
}

void TDocumentMessages::Add(const TMessageItem& item) {
  const qsizetype count = FKeys.size();
  FKeys.insert(TKey(item));
  if (FKeys.size() == count) return;
  FSorted = FSorted && (FItems.empty() || !Precedes(item, FItems.back()));
  FItems.push_back(item);
  if (IsAbout(item)) FElements.insert(item.ElementId);
}

void TDocumentMessages::Clear() {
  FItems.clear();
  Rebuild();
}

void TDocumentMessages::Clear(std::initializer_list<TMessageKind> kinds) {
  std::erase_if(FItems, [&](const TMessageItem& item) {
    return std::ranges::find(kinds, item.Kind) != kinds.end();
  });
  Rebuild();
}

void TDocumentMessages::ClearCalculation() {
  std::erase_if(FItems, [](const TMessageItem& item) {
    return item.Kind == mkHint ? item.Id == CalculationHint : item.Kind != mkDBError;
  });
  Rebuild();
}

void TDocumentMessages::RemoveElementMessages(int elementId) {
  std::erase_if(FItems, [&](const TMessageItem& item) {
    return IsAbout(item) && item.ElementId == elementId;
  });
  Rebuild();
}

void TDocumentMessages::RemoveMissing(const TNetwork& network) {
  const auto isGone = [&](const TMessageItem& item) {
    return IsAbout(item) && !network.GetIsElementValidById(item.ElementId);
  };
  if (std::erase_if(FItems, isGone) > 0) Rebuild();
}

void TDocumentMessages::Rebuild() {
  FKeys.clear();
  FElements.clear();
  for (const TMessageItem& item : FItems) {
    FKeys.insert(TKey(item));
    if (IsAbout(item)) FElements.insert(item.ElementId);
  }
}

bool TDocumentMessages::Has(TMessageKind kind) const {
  return std::ranges::find(FItems, kind, &TMessageItem::Kind) != FItems.end();
}

TJson TDocumentMessages::ToJson(const QSet<int>& elementIds) const {
  TJson messages = TJson::array();
  for (const TMessageItem& item : Items()) {
    const int id = IsAbout(item) ? item.ElementId : 0;
    if (!elementIds.isEmpty() && !elementIds.contains(id)) continue;
    TJson message = TJson::object();
    JsonWrite(message, "kind", int(item.Kind));
    JsonWrite(message, "id", id);
    JsonWrite(message, "name", MessageCaption(item));
    JsonWrite(message, "description", MessageNote(item));
    messages.push_back(std::move(message));
  }
  TJson result = TJson::object();
  JsonWrite(result, "messages", std::move(messages));
  return result;
}

QString MessageCaption(const TMessageItem& item) {
  const bool isNamed = item.Kind == mkCalculationError && IsElementInErrorText(item.Id);
  if (item.ElementId == 0 || isNamed) return item.Text;
  return QStringLiteral("%1 [%2]").arg(item.Text, QString::number(item.ElementId));
}

QString NamedMessageCaption(const TMessageItem& item, TNetwork& network) {
  const QString caption = MessageCaption(item);
  if (item.ElementId == 0 || !network.GetIsElementValidById(item.ElementId)) return caption;
  constexpr int longestName = 1000;  // windows take minutes for one of a million letters
  const QString name = network.Row(item.ElementId).Text(fmUniqueName).left(longestName);
  if (name.isEmpty()) return caption;
  const QString number = QStringLiteral(" [%1]").arg(item.ElementId);
  if (caption.endsWith(number)) return caption.chopped(number.size()) + " - " + name + number;
  return caption + " - " + name;  // the number is within the text
}

QString MessageNote(const TMessageItem& item) {
  const QString element = QString::number(item.ElementId);
  switch (item.Kind) {
    case mkDBError:
      return TError::Format(
          Text("_DBErrorNote0",
               "The data for Element %1 cannot be found in the current dataset. Choose another in "
               "the Input Editor, or add it to the database and take Database, Refresh Flowsheet "
               "Data."),
          {element});
    case mkBuildError:
      return GetBuildErrorNote(item.Id);
    case mkCalculationError:
      // Without a number it is one that a file was saved with, and its text says all.
      return item.Id == 0 ? QString() : GetCalculationErrorNote(item.Id, item.ElementId);
    case mkWarning:
      return GetSolverWarningNote(item.Id);
    case mkHint:
    case mkUser:
      return {};
  }
  return {};
}

TMessageItem CalculationErrorMessage(int error, int elementId, const QString& reason) {
  const QString text = GetCalculationErrorText(error, elementId);
  return {error, mkCalculationError, reason.isEmpty() ? text : text + ": " + reason, elementId};
}

TMessageItem BuildErrorMessage(int error, int elementId) {
  return {error, mkBuildError, GetBuildErrorText(error), elementId};
}

TMessageItem SolverWarningMessage(int warning, int elementId) {
  return {warning, mkWarning, SolverWarningText(warning), elementId};
}

// What was found to flow or stand in an element, where that has another name than what was entered.
static QString OtherFluidIn(const TElementRow& element) {
  static const QRegularExpression byMass(QStringLiteral("\"([^\"]*) \\(m\\)="));
  QStringList names;
  auto found = byMass.globalMatch(element.Text(fmResultFluid));
  while (found.hasNext()) names += found.next().captured(1);
  const QString fluid = names.join(", ");
  if (fluid == element.Text(fmFluid)) return {};
  return ". " + TError::Format(Text("_HoldsFluid", "It holds %1"), {fluid});
}

std::vector<TMessageItem> GetSolverWarnings(TNetwork& network, bool areCleared) {
  const auto& chosen = AppDocumentObjects().Settings.Environment.WarningIds.Values();
  const QSet<int> shown(chosen.begin(), chosen.end());
  std::vector<TMessageItem> messages;
  QHash<int, QString> texts;
  const QVector<int> ids = network.GetElementNumbers(
      [](const TElementRow& element) { return !element.Text(fmComponentWarnings).isEmpty(); });
  for (const int id : ids) {
    const QString warnings = network.Row(id).Text(fmComponentWarnings);
    for (const QStringView part : qTokenize(warnings, u';', Qt::SkipEmptyParts)) {
      const int warning = part.toInt();
      if (shown.contains(warning) == areCleared) continue;
      QString& text = texts[warning];
      if (text.isEmpty()) text = SolverWarningText(warning);
      const bool namesFluid = warning == swHoldsFluidOfNetwork;
      messages.push_back(
          {warning, mkWarning, namesFluid ? text + OtherFluidIn(network.Row(id)) : text, id});
    }
  }
  return messages;
}

TDocumentMessages GetReportMessages(const TDocumentMessages& messages, TNetwork& network,
                                    bool selectedOnly, bool withCleared) {
  const auto isReported = [&](const TMessageItem& item) {
    return item.Kind != mkUser && (!selectedOnly || item.ElementId == 0 ||
                                   network.Selection().isElementSelectedById(item.ElementId));
  };
  TDocumentMessages report;
  for (const TMessageItem& item : messages.Items())
    if (isReported(item)) report.Add(item);
  std::vector<TMessageItem> cleared = GetSolverWarnings(network, true);
  std::erase_if(cleared, std::not_fn(isReported));
  if (withCleared)
    for (const TMessageItem& item : cleared) report.Add(item);
  else if (report.Items().empty() && !cleared.empty())
    report.Add({CalculationHint, mkHint,
                Text("_ReportClearedWarnings",
                     "There are no warnings but those that were cleared in Warning and Hints.")});
  return report;
}

namespace {

TMessageItem LinkErrorMessage(int elementId, int code, const QString& what, const QString& name) {
  return {code, mkDBError, TError::Format(Text("_DBError0", "Cannot find %1 %2"), {what, name}),
          elementId};
}

}  // namespace

TMessageItem MissingComponentMessage(int elementId, int kind, const QString& name) {
  return LinkErrorMessage(elementId, kind,
                          Text(QStringLiteral("strKind%1").arg(kind), ElementKindName(kind)), name);
}

TMessageItem MissingFluidMessage(int elementId, const QString& fluid) {
  return LinkErrorMessage(elementId, 0, Text("_Fluid", "Fluid"), fluid);
}

TMessageItem MissingSolidMessage(int elementId, const QString& solid) {
  return LinkErrorMessage(elementId, 0, Text("_Solid", "Solid"), solid);
}
