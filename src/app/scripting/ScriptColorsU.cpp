#undef QT_NO_KEYWORDS  // the editor's headers need them
#include "app/scripting/ScriptColorsU.h"

#include <Qsci/qscilexer.h>

#include <QFontDatabase>
#include <vector>

#include "app/controls/LookU.h"
#include "foundation/TextUtilsU.h"
#include "platform/FilesU.h"
#include "platform/StringListU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

namespace {

// Those of the program and those that the user adds, one word a line.
QByteArray ReadKeywords(const char* fileName) {
  QStringList words;
  for (const QString& folder :
       {AppSettings().GetScriptsListFolder(), AppSettings().GetScriptsPath()})
    words += SplitLines(LoadTextFromFile(FindPathIn(folder, fileName)));
  return words.join(u' ').toLower().toUtf8();
}

class TScriptColors : public QsciLexer {
 public:
  TScriptColors(QObject* parent, bool isBasic)
      : QsciLexer(parent),
        FIsBasic(isBasic),
        FKeywords(ReadKeywords(isBasic ? "KEYWORDS.BAS" : "KEYWORDS.PAS")) {
    setDefaultFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    setDefaultColor(Qt::black);
    setDefaultPaper(Qt::white);
  }

  const char* language() const override { return FIsBasic ? "Basic" : "Pascal"; }
  const char* lexer() const override { return FIsBasic ? "vbscript" : "pascal"; }
  bool caseSensitive() const override { return false; }  // nor is the completion then
  const char* keywords(int set) const override {
    return set == 1 ? FKeywords.constData() : nullptr;
  }
  // Only its being there tells the library that there is such a style.
  QString description(int style) const override {
    return style < int(Roles().size()) ? QString::number(style) : QString();
  }
  QColor defaultColor(int style) const override {
    switch (RoleOf(style)) {
      case Keyword:
        return Look::ScriptKeyword;
      case Comment:
        return Look::ScriptComment;
      case String:
        return Look::ScriptString;
      case Number:
        return Look::ScriptNumber;
      default:
        return QsciLexer::defaultColor();
    }
  }
  QFont defaultFont(int style) const override {
    QFont font = QsciLexer::defaultFont();
    font.setBold(RoleOf(style) == Keyword);
    return font;
  }

 private:
  enum TRole { Plain, Keyword, Comment, String, Number };

  // By the numbers of the library's styles.
  const std::vector<TRole>& Roles() const {
    static const std::vector<TRole> pascal = {Plain,   Plain,   Comment, Comment, Comment,
                                              Comment, Comment, Number,  Number,  Keyword,
                                              String,  String,  String,  Plain,   Plain};
    static const std::vector<TRole> basic = {Plain, Comment, Number, Keyword, String,
                                             Plain, Plain,   Plain,  Number,  String};
    return FIsBasic ? basic : pascal;
  }
  TRole RoleOf(int style) const {
    return style >= 0 && style < int(Roles().size()) ? Roles()[size_t(style)] : Plain;
  }

  bool FIsBasic;
  QByteArray FKeywords;
};

}  // namespace

QsciLexer* NewScriptColors(QObject* parent, bool isBasic) {
  return new TScriptColors(parent, isBasic);
}
