// What an editor offers while somebody types. The source is hardly ever complete then, so it is not
// parsed: declarations and assignments are found by their form, wherever they stand.
#include <QHash>
#include <algorithm>

#include "scripter/ScriptLexerU.h"
#include "scripter/ScripterU.h"

namespace {

// Offers names for the cursor's place in a source that may not parse. The constructor splits it
// into tokens, then finds the line ranges of routines and last the variables, since each variable
// is filed under the routine whose lines hold it. Names then looks at the text before the cursor:
// after a dot it works out the class of the expression there, or of the With around it, and
// otherwise lists variables, routines and the scripter's names. Classes come from declared types
// or, failing that, from the first useful value assigned. One object answers one question, so
// nothing is kept between calls.
class TCompletion {
 public:
  TCompletion(const TScripter& scripter, const QString& source, qsizetype position)
      : FScripter(scripter), FSource(source), FPosition(std::min(position, source.size())) {
    // Counts from 1 as the lines of tokens do: with two line breaks before the cursor this gives
    // 3.
    FLine = int(source.left(FPosition).count('\n')) + 1;
    ReadAll(source);
    // Must come before ReadVariables, whose Add asks RoutineAt where a name stands.
    ReadRoutines();
    ReadVariables();
  }

  // The typed start of the name is only skipped, not used to filter: the lists come back whole.
  QStringList Names() {
    // The start of the name that is being typed.
    qsizetype end = FPosition;
    while (end > 0 && IsNamePart(FSource[end - 1])) --end;
    if (end > 0 && FSource[end - 1] == '.') {
      if (!IsToken(end - 1)) return {};  // it ends a sentence in a comment or text
      const QString expression = ExpressionBefore(end - 1);
      // Empty where a blank or the start of the line precedes the dot, as in ".Text" within a
      // With.
      const auto type = expression.isEmpty() ? OfWith() : ClassOf(expression);
      return type ? type->Completion() : QStringList();
    }
    QStringList result;
    for (auto name = FVariables.begin(); name != FVariables.end(); ++name)
      if (IsSeen(*name)) result += "var " + name->Name;
    for (const TRoutine& routine : FRoutines) result += routine.Signature;
    // The hash gives its variables in no fixed order, so they are sorted here together with the
    // routines. The scripter's names follow as they come.
    result.sort(Qt::CaseInsensitive);
    return result + FScripter.Completion({});
  }

 private:
  // What is known of one name. Type and Value are both just text, which ClassOfName turns into a
  // class when somebody asks.
  struct TVariable {
    QString Name;
    QString Type;   // as declared
    QString Value;  // an expression that it gets
    // An index into FRoutines, or -1 outside of all routines.
    int Routine = -1;
  };
  struct TRoutine {
    QString Signature;
    int From = 0;  // lines
    int To = 0;
  };

  static bool IsNamePart(QChar c) { return c.isLetterOrNumber() || c == '_'; }

  // Without the lines that cannot be read, as one with a text that is still open.
  void ReadAll(const QString& source) {
    QStringList lines = source.split('\n');
    // Each failed attempt empties the line that the error names and reads all again. The line is
    // emptied, not removed, so that the numbers of the following lines stay true. With an error
    // that names no line, or after 20 attempts, there are no tokens and only the scripter's names
    // are left to offer.
    for (int attempt = 0; attempt < 20; ++attempt) {
      try {
        FTokens = ReadTokens(lines.join('\n'), FScripter.IsBasic());
        return;
      } catch (const TScriptError& error) {
        if (error.Line < 1 || error.Line > lines.size()) return;
        lines[error.Line - 1].clear();
      }
    }
  }

  bool IsToken(qsizetype place) const {
    // Columns count from 1: a dot at place 12 in a line that begins at 10 is in column 3. In the
    // first line lastIndexOf gives -1, so the line starts at 0. Only places in the cursor's line
    // can be asked for.
    const qsizetype lineStart = FSource.left(place).lastIndexOf('\n') + 1;
    return std::ranges::any_of(FTokens, [&](const TToken& token) {
      return token.Line == FLine && token.Column == place - lineStart + 1;
    });
  }

  // Past the end there is an empty token, so callers may look ahead without checking. A place of 0
  // less 1 wraps to the greatest number and ends here, too.
  const TToken& At(std::size_t place) const {
    static const TToken none;
    return place < FTokens.size() ? FTokens[place] : none;
  }
  bool Is(std::size_t place, const char* key) const {
    return At(place).Key == QLatin1StringView(key);
  }

  bool IsRoutine(std::size_t place) const {
    return Is(place, "function") || Is(place, "procedure") || Is(place, "sub");
  }

  void ReadRoutines() {
    for (std::size_t i = 0; i < FTokens.size(); ++i) {
      // "End Sub" and "Exit Function" contain the word but begin no routine.
      const bool isEnd = i > 0 && (Is(i - 1, "end") || Is(i - 1, "exit"));
      if (!IsRoutine(i) || isEnd || At(i + 1).Kind != TTokenKind::Name) continue;
      TRoutine& routine = FRoutines.emplace_back();
      routine.Signature = (Is(i, "function") ? "function " : "procedure ") + At(i + 1).Text;
      std::size_t end = i + 2;
      if (Is(end, "(")) {
        for (; end < FTokens.size() && !Is(end, ")"); ++end) {
          // Puts a blank before all but the first token after the bracket and punctuation: the
          // tokens of (a, b: Integer) become "(a, b: Integer)" again, however they were spaced.
          const bool isApart = end > i + 3 && !Is(end, ",") && !Is(end, ";") && !Is(end, ":");
          routine.Signature += (isApart ? " " : "") + At(end).Text;
        }
        routine.Signature += ")";
      }
      routine.From = At(i).Line;
      routine.To = EndOfRoutine(end);
    }
  }

  // In Pascal, begin, case and try each need an end: "begin try end end" counts 1, 2, 1, 0 and
  // closes at the second end. In Basic the first End Sub or End Function closes.
  int EndOfRoutine(std::size_t place) const {
    int open = 0;
    for (; place < FTokens.size(); ++place) {
      if (FScripter.IsBasic()) {
        if (Is(place, "end") && (Is(place + 1, "sub") || Is(place + 1, "function")))
          return At(place).Line;
        continue;
      }
      if (Is(place, "begin") || Is(place, "case") || Is(place, "try")) ++open;
      if (Is(place, "end") && --open <= 0) return At(place).Line;
    }
    // A routine still being typed has no end yet, so it reaches to the end of the source.
    return INT_MAX;
  }

  int RoutineAt(int line) const {
    // Where ranges overlap the later routine wins, as FRoutines follows the order of the source.
    int found = -1;
    for (std::size_t i = 0; i < FRoutines.size(); ++i)
      if (FRoutines[i].From <= line && line <= FRoutines[i].To) found = int(i);
    return found;
  }
  bool IsSeen(const TVariable& variable) const {
    return variable.Routine < 0 || variable.Routine == RoutineAt(FLine);
  }

  TVariable& Add(const TToken& name) {
    const int routine = RoutineAt(name.Line);
    // Equal names in different routines stay apart: "count 0" and "count 2" are two entries,
    // "count -1" is the outer one. A second find of the same name in the same routine updates its
    // entry.
    TVariable& variable = FVariables[name.Key + " " + QString::number(routine)];
    variable.Name = name.Text;
    variable.Routine = routine;
    return variable;
  }

  // As the first of a list: var a, b; or procedure P(a, b).
  bool IsDeclared(std::size_t place) const {
    // In "procedure P(a" the bracket stands one token before a and the keyword three before it,
    // hence the check that place is above 2.
    return place > 0 && (Is(place - 1, "var") || Is(place - 1, "const") ||
                         (place > 2 && Is(place - 1, "(") && IsRoutine(place - 3)));
  }

  void ReadVariables() {
    bool isDeclaring = false;
    bool isList = false;  // of declared names
    for (std::size_t i = 0; i < FTokens.size(); ++i) {
      const TToken& token = At(i);
      // A bracket counts as well, because parameters are declared within one.
      if (Is(i, "var") || Is(i, "dim") || Is(i, "const") || Is(i, "(")) isDeclaring = true;
      if (Is(i, "begin") || token.Kind == TTokenKind::NewLine) isDeclaring = isList = false;
      if (IsRoutine(i)) isList = false;
      if (token.Kind != TTokenKind::Name) continue;
      // Once a first name was declared, those after a comma or semicolon belong to the list, until
      // begin, a new line token or another routine ends it.
      isList |= IsDeclared(i);
      // Only where a statement can begin does a name with an assignment sign mean a variable.
      // After a dot it would be a member.
      const bool isStart = i == 0 || At(i - 1).Kind == TTokenKind::NewLine || Is(i - 1, ";") ||
                           Is(i - 1, "begin") || Is(i - 1, "then") || Is(i - 1, "else") ||
                           Is(i - 1, "do") || Is(i - 1, "set") || Is(i - 1, "for") ||
                           Is(i - 1, ":") || Is(i - 1, "repeat");
      // In Pascal a colon alone is not enough, since it may also follow a label in a case.
      if (FScripter.IsBasic() ? Is(i + 1, "as") : Is(i + 1, ":") && isDeclaring) {
        // "As New TList" has its type one token later: the comparison adds 1 when New is there.
        const std::size_t type = i + 2 + Is(i + 2, "new");
        TVariable& variable = Add(token);
        variable.Type = At(type).Text;
        for (std::size_t k = i; k >= 2 && Is(k - 1, ",") && At(k - 2).Kind == TTokenKind::Name;
             k -= 2)
          Add(At(k - 2)).Type = variable.Type;
      } else if (FScripter.IsBasic() && i > 0 &&
                 (Is(i - 1, "dim") || (isDeclaring && Is(i - 1, ",")))) {
        Add(token);
      } else if (isList && (IsDeclared(i) || Is(i - 1, ",") || Is(i - 1, ";")) &&
                 At(i + 1).Kind != TTokenKind::Name) {
        Add(token);
      } else if (isStart && Is(i + 1, FScripter.IsBasic() ? "=" : ":=")) {
        // An outer variable of that name is meant, when there is one.
        const auto outer = FVariables.constFind(token.Key + " -1");
        // The routine's own variable comes before an outer one of the same name.
        const bool isKnown =
            FVariables.contains(token.Key + " " + QString::number(RoutineAt(token.Line)));
        TVariable& variable =
            outer != FVariables.constEnd() && !isKnown ? FVariables[token.Key + " -1"] : Add(token);
        // The first text found stays. TextFrom gives none for what begins with neither a name, a
        // bracket nor a dot, so a later assignment can still supply one.
        if (variable.Value.isEmpty()) variable.Value = TextFrom(i + 2);
      }
    }
  }

  // The expression that begins with a token, up to the end of its chain of members.
  QString TextFrom(std::size_t place) const {
    // Outside of brackets only names and dots go on: "Lines[i + 1].Text + s" gives
    // "Lines[i+1].Text". Within them everything is taken, with a blank between neighbouring names
    // so that they do not become one.
    QString text;
    int open = 0;
    for (; place < FTokens.size(); ++place) {
      const TToken& token = At(place);
      if (token.Kind == TTokenKind::NewLine || Is(place, ";")) break;
      if (Is(place, "(") || Is(place, "[")) ++open;
      const bool isName = token.Kind == TTokenKind::Name;
      if (open == 0 && !isName && !Is(place, ".")) break;
      text += isName && !text.isEmpty() && IsNamePart(text.back()) ? " " + token.Text : token.Text;
      if ((Is(place, ")") || Is(place, "]")) && --open < 0) break;
    }
    return text;
  }

  // Up to a dot, back over names, dots and whatever stands in brackets.
  QString ExpressionBefore(qsizetype dot) const {
    qsizetype start = dot;
    // Counts closing brackets that still wait for their opening one. For "x := Find(a, b)." the
    // walk passes the blank inside them and stops at the one before Find. An opening bracket
    // without a partner ends it: "Show(List." gives "List".
    int open = 0;
    while (start > 0) {
      const QChar c = FSource[start - 1];
      if (c == '\n' || c == '\r') break;
      if (c == ')' || c == ']') ++open;
      if ((c == '(' || c == '[') && --open < 0) break;
      if (open == 0 && !IsNamePart(c) && c != '.' && c != '(' && c != '[') break;
      --start;
    }
    return FSource.mid(start, dot - start);
  }

  // The object of the With around the place.
  std::shared_ptr<TScriptClass> OfWith() {
    // A stack of the Withs above the cursor's line: End With takes the last one off, so the
    // innermost open one is at the end.
    QStringList objects;
    for (std::size_t i = 0; i < FTokens.size() && At(i).Line < FLine; ++i)
      if (Is(i, "with") && i > 0 && Is(i - 1, "end")) {
        if (!objects.isEmpty()) objects.removeLast();
      } else if (Is(i, "with")) {
        objects += TextFrom(i + 1);
      }
    return objects.isEmpty() ? nullptr : ClassOf(objects.last());
  }

  // What each member of the chain gives, without looking into brackets.
  std::shared_ptr<TScriptClass> ClassOf(const QString& expression) {
    // The count never goes down again, which is enough as the object serves a single question.
    if (++FDepth > 10) return nullptr;  // a := b; b := a
    QStringList names;
    QString name;
    int open = 0;
    bool hasIndex = false;
    // For each name, whether brackets followed it: "Lines(0).Font" gives the names Lines and Font
    // with true and false.
    std::vector<bool> indexes;
    for (const QChar c : expression) {
      if (c == '(' || c == '[') {
        if (open++ == 0) hasIndex = true;
      } else if (c == ')' || c == ']') {
        --open;
      } else if (open == 0 && c == '.') {
        names += std::exchange(name, {});
        indexes.push_back(std::exchange(hasIndex, false));
      } else if (open == 0 && IsNamePart(c)) {
        name += c;
      }
    }
    names += name;
    indexes.push_back(hasIndex);
    std::shared_ptr<TScriptClass> type = ClassOfName(names.first());
    if (type && indexes[0]) type = ItemOf(*type);
    for (qsizetype i = 1; type && i < names.size(); ++i) {
      const TScriptMember* member = type->Find(names[i].toLower());
      type = member ? FScripter.FindClass(member->ResultType) : nullptr;
      // An index of a plain property is one of what it gives.
      if (type && indexes[std::size_t(i)] && member->MaxArguments == 0) type = ItemOf(*type);
    }
    return type;
  }

  // Indexing an object means its default member, so the class of an item is the one that member
  // gives. Without such a member nothing is known.
  std::shared_ptr<TScriptClass> ItemOf(const TScriptClass& type) const {
    const TScriptMember* member = type.Default();
    return member ? FScripter.FindClass(member->ResultType) : nullptr;
  }

  std::shared_ptr<TScriptClass> ClassOfName(const QString& name) {
    const QString key = name.toLower();
    // The routine's own variable first, then the outer one. One with neither a known type nor a
    // value decides nothing, and the search goes on.
    for (const int routine : {RoutineAt(FLine), -1}) {
      const auto found = FVariables.constFind(key + " " + QString::number(routine));
      if (found == FVariables.constEnd()) continue;
      const TVariable variable = *found;
      if (auto type = FScripter.FindClass(variable.Type)) return type;
      if (!variable.Value.isEmpty()) return ClassOf(variable.Value);
    }
    if (const TScriptValue* symbol = FScripter.FindSymbol(key))
      return symbol->Type() == TScriptType::Object ? symbol->Object()->Class->shared_from_this()
                                                   : nullptr;
    const TScriptMember* routine = FScripter.FindRoutine(key);
    return routine ? FScripter.FindClass(routine->ResultType) : nullptr;
  }

  // Both are references, so the scripter and the source must outlive the object. It is a temporary
  // in CompletionAt, where they do.
  const TScripter& FScripter;
  const QString& FSource;
  const qsizetype FPosition;
  int FLine = 1;
  std::vector<TToken> FTokens;
  std::vector<TRoutine> FRoutines;
  QHash<QString, TVariable> FVariables;  // by name and routine
  int FDepth = 0;
};

}  // namespace

QStringList TScripter::CompletionAt(const QString& source, qsizetype position) const {
  return TCompletion(*this, source, position).Names();
}
