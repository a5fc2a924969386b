/*
 * Loads, saves and sorts action items, in a binary stream or an ini file. The list puts its owners
 * and categories ahead of the items, which the base class handles, and reads them back in that
 * order. Status numbers from either source pass through ToStatus. The version number decides how
 * stream texts are read, while writing has a single form.
 */
#include "network/ToDoU.h"

#include <algorithm>

#include "foundation/TextsU.h"

namespace {

QString ReadText(TExtStream& stream, double verNo) {
  return verNo >= FirstWideTextVersion ? stream.ReadVarString() : stream.ReadVarStringAnsi();
}

// Any number other than 1 becomes open, so a value unknown to the enum never gets into an item.
TToDoStatus ToStatus(int value) {
  return value == int(TToDoStatus::tsDone) ? TToDoStatus::tsDone : TToDoStatus::tsOpen;
}

// Negative, zero or positive as a sorts before, with or after b. An unknown column is compared by
// action item, just as ActionItem itself is.
int Compare(const TToDo& a, const TToDo& b, int column) {
  switch (column) {
    case TToDoList::Status:
      return int(a.FStatus) - int(b.FStatus);
    case TToDoList::Priority:
      // Compared instead of subtracted, because the difference of two distant integers could
      // overflow.
      return a.FPriority < b.FPriority ? -1 : a.FPriority > b.FPriority;
    case TToDoList::Owner:
      return a.FOwner.compare(b.FOwner, Qt::CaseInsensitive);
    case TToDoList::Category:
      return a.FCategory.compare(b.FCategory, Qt::CaseInsensitive);
    default:
      return a.FActionItem.compare(b.FActionItem, Qt::CaseInsensitive);
  }
}

}  // namespace

QString TToDo::StatusText() const {
  return FStatus == TToDoStatus::tsDone ? Text("strToDoDone", "Done") : Text("strToDoOpen", "Open");
}

// The fields carry no tags in the stream, so their order here must match WriteToStream. The result
// is true whatever was read.
bool TToDo::ReadFromStream(TExtStream& stream, double verNo) {
  FStatus = ToStatus(stream.ReadInteger());
  FActionItem = ReadText(stream, verNo);
  FPriority = stream.ReadInteger();
  FOwner = ReadText(stream, verNo);
  FCategory = ReadText(stream, verNo);
  return true;
}

void TToDo::WriteToStream(TExtStream& stream) const {
  stream.WriteInteger(int(FStatus));
  stream.WriteVarString(FActionItem);
  stream.WriteInteger(FPriority);
  stream.WriteVarString(FOwner);
  stream.WriteVarString(FCategory);
}

// The postfix is added to each key, which lets several items share a section: with "3" the status
// stands under "Status3".
bool TToDo::ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                            const QString& postFix) {
  FStatus = ToStatus(ini.ReadInteger(section, "Status" + postFix));
  FActionItem = ini.ReadString(section, "ActionItem" + postFix);
  FPriority = ini.ReadInteger(section, "Priority" + postFix);
  FOwner = ini.ReadString(section, "Owner" + postFix);
  FCategory = ini.ReadString(section, "Category" + postFix);
  return true;
}

void TToDo::WriteToIniFile(TExtIniFile& ini, const QString& section, const QString& postFix) const {
  ini.WriteInteger(section, "Status" + postFix, int(FStatus));
  ini.WriteString(section, "ActionItem" + postFix, FActionItem);
  ini.WriteInteger(section, "Priority" + postFix, FPriority);
  ini.WriteString(section, "Owner" + postFix, FOwner);
  ini.WriteString(section, "Category" + postFix, FCategory);
}

void TToDoList::Sort(int column, bool ascending) {
  // Being stable, the sort keeps the earlier order among equals: sorting by owner and then by
  // status leaves the owners in order within each status.
  std::stable_sort(Items().begin(), Items().end(), [&](const auto& a, const auto& b) {
    // Descending swaps the arguments and keeps the strict "less than". Negating the result would
    // make equal items precede each other, which std::stable_sort does not allow.
    return ascending ? Compare(*a, *b, column) < 0 : Compare(*b, *a, column) < 0;
  });
}

bool TToDoList::ReadFromStream(TExtStream& stream, double verNo) {
  const bool wide = verNo >= FirstWideTextVersion;
  // Both lists must be consumed before the base class reads, as they stand ahead of the items.
  FOwners = wide ? stream.ReadStrings() : stream.ReadStringsAnsi();
  FCategories = wide ? stream.ReadStrings() : stream.ReadStringsAnsi();
  return TExtObjectList::ReadFromStream(stream, verNo);
}

void TToDoList::WriteToStream(TExtStream& stream) const {
  stream.WriteStrings(FOwners);
  stream.WriteStrings(FCategories);
  TExtObjectList::WriteToStream(stream);
}

bool TToDoList::ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                                const QString& postFix) {
  FOwners = ini.ReadStrings(section + "Owners");
  FCategories = ini.ReadStrings(section + "Categories");
  return TExtObjectList::ReadFromIniFile(ini, section, postFix);
}

void TToDoList::WriteToIniFile(TExtIniFile& ini, const QString& section,
                               const QString& postFix) const {
  ini.WriteSection(section + "Owners", FOwners);
  ini.WriteSection(section + "Categories", FCategories);
  TExtObjectList::WriteToIniFile(ini, section, postFix);
}
