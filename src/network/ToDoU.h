// The project's list of action items, which travels in the network file.
#pragma once

#include <QStringList>

#include "foundation/ExtObjectU.h"

// These numbers are stored in files, so they must keep their meaning. A further status also needs
// a case in ToStatus, which would otherwise load it as tsOpen.
enum class TToDoStatus : int { tsOpen = 0, tsDone = 1 };

class TToDo : public TExtObject {
 public:
  TToDoStatus FStatus = TToDoStatus::tsOpen;
  QString FActionItem;
  int FPriority = 0;
  QString FOwner;
  QString FCategory;

  QString StatusText() const;

  // Assigning a fresh object takes each field back to its initialiser, so a new field needs a
  // default but no line here.
  void Initialise() override { *this = {}; }
  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& postFix) override;
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& postFix) const override;
};

class TToDoList : public TExtObjectList<TToDo> {
 public:
  // Offered for new items.
  QStringList FOwners;
  QStringList FCategories;

  // Sort takes these as plain integers, and Compare picks the field by them.
  enum TColumn { Status, ActionItem, Priority, Owner, Category };
  void Sort(int column, bool ascending);

  // Empties the owners and categories too, not just the items.
  void Initialise() override { *this = {}; }
  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& postFix = {}) override;
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& postFix = {}) const override;
};
