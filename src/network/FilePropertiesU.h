// What a network file says about itself: who made it and when, title and subject, custom fields of
// the project, and whether opening it needs a password.
#pragma once

#include <QDateTime>
#include <QStringList>
#include <optional>

#include "foundation/ExtObjectU.h"
#include "foundation/JsonU.h"

class TFileProperties : public TExtObject {
 public:
  QDateTime FDateCreated = QDateTime::currentDateTime();
  QDateTime FLastModified = QDateTime::currentDateTime();
  QString FUser;
  bool FModified = false;
  bool FReadOnly = false;
  bool FEncrypted = false;
  bool FPasswordProtected = false;
  QString FTitle, FSubject, FAuthor, FCompany, FComments;
  QStringList FAdditional;  // custom fields, lines name=type:value

  // The password itself is not kept. An empty one changes nothing, so that a dialog may open with
  // an empty field.
  void SetPassword(const QString& password);
  bool HasPassword() const { return !FPasswordHash.isEmpty(); }
  // Whether this password opens the file; any does when it is not protected.
  bool AcceptsPassword(const QString& password) const;

  // Of a file that was never saved: now.
  QDateTime DateCreated() const;
  QDateTime LastModified() const;
  QString DateCreatedText() const;
  QString LastModifiedText() const;

  // What the user has entered in the field, whose name may be in any case.
  std::optional<QString> CustomField(const QString& name) const;

  // By name in any case, as scripts use them: the names of the members above without "F", and those
  // of custom fields, which go before the five texts. Unknown names give nothing. Passwords can be
  // set but not read.
  QVariant GetProperty(const QString& name) const;
  // Times stay as they are. False for unknown names: no custom field begins here.
  bool SetProperty(const QString& name, const QVariant& value);

  void Initialise() override { *this = {}; }
  bool ReadFromStream(TExtStream& stream, double verNo) override;
  // With the present time as that of the last change.
  void WriteToStream(TExtStream& stream) const override;

  // The member "properties" of a JSON network, without the password.
  void WriteToJSON(TJson& parent) const;
  bool ReadFromJSON(const TJson& properties);

 private:
  QString FPasswordHash;
};
