#include "exchange/WorkbookPartsU.h"

#include <utility>

#include "exchange/SheetReaderU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/ZipU.h"

namespace {

constexpr qint64 LargestWorkbook = qint64(1) << 28;  // unpacked
constexpr char ContentTypes[] = "[Content_Types].xml";

}  // namespace

QString AttributeOf(const QXmlStreamReader& reader, const char* name) {
  for (const QXmlStreamAttribute& attribute : reader.attributes())
    if (attribute.name() == QLatin1String(name)) return attribute.value().toString();
  return {};
}

void WriteAttributes(QXmlStreamWriter& writer, const QXmlStreamAttributes& attributes,
                     TAttributeChanges changes) {
  for (const QXmlStreamAttribute& attribute : attributes) {
    const QString name = attribute.qualifiedName().toString();
    const auto change = changes.find(name);
    if (change == changes.end()) {
      writer.writeAttribute(name, attribute.value().toString());
      continue;
    }
    if (change->second) writer.writeAttribute(name, *change->second);
    changes.erase(change);
  }
  for (const auto& [name, value] : changes)
    if (value) writer.writeAttribute(name, *value);
}

void WriteStartOf(QXmlStreamWriter& writer, const QXmlStreamReader& reader,
                  const TAttributeChanges& changes) {
  writer.writeStartElement(reader.qualifiedName().toString());
  WriteAttributes(writer, reader.attributes(), changes);
}

QByteArray RewritePart(
    const QByteArray& xml, const QString& workbook, const TElementEdit& edit,
    const std::function<QString(const QString& element, const QString& text)>& editText) {
  QXmlStreamReader reader(xml);
  reader.setNamespaceProcessing(false);
  QByteArray result;
  QXmlStreamWriter writer(&result);
  QStringList open;
  while (!reader.atEnd()) switch (reader.readNext()) {
      case QXmlStreamReader::StartDocument:
        writer.writeStartDocument("1.0", true);
        break;
      case QXmlStreamReader::StartElement: {
        const QString name = reader.name().toString();
        const TPartEdit done = edit(reader, writer);
        if (done == TPartEdit::Done) break;
        if (done == TPartEdit::None) WriteStartOf(writer, reader);
        open.append(name);
        break;
      }
      case QXmlStreamReader::EndElement:
        writer.writeEndElement();
        if (!open.isEmpty()) open.removeLast();
        break;
      case QXmlStreamReader::Characters: {
        const QString text = reader.text().toString();
        writer.writeCharacters(editText && !open.isEmpty() ? editText(open.last(), text) : text);
        break;
      }
      default:
        break;
    }
  if (reader.hasError()) throw DamagedWorkbook(workbook, reader.errorString());
  return result;
}

TWorkbookParts::TWorkbookParts(const QString& fileName) : FFileName(fileName) {
  const TZipReader zip(ReadWholeFile(fileName), fileName, DamagedWorkbook);
  qint64 left = LargestWorkbook;
  for (const TZipEntry& entry : zip.Entries()) {
    QByteArray& content = FContents[entry.Name];
    content = zip.Read(entry.Name, left);
    left -= content.size();
  }
}

const QByteArray& TWorkbookParts::operator[](const QString& path) const {
  const auto found = FContents.find(path);
  if (found == FContents.end()) throw DamagedWorkbook(FFileName, "it has no part " + path);
  return found->second;
}

void TWorkbookParts::Remove(const QString& path) {
  FContents.erase(path);
  FContents.erase(RelationsPath(path));
}

void TWorkbookParts::Rewrite(
    const QString& path, const TElementEdit& edit,
    const std::function<QString(const QString& element, const QString& text)>& editText) {
  Set(path, RewritePart((*this)[path], FFileName, edit, editText));
}

QString TWorkbookParts::RelationsPath(const QString& part) {
  const qsizetype name = part.lastIndexOf(u'/') + 1;
  return part.left(name) + "_rels/" + part.mid(name) + ".rels";
}

std::vector<TWorkbookParts::TRelation> TWorkbookParts::Relations(const QString& part) const {
  std::vector<TRelation> relations;
  const auto found = FContents.find(RelationsPath(part));
  if (found == FContents.end()) return relations;
  QXmlStreamReader reader(found->second);
  while (!reader.atEnd()) {
    if (reader.readNext() != QXmlStreamReader::StartElement || reader.name() != u"Relationship")
      continue;
    const bool isOutside = AttributeOf(reader, "TargetMode") == "External";
    relations.push_back(
        {AttributeOf(reader, "Id"), AttributeOf(reader, "Type").section(u'/', -1),
         isOutside ? QString() : SheetPartPath(part, AttributeOf(reader, "Target"))});
  }
  return relations;
}

void TWorkbookParts::ForgetRemoved() {
  const auto forget = [](QXmlStreamReader& reader) {
    reader.skipCurrentElement();
    return TPartEdit::Done;
  };
  bool hasPng = false;
  Rewrite(ContentTypes, [&](auto& reader, auto& writer) {
    if (reader.name() == u"Default")
      hasPng |= AttributeOf(reader, "Extension").compare("png", Qt::CaseInsensitive) == 0;
    if (reader.name() != u"Override") return TPartEdit::None;
    if (!std::exchange(hasPng, true)) {  // pictures may have been added
      writer.writeEmptyElement("Default");
      writer.writeAttribute("Extension", "png");
      writer.writeAttribute("ContentType", "image/png");
    }
    return Has(AttributeOf(reader, "PartName").mid(1)) ? TPartEdit::None : forget(reader);
  });
  for (const TRelation& book : Relations({})) {
    const QString relations = RelationsPath(book.Path);
    if (book.Type != "officeDocument" || !Has(relations)) continue;
    Rewrite(relations, [&](auto& reader, auto&) {
      const bool isThere = reader.name() != u"Relationship" ||
                           AttributeOf(reader, "TargetMode") == "External" ||
                           Has(SheetPartPath(book.Path, AttributeOf(reader, "Target")));
      return isThere ? TPartEdit::None : forget(reader);
    });
  }
}

void TWorkbookParts::Save(const QString& fileName) {
  ForgetRemoved();
  TZipWriter zip(fileName);
  // Some programs look at the beginning to tell what a file is.
  zip.Add(ContentTypes, (*this)[ContentTypes]);
  for (const auto& [path, content] : FContents)
    if (path != ContentTypes) zip.Add(path, content);
  zip.Save();
}
