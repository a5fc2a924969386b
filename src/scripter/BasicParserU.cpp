// The grammar of the Basic dialect: from its text to the tree that both languages share.
#include <QHash>
#include <QSet>
#include <optional>

#include "scripter/ScriptParserU.h"

namespace {

class TBasicParser : public TParser {
 public:
  explicit TBasicParser(const QString& source) : TParser(source, true) {
    for (std::size_t i = 0; i + 1 < FTokens.size(); ++i)
      if (Is("goto", i) || Is("resume", i) ||
          (Is("then", i) && Token(i + 1).Kind == TTokenKind::Value))
        FLabels += LabelOf(Token(i + 1));
  }

  std::unique_ptr<TUnitNode> Read() {
    FUnit->Body = New(TNodeKind::Block, Token());
    while (SkipSeparators()) {
      const std::size_t start = FPlace;
      while (Accept("public") || Accept("private")) {
      }
      if (Is("sub") || Is("function")) {
        ReadRoutine();
      } else if (Accept("declare")) {
        ReadExternal();
      } else if (Accept("uses") || Accept("imports")) {
        do {
          const TToken& name = ReadName(true);
          FUnit->Uses.push_back({name.Text, name.Line, name.Column});
        } while (Accept(","));
        ExpectLineEnd();
      } else if (Is("option") && !Is("=", 1)) {
        FUnit->IsExplicit |= Is("explicit", 1);
        if (Is("base", 1)) FLeastIndex = Token(2).Text == "1";
        while (!IsStatementEnd()) Advance();
      } else if (FPlace > start && !Is("const") && !Is("dim")) {  // Public a, b
        ReadVariables(FUnit->Body);
      } else {
        ReadStatementInto(FUnit->Body);
      }
    }
    return std::move(FUnit);
  }

 protected:
  bool IsKeyword(const QString& key) const override {
    static const QSet<QString> keywords{
        "and",  "as",     "byref", "byval", "call",  "case",     "const", "dim",   "do",     "each",
        "else", "elseif", "end",   "exit",  "for",   "function", "if",    "in",    "is",     "let",
        "loop", "mod",    "new",   "next",  "not",   "on",       "or",    "redim", "select", "set",
        "step", "sub",    "then",  "to",    "until", "wend",     "while", "with",  "xor"};
    return keywords.contains(key);
  }

  TOperator OperatorAt(const TToken& token) const override {
    using enum TScriptOperator;
    constexpr TNodeKind binary = TNodeKind::Binary;
    static const QHash<QString, TOperator> operators{{"xor", {1, binary, Xor}},
                                                     {"or", {2, binary, Or}},
                                                     {"and", {3, binary, And}},
                                                     {"=", {5, binary, Equal}},
                                                     {"<>", {5, binary, NotEqual}},
                                                     {"<", {5, binary, Less}},
                                                     {"<=", {5, binary, LessOrEqual}},
                                                     {">", {5, binary, Greater}},
                                                     {">=", {5, binary, GreaterOrEqual}},
                                                     {"is", {5, binary, Equal}},
                                                     {"&", {6, binary, Join}},
                                                     {"+", {7, binary, Add}},
                                                     {"-", {7, binary, Subtract}},
                                                     {"mod", {8, binary, Modulo}},
                                                     {"\\", {9, binary, IntegerDivide}},
                                                     {"*", {10, binary, Multiply}},
                                                     {"/", {10, binary, Divide}},
                                                     {"^", {12, binary, Power}}};
    if (token.Kind != TTokenKind::Symbol && token.Kind != TTokenKind::Name) return {};
    return operators.value(token.Key);
  }

  TNode* ReadUnary() override {
    const TDepth depth(*this);
    const TToken& token = Token();
    if (Accept("not")) return New(TNodeKind::Not, token, {ReadExpression(5)});
    if (Accept("-")) return New(TNodeKind::Negate, token, {ReadExpression(12)});
    if (Accept("+")) return ReadExpression(12);
    if (Accept("new")) {
      TNode* create = New(TNodeKind::Member, token, {NewName(ReadName())});
      create->Name = create->Key = "create";
      return ReadChain(create);
    }
    if (Is(".")) return ReadChain(NewWithObject());
    if (Is("addressof") && Token(1).Kind == TTokenKind::Name) {
      Advance();
      return New(TNodeKind::Routine, token, {NewName(ReadName())});
    }
    if (Is("getref") && Is("(", 1) && Token(2).Value.IsText() && Is(")", 3)) {
      TNode* name = New(TNodeKind::Name, Token(2));
      name->Name = Token(2).Value.ToText();
      name->Key = name->Name.toLower();
      for (int i = 0; i < 4; ++i) Advance();
      return New(TNodeKind::Routine, token, {name});
    }
    return ReadOperand();
  }

 private:
  // What a leading dot refers to.
  TNode* NewWithObject() { return New(TNodeKind::Name, Token()); }

  bool IsStatementEnd(std::size_t ahead = 0) const {
    return Token(ahead).Kind == TTokenKind::NewLine || Token(ahead).Kind == TTokenKind::End ||
           Is(":", ahead) || Is("else", ahead) || Is("elseif", ahead) || IsEndIf(ahead);
  }
  bool IsEndIf(std::size_t ahead = 0) const { return Is("end", ahead) && Is("if", ahead + 1); }
  // False at the end of the source.
  bool SkipSeparators() {
    while (Token().Kind == TTokenKind::NewLine || Is(":")) Advance();
    return Token().Kind != TTokenKind::End;
  }
  void ExpectLineEnd() {
    if (!IsStatementEnd()) FailHere("The end of the statement");
  }

  // "As Integer", or what a mark after the name says.
  TTypeNode* ReadType(QChar mark = {}) {
    static const QHash<QChar, QString> marks{{'%', "integer"}, {'&', "long"},     {'!', "single"},
                                             {'#', "double"},  {'@', "currency"}, {'$', "string"}};
    if (!Is("as") && !marks.contains(mark)) return nullptr;
    TTypeNode* type = NewType();
    type->Key = Accept("as") ? ReadName(true).Key : marks.value(mark);
    return type;
  }

  TRoutineNode* Routine() { return FInRoutine ? &FRoutine : nullptr; }

  // "3, 1 To 5)" as low and high by turns.
  std::vector<TNode*> ReadBounds() {
    std::vector<TNode*> bounds;
    while (!Is(")")) {
      TNode* low = NewValue(Token(), TScriptValue(FLeastIndex));
      TNode* high = ReadExpression();
      if (Accept("to")) low = std::exchange(high, ReadExpression());
      bounds.insert(bounds.end(), {low, high});
      if (!Accept(",")) break;
    }
    Expect(")");
    return bounds;
  }

  void ReadVariables(TNode* block, bool isStatic = false) {
    do {
      const TToken& name = ReadName();
      if (isStatic) {
        // A variable of the whole script, which no other routine can name.
        const QString key = FRoutine.Name.toLower() + "#" + name.Key;
        FRenamed.insert(name.Key, key);
      }
      TNode* variableName = NewName(name);
      std::vector<TNode*> bounds;
      const bool isArray = Accept("(");
      if (isArray) bounds = ReadBounds();
      const bool isNew = Is("as") && Is("new", 1);
      TVariableNode variable{variableName->Name, nullptr, nullptr, name.Line, name.Column};
      if (isNew) {  // Dim bag As New TBag
        Advance();
        const TToken& at = Token();
        TNode* value = ReadUnary();
        Add(block, New(TNodeKind::Assign, at, {variableName, value}));
      } else {
        variable.Type = ReadType(name.Mark);
      }
      if (isArray) {
        bool isConstant = true;
        for (const TNode* bound : bounds) isConstant &= bound->Kind == TNodeKind::Value;
        TTypeNode* item = variable.Type;
        for (std::size_t i = bounds.size(); i > 0; i -= 2) {
          TTypeNode* type = NewType(TTypeNode::ArrayOf);
          type->ItemType = std::exchange(item, type);
          if (isConstant) type->Bounds = {bounds[i - 2], bounds[i - 1]};
        }
        variable.Type = item;
        if (bounds.empty()) {
          variable.Type = NewType(TTypeNode::ArrayOf);
          variable.Type->ItemType = item;
        } else if (!isConstant) {
          bounds.insert(bounds.begin(), variableName);
          Add(block, New(TNodeKind::Redim, name, std::move(bounds)));
        }
      }
      (Routine() && !isStatic ? FRoutine.Variables : FUnit->Variables).push_back(variable);
      const TToken& assign = Token();
      if (Accept("=")) {
        TNode* value = ReadExpression();
        Add(block, New(TNodeKind::Assign, assign, {variableName, value}));
      }
    } while (Accept(","));
    ExpectLineEnd();
  }

  void ReadParameters() {
    if (!Accept("(") || Accept(")")) return;
    do {
      TParameterNode parameter;
      // The family hands variables over by reference unless told otherwise.
      parameter.IsVar = true;
      for (;; Advance()) {
        if (Is("byval"))
          parameter.IsVar = false;
        else if (Is("optional"))
          parameter.IsOptional = true;
        else if (!Is("byref"))
          break;
      }
      const TToken& name = ReadName();
      parameter.Name = name.Text;
      const bool isArray = Accept("(");
      if (isArray) Expect(")");
      parameter.Type = ReadType(name.Mark);
      if (isArray) {
        TTypeNode* type = NewType(TTypeNode::ArrayOf);
        type->ItemType = std::exchange(parameter.Type, type);
      }
      if (Accept("=")) parameter.Default = ReadExpression();
      FRoutine.Parameters.push_back(parameter);
    } while (Accept(","));
    Expect(")");
  }

  void BeginRoutine() {
    FRoutine = {};
    FRoutine.IsFunction = Is("function");
    Advance();
    const TToken& name = ReadName();
    FRoutine.Name = name.Text;
    FRoutine.Line = name.Line;
    FRoutine.Column = name.Column;
    FMark = name.Mark;
  }

  void ReadRoutine() {
    const char* kind = Is("function") ? "function" : "sub";
    BeginRoutine();
    ReadParameters();
    FRoutine.ResultType = ReadType(FMark);
    ExpectLineEnd();
    FInRoutine = true;
    FRoutine.Body = ReadBlock({"end"});
    FRoutine.EndLine = Token().Line;
    Expect("end");
    Expect(kind);
    ExpectLineEnd();
    FInRoutine = false;
    FRenamed.clear();
    FUnit->Routines.push_back(std::move(FRoutine));
  }

  void ReadExternal() {
    if (!Is("function") && !Is("sub")) FailHere("\"Sub\" or \"Function\"");
    BeginRoutine();
    FRoutine.IsExternal = true;
    while (!Is("(") && !IsStatementEnd()) Advance();
    ReadParameters();
    ReadType();
    ExpectLineEnd();
    FUnit->Routines.push_back(std::move(FRoutine));
  }

  // Statements up to one of the words at the start of a line, which stays.
  TNode* ReadBlock(std::initializer_list<const char*> ends) {
    const int begin = FTokens[FPlace > 0 ? FPlace - 1 : 0].Line;
    TNode* block = New(TNodeKind::Block, Token());
    for (;;) {
      if (!SkipSeparators())
        FailAt(Token().Line, Token().Column, "_ScriptOpenBlock",
               "\"%1\" is missing: the block that begins in line %2 is still open.",
               {QString::fromLatin1(*ends.begin()), QString::number(begin)});
      for (const char* end : ends)
        if (Is(end)) return block;
      ReadStatementInto(block);
    }
  }

  static QString LabelOf(const TToken& token) {
    return token.Kind == TTokenKind::Value ? token.Text : token.Key;
  }
  // Only what some GoTo names: "Show: Print 1" may call Show as well.
  bool IsLabel() const {
    const bool isFirst = FPlace == 0 || FTokens[FPlace - 1].Kind == TTokenKind::NewLine;
    return isFirst &&
           (Token().Kind == TTokenKind::Value ||
            (Token().Kind == TTokenKind::Name && Is(":", 1) && FLabels.contains(Token().Key)));
  }
  void ReadLabel(TNode* node) {
    if (Token().Kind != TTokenKind::Name && Token().Kind != TTokenKind::Value)
      FailHere("The name of a label");
    node->Key = LabelOf(Token());
    node->Name = Token().Text;
    Advance();
  }

  void ReadStatementInto(TNode* block) {
    if (IsLabel()) {
      TNode* label = New(TNodeKind::Label, Token());
      ReadLabel(label);
      Add(block, label);
      Accept(":");
    } else if (Accept("dim")) {
      ReadVariables(block);
    } else if (Is("static") && Token(1).Kind == TTokenKind::Name) {
      Advance();
      ReadVariables(block, Routine() != nullptr);
    } else if (Accept("const")) {
      do {
        const TToken& name = ReadName();
        TVariableNode constant{name.Text, ReadType(), nullptr, name.Line, name.Column};
        Expect("=");
        constant.Initial = ReadExpression();
        (Routine() ? FRoutine.Constants : FUnit->Constants).push_back(constant);
      } while (Accept(","));
      ExpectLineEnd();
    } else {
      Add(block, ReadStatement());
      ExpectLineEnd();
    }
  }

  TNode* ReadStatement() {
    const TDepth depth(*this);
    const TToken& token = Token();
    if (Accept("if")) return ReadIf(token);
    if (Accept("for")) return ReadFor(token);
    if (Accept("do")) return ReadDo(token);
    if (Accept("while")) {
      TNode* condition = ReadExpression();
      TNode* node = New(TNodeKind::While, token, {condition, ReadBlock({"wend", "end"})});
      node->Key = "while";
      if (!Accept("wend")) {
        Expect("end");
        Expect("while");
      }
      return node;
    }
    if (Accept("select")) return ReadSelect(token);
    if (Accept("with")) {
      TNode* object = ReadExpression();
      ++FWiths;
      TNode* node = New(TNodeKind::With, token, {object, ReadBlock({"end"})});
      --FWiths;
      node->Flag = true;
      Expect("end");
      Expect("with");
      return node;
    }
    if (Accept("exit")) {
      const QString what = Token().Key;
      if (Accept("sub") || Accept("function")) return New(TNodeKind::Exit, token);
      if (!Accept("for") && !Accept("do") && !Accept("while"))
        FailHere("\"Sub\", \"Function\", \"For\" or \"Do\"");
      TNode* node = New(TNodeKind::Break, token);
      node->Key = what;
      return node;
    }
    if (Accept("redim")) return ReadRedim(token);
    if (Accept("on")) {
      Expect("error");
      TNode* node = New(TNodeKind::OnError, token);
      if (Accept("resume")) {
        Expect("next");
        node->Flag = true;
      } else {
        Expect("goto");
        const bool isEnd = Accept("-");  // GoTo -1 ends the handling of an error
        ReadLabel(node);
        if (isEnd || node->Key == "0") node->Key.clear();
      }
      return node;
    }
    if (Is("goto") && !Is("=", 1)) {
      Advance();
      TNode* node = New(TNodeKind::GoTo, token);
      ReadLabel(node);
      return node;
    }
    if (Is("resume") && !Is("=", 1)) {
      Advance();
      TNode* node = New(TNodeKind::Resume, token);
      node->Flag = Accept("next");
      if (!IsStatementEnd()) ReadLabel(node);
      return node;
    }
    if (Is("return") && !Is("=", 1) && !Is(".", 1)) {
      Advance();
      TNode* node = New(TNodeKind::Exit, token);
      if (!IsStatementEnd()) Add(node, ReadExpression());
      return node;
    }
    if (Accept("set") || Accept("let")) {
      TNode* target = ReadUnary();
      Expect("=");
      return New(TNodeKind::Assign, token, {target, ReadExpression()});
    }
    for (const char* end : {"end", "next", "loop", "wend", "elseif", "else"})
      if (Is(end))
        FailAt(token.Line, token.Column, "_ScriptNoBlock", "\"%1\" has no block to belong to.",
               {token.Text});
    if ((Is("class") || Is("type")) && Token(1).Kind == TTokenKind::Name)
      FailAt(token.Line, token.Column, "_ScriptBasicType",
             "Scripts declare no classes or types. Use an array.");
    if (Accept("call")) return New(TNodeKind::Evaluate, token, {ReadUnary()});
    return ReadCallOrAssignment(token);
  }

  TNode* ReadRedim(const TToken& token) {
    const bool keeps = Accept("preserve");
    std::vector<TNode*> all;
    do {
      TNode* name = NewName(ReadName());
      Expect("(");
      std::vector<TNode*> items = ReadBounds();
      if (items.empty()) FailHere("A number of items");
      items.insert(items.begin(), name);
      all.push_back(New(TNodeKind::Redim, token, std::move(items)));
      all.back()->Flag = keeps;
      ReadType();
    } while (Accept(","));
    return all.size() == 1 ? all.front() : New(TNodeKind::Block, token, std::move(all));
  }

  // "Add a, b", "Add (a + b) * 2", "Add(a)", "Item(3).Name = 5": only what follows a closing
  // parenthesis tells whether it belongs to the name.
  TNode* ReadCallOrAssignment(const TToken& token) {
    const bool isOfWith = Is(".");
    TNode* node = isOfWith ? NewWithObject() : NewName(ReadName());
    for (bool isFirst = isOfWith;; isFirst = false) {
      const TToken& next = Token();
      // In "Print .Count" the dot belongs to the object of With.
      if (!isFirst && FWiths > 0 && Is(".") && IsApart()) break;
      if (Accept(".")) {
        const TToken& name = ReadName(true);
        node = NewMember(name, node);
      } else if (Is("[") || (Is("(") && ClosesName())) {
        const bool isIndex = Is("[");
        Advance();
        node = New(isIndex ? TNodeKind::Index : TNodeKind::Call, next, {node});
        ReadArguments(node, isIndex ? "]" : ")");
      } else {
        break;
      }
    }
    if (Accept("=")) return New(TNodeKind::Assign, token, {node, ReadExpression()});
    if (!IsStatementEnd()) {
      node = New(TNodeKind::Call, token, {node});
      do Add(node, ReadArgument());
      while (Accept(","));
      if (node->Items.size() > 200) FailHere("Fewer arguments");
    }
    return New(TNodeKind::Evaluate, token, {node});
  }

  bool IsApart() const {
    if (FPlace == 0) return false;
    const TToken& last = FTokens[FPlace - 1];
    return last.Line == Token().Line && last.Column + last.Text.size() < Token().Column;
  }

  bool ClosesName() const {
    int open = 0;
    for (std::size_t i = 0; FPlace + i < FTokens.size(); ++i) {
      if (Token(i).Kind == TTokenKind::NewLine) return true;  // the error shows later
      if (Is("(", i)) ++open;
      if (Is(")", i) && --open == 0)
        return IsStatementEnd(i + 1) || Is("=", i + 1) || Is(".", i + 1) || Is("(", i + 1) ||
               Is("[", i + 1);
    }
    return true;
  }

  TNode* ReadIf(const TToken& token) {
    TNode* node = New(TNodeKind::If, token, {ReadExpression()});
    Expect("then");
    if (Token().Kind != TTokenKind::NewLine) {
      Add(node, ReadLine());
      while (Accept("elseif")) {
        Add(node, ReadExpression());
        Expect("then");
        Add(node, ReadLine());
      }
      if (Accept("else")) Add(node, ReadLine());
      if (IsEndIf()) {  // allowed, though the line's end says it already
        Advance();
        Advance();
      }
      return node;
    }
    for (;;) {
      Add(node, ReadBlock({"end", "elseif", "else"}));
      if (Accept("elseif") || (Is("else") && Is("if", 1) && (Advance(), Accept("if")))) {
        Add(node, ReadExpression());
        Expect("then");
        continue;
      }
      if (Accept("else")) Add(node, ReadBlock({"end"}));
      Expect("end");
      Expect("if");
      return node;
    }
  }

  // Statements joined by ":" up to "Else" or the end of the line.
  TNode* ReadLine() {
    TNode* block = New(TNodeKind::Block, Token());
    if (Token().Kind == TTokenKind::Value) {  // Then 10
      TNode* jump = New(TNodeKind::GoTo, Token());
      ReadLabel(jump);
      Add(block, jump);
    }
    for (;;) {
      while (Accept(":")) {
      }
      if (IsStatementEnd()) return block;
      ReadStatementInto(block);
    }
  }

  TNode* ReadFor(const TToken& token) {
    TNode* node = nullptr;
    if (Accept("each")) {
      TNode* variable = NewName(ReadName());
      Expect("in");
      TNode* collection = ReadExpression();
      node = New(TNodeKind::ForEach, token, {variable, collection, ReadBlock({"next"})});
    } else {
      TNode* variable = NewName(ReadName());
      Expect("=");
      TNode* from = ReadExpression();
      Expect("to");
      TNode* to = ReadExpression();
      TNode* step = Accept("step") ? ReadExpression() : nullptr;
      node = New(TNodeKind::For, token, {variable, from, to, step, ReadBlock({"next"})});
    }
    node->Key = "for";
    Expect("next");
    if (!IsStatementEnd()) {
      const TToken& name = ReadName();
      if (name.Key != node->Items[0]->Key)
        FailAt(name.Line, name.Column, "_ScriptNext", "This Next belongs to the loop over \"%1\".",
               {node->Items[0]->Name});
    }
    return node;
  }

  TNode* ReadDo(const TToken& token) {
    TNode* condition = nullptr;
    bool isUntil = Accept("until");
    if (isUntil || Accept("while")) condition = ReadExpression();
    TNode* body = ReadBlock({"loop"});
    Expect("loop");
    TNode* node = nullptr;
    if (!condition && (Is("while") || Is("until"))) {
      isUntil = Is("until");
      Advance();
      node = New(TNodeKind::Repeat, token, {body, ReadExpression()});
      node->Flag = !isUntil;
    } else {
      if (!condition) condition = NewValue(token, TScriptValue(true));
      node = New(TNodeKind::While, token, {condition, body});
      node->Flag = isUntil;
    }
    node->Key = "do";
    return node;
  }

  TNode* ReadSelect(const TToken& token) {
    Expect("case");
    TNode* node = New(TNodeKind::Case, token, {ReadExpression()});
    SkipSeparators();
    while (Accept("case")) {
      if (Accept("else")) {
        Add(node, ReadBlock({"end"}));
        break;
      }
      TNode* labels = New(TNodeKind::List, Token());
      do {
        const TToken& start = Token();
        if (Accept("is") || OperatorAt(start).Level == 5) {
          const TToken& compare = Token();
          const TOperator found = OperatorAt(compare);
          if (found.Level != 5) FailHere("A comparison");
          Advance();
          TNode* label = New(TNodeKind::Binary, compare, {nullptr, ReadExpression()});
          label->Operator = found.Operator;
          Add(labels, label);
          continue;
        }
        TNode* label = ReadExpression();
        if (Accept("to")) label = New(TNodeKind::Range, start, {label, ReadExpression()});
        Add(labels, label);
      } while (Accept(","));
      Add(node, labels);
      Add(node, ReadBlock({"case", "end"}));
    }
    Expect("end");
    Expect("select");
    return node;
  }

  TRoutineNode FRoutine;
  QChar FMark;  // after the name of the routine
  bool FInRoutine = false;
  int FLeastIndex = 0;    // Option Base
  QSet<QString> FLabels;  // that some statement names
  int FWiths = 0;         // With blocks around the statement
};

}  // namespace

std::unique_ptr<TUnitNode> ParseBasic(const QString& source) {
  return TBasicParser(source).Read();
}

std::unique_ptr<TUnitNode> ParseBasicExpression(const QString& text) {
  return TBasicParser(text).ReadExpressionUnit();
}
