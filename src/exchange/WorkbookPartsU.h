// A workbook (".xlsx") as what it is, an archive of XML parts that refer to each other: to change
// something in it and leave the rest as the user's spreadsheet program wrote it.
#pragma once

#include <QByteArray>
#include <QString>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>
#include <functional>
#include <map>
#include <optional>
#include <vector>

// --- Elements of a part. They keep the prefixes that they have.

QString AttributeOf(const QXmlStreamReader& reader, const char* name);  // "" for none

// Attributes to set; nothing removes one.
using TAttributeChanges = std::map<QString, std::optional<QString>>;
void WriteAttributes(QXmlStreamWriter& writer, const QXmlStreamAttributes& attributes,
                     TAttributeChanges changes = {});
void WriteStartOf(QXmlStreamWriter& writer, const QXmlStreamReader& reader,
                  const TAttributeChanges& changes = {});

// What was done with an element: nothing, it was begun, or it was read to its end.
enum class TPartEdit { None, Begun, Done };
using TElementEdit = std::function<TPartEdit(QXmlStreamReader&, QXmlStreamWriter&)>;

// Copies a part, as far as nobody else writes it. The name of the workbook is for errors.
QByteArray RewritePart(
    const QByteArray& xml, const QString& workbook, const TElementEdit& edit,
    const std::function<QString(const QString& element, const QString& text)>& editText = {});

class TWorkbookParts {
 public:
  // What one part refers to.
  struct TRelation {
    QString Id;
    QString Type;  // the last word of it
    QString Path;  // "" for what is not in the workbook
  };

  // Throws for a file that is missing or no archive.
  explicit TWorkbookParts(const QString& fileName);
  const QString& FileName() const { return FFileName; }

  bool Has(const QString& path) const { return FContents.contains(path); }
  const QByteArray& operator[](const QString& path) const;  // throws when there is none
  void Set(const QString& path, const QByteArray& content) { FContents[path] = content; }
  // Forgotten, too, where the workbook lists its parts.
  void Remove(const QString& path);
  void Rewrite(
      const QString& path, const TElementEdit& edit,
      const std::function<QString(const QString& element, const QString& text)>& editText = {});

  std::vector<TRelation> Relations(const QString& part) const;  // of the workbook itself for ""
  static QString RelationsPath(const QString& part);

  void Save(const QString& fileName);

 private:
  void ForgetRemoved();

  QString FFileName;
  std::map<QString, QByteArray> FContents;
};
