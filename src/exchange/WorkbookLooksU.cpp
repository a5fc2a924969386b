#include "exchange/WorkbookLooksU.h"

#include <algorithm>

TWorkbookLooks::TWorkbookLooks(const QByteArray& styles, const QString& workbook)
    : FStyles(styles), FWorkbook(workbook) {
  bool isOfCells = false;
  RewritePart(styles, workbook, [&](auto& reader, auto&) {
    const QStringView name = reader.name();
    if (name == u"numFmt") {
      const int format = AttributeOf(reader, "numFmtId").toInt();
      FLargestFormat = std::max(FLargestFormat, format);
      if (AttributeOf(reader, "formatCode") == "General") FOpenFormats.insert(format);
    }
    if (name == u"cellXfs") isOfCells = true;
    if (name == u"cellStyles" || name == u"dxfs") isOfCells = false;
    if (!isOfCells) return TPartEdit::None;
    if (name == u"xf") FLooks.push_back({reader.attributes(), {}, {}});
    if (name == u"alignment" && !FLooks.empty()) FLooks.back().Alignment = reader.attributes();
    if (name == u"protection" && !FLooks.empty()) FLooks.back().Protection = reader.attributes();
    return TPartEdit::None;
  });
  FOwnCount = int(FLooks.size());
}

const QXmlStreamAttributes& TWorkbookLooks::AlignmentOf(int look) const {
  static const QXmlStreamAttributes none;
  return look >= 0 && look < int(FLooks.size()) ? FLooks[size_t(look)].Alignment : none;
}

bool TWorkbookLooks::Wraps(int look) const {
  const QStringView wraps = AlignmentOf(look).value("wrapText");
  return wraps == u"1" || wraps == u"true";
}

int TWorkbookLooks::Variant(int look, TNumbers numbers, bool isAtRight) {
  if (look < 0 || look >= FOwnCount) return look;
  TLook variant = FLooks[size_t(look)];
  if (!FOpenFormats.contains(variant.Format.value("numFmtId").toInt())) numbers = {};
  const QStringView across = variant.Alignment.value("horizontal");
  isAtRight = isAtRight && (across.isEmpty() || across == u"general");
  const bool hasFormat = numbers != TNumbers();
  if (!hasFormat && !isAtRight) return look;
  numbers.Decimals = std::min(numbers.Decimals, 15);
  const auto [made, isNew] = FVariants.try_emplace({look, numbers, isAtRight}, int(FLooks.size()));
  if (!isNew) return made->second;
  const auto set = [](QXmlStreamAttributes& attributes, const QString& name, const QString& text) {
    attributes.removeIf([&](const auto& item) { return item.qualifiedName() == name; });
    attributes.append(name, text);
  };
  if (hasFormat) {
    const int next = FLargestFormat + 1 + int(FFormats.size());
    set(variant.Format, "numFmtId",
        QString::number(FFormats.try_emplace(numbers, next).first->second));
    set(variant.Format, "applyNumberFormat", "1");
  }
  if (isAtRight) {
    set(variant.Alignment, "horizontal", "right");
    if (!hasFormat) set(variant.Alignment, "indent", "1");
    set(variant.Alignment, "wrapText", "0");
    set(variant.Format, "applyAlignment", "1");
  }
  FLooks.push_back(variant);
  return made->second;
}

QByteArray TWorkbookLooks::Xml() const {
  const auto writeFormats = [&](QXmlStreamWriter& writer) {
    for (const auto& [numbers, id] : FFormats) {
      QString code = numbers.Decimals < 0 ? "General" : "0";
      if (numbers.Decimals > 0) code += u'.' + QString(numbers.Decimals, u'0');
      if (!numbers.Unit.isEmpty()) code += "\" " + QString(numbers.Unit).remove(u'"') + u'"';
      writer.writeEmptyElement("numFmt");
      writer.writeAttribute("numFmtId", QString::number(id));
      // With room for another digit at the right, or a number touches the text behind it.
      writer.writeAttribute("formatCode", code + "_0");
    }
  };
  const auto writeLooks = [&](QXmlStreamWriter& writer) {
    for (const TLook& look : FLooks) {
      writer.writeStartElement("xf");
      WriteAttributes(writer, look.Format);
      for (const auto& [name, attributes] :
           {std::pair("alignment", &look.Alignment), std::pair("protection", &look.Protection)}) {
        if (attributes->isEmpty()) continue;
        writer.writeEmptyElement(name);
        WriteAttributes(writer, *attributes);
      }
      writer.writeEndElement();
    }
  };
  const bool hasFormats = FStyles.contains("<numFmts");
  return RewritePart(FStyles, FWorkbook, [&](auto& reader, auto& writer) {
    const QStringView name = reader.name();
    if (name == u"numFmts") {
      WriteStartOf(writer, reader, {{"count", {}}});
      writeFormats(writer);
      return TPartEdit::Begun;
    }
    if (name == u"styleSheet" && !hasFormats && !FFormats.empty()) {
      WriteStartOf(writer, reader);
      writer.writeStartElement("numFmts");
      writeFormats(writer);
      writer.writeEndElement();
      return TPartEdit::Begun;
    }
    if (name != u"cellXfs") return TPartEdit::None;
    WriteStartOf(writer, reader, {{"count", QString::number(FLooks.size())}});
    writeLooks(writer);
    writer.writeEndElement();
    reader.skipCurrentElement();
    return TPartEdit::Done;
  });
}
