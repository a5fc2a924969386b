// The grammar of the Pascal dialect: from its text to the tree that both languages share.
#include <QHash>
#include <QSet>
#include <optional>

#include "scripter/ScriptParserU.h"

namespace {

// Turns Pascal text into a unit tree by recursive descent, with a method for each larger construct
// that calls the others for its parts. They share the token list, the place in it and the unit
// being built, all kept by the base class, so a method must leave the place on the first token
// that is not its own. Read takes the declarations first, then the main block. Expressions come
// from the base class, which gets the dialect from OperatorAt, ReadUnary and IsKeyword. Read moves
// the unit out at the end, so a parser can read only once.
class TPascalParser : public TParser {
 public:
  explicit TPascalParser(const QString& source) : TParser(source, false) {}

  std::unique_ptr<TUnitNode> Read() {
    if (Accept("program") || Accept("unit") || Accept("library")) {
      ReadName(true);
      while (Accept(".")) ReadName(true);
      if (Accept("(")) {  // program Name(input, output)
        do ReadName(true);
        while (Accept(","));
        Expect(")");
      }
      Expect(";");
    }
    // From "interface" up to "implementation", a routine is only a heading. Without "interface"
    // the flag is false from the start, and every routine needs its body unless it is forward or
    // external.
    bool isInterface = Accept("interface");
    for (;;) {
      if (isInterface && Accept("implementation")) {
        isInterface = false;
      } else if (Accept("uses")) {
        ReadUses();
      } else if (Accept("const")) {
        while (IsDeclaration()) FUnit->Constants.push_back(ReadConstant());
      } else if (Accept("type")) {
        while (IsDeclaration()) FUnit->Types.push_back(ReadTypeDeclaration());
      } else if (Accept("var") || Accept("threadvar")) {
        ReadVariables(FUnit->Variables);
      } else if (Is("procedure") || Is("function")) {
        // A mere heading gives nothing here, so a routine announced in the interface enters the
        // list once, when its body is read.
        if (auto routine = ReadRoutine(isInterface)) AddRoutine(FUnit->Routines, *routine);
      } else {
        break;
      }
    }
    if (Is("begin") || Is("initialization")) {
      // A default for the early return below. Where there is an "end" or "finalization", its line
      // replaces this one.
      FUnit->EndLine = FTokens.back().Line;
      // Kept before Advance, because the block takes its position from this word and not from what
      // follows it.
      const TToken& begin = Token();
      Advance();
      // A script that is only a comment is still a script.
      if (Token().Kind == TTokenKind::End) {
        FUnit->Body = New(TNodeKind::Block, begin);
        return std::move(FUnit);
      }
      FUnit->Body = ReadStatements({"end", "finalization"});
      FUnit->EndLine = Token().Line;
      // An empty "finalization" directly before "end" is let through. Anything between the two is
      // refused.
      if (Accept("finalization") && !Is("end"))
        FailAt(Token().Line, Token().Column, "_ScriptFinalization",
               "A unit cannot do anything at the end. Let the script that uses it call a routine.");
      Expect("end");
      // Units without a main block have only its end.
    } else if (!Accept("end") && Token().Kind == TTokenKind::Name) {
      // Only a name is reported here as a missing "begin". Other tokens fall through to the test
      // for the end of the text, and a text that simply stops after its declarations is complete.
      FailHere("\"begin\"");
    }
    // At most one closing sign is taken: after "end." a further ";" or any other token is an
    // error.
    Accept(".") || Accept(";");
    if (Token().Kind != TTokenKind::End) FailHere("The end of the script");
    return std::move(FUnit);
  }

 protected:
  bool IsKeyword(const QString& key) const override {
    // Words that matter only in certain places, such as "forward", "external", "on" and "exit",
    // are not in the set, so scripts may use them as names. The entries are in lower case, and the
    // key must be too.
    static const QSet<QString> keywords{
        "and",  "array", "begin",  "case",    "const",     "div",      "do",     "downto",
        "else", "end",   "except", "finally", "for",       "function", "if",     "in",
        "mod",  "not",   "of",     "or",      "procedure", "raise",    "record", "repeat",
        "set",  "shl",   "shr",    "then",    "to",        "try",      "type",   "until",
        "uses", "var",   "while",  "with",    "xor"};
    return keywords.contains(key);
  }

  TOperator OperatorAt(const TToken& token) const override {
    using enum TScriptOperator;
    // The number is the binding strength, and a higher one binds tighter: "a + b * c" multiplies
    // first. As usual in Pascal, "and" stands with "*" and "or" with "+", so "a = 1 and b = 2"
    // needs parentheses around both comparisons.
    static const QHash<QString, TOperator> operators{
        {"=", {1, TNodeKind::Binary, Equal}},       {"<>", {1, TNodeKind::Binary, NotEqual}},
        {"<", {1, TNodeKind::Binary, Less}},        {"<=", {1, TNodeKind::Binary, LessOrEqual}},
        {">", {1, TNodeKind::Binary, Greater}},     {">=", {1, TNodeKind::Binary, GreaterOrEqual}},
        {"in", {1, TNodeKind::Binary, In}},         {"+", {2, TNodeKind::Binary, Add}},
        {"-", {2, TNodeKind::Binary, Subtract}},    {"or", {2, TNodeKind::OrElse, Or}},
        {"xor", {2, TNodeKind::Binary, Xor}},       {"*", {3, TNodeKind::Binary, Multiply}},
        {"/", {3, TNodeKind::Binary, Divide}},      {"div", {3, TNodeKind::Binary, IntegerDivide}},
        {"mod", {3, TNodeKind::Binary, Modulo}},    {"and", {3, TNodeKind::AndAlso, And}},
        {"shl", {3, TNodeKind::Binary, ShiftLeft}}, {"shr", {3, TNodeKind::Binary, ShiftRight}}};
    if (token.Kind != TTokenKind::Symbol && token.Kind != TTokenKind::Name) return {};
    // An escaped word is a plain name even if it spells an operator. IsDeclaration makes the same
    // exception for keywords.
    return token.IsEscaped ? TOperator() : operators.value(token.Key);
  }

  TNode* ReadUnary() override {
    const TDepth depth(*this);
    const TToken& token = Token();
    // The sign takes in everything of strength 3: "-a * b + c" negates the product a * b, and c is
    // added afterwards.
    if (Accept("-")) return New(TNodeKind::Negate, token, {ReadExpression(3)});
    if (Accept("+")) return ReadExpression(3);
    // Only the next unary operand belongs to "not", so "not a = b" means "(not a) = b".
    if (Accept("not")) return New(TNodeKind::Not, token, {ReadUnary()});
    if (Accept("@")) return New(TNodeKind::Routine, token, {ReadOperand()});
    TNode* operand = ReadOperand();
    while (Accept("as")) ReadName();  // every object knows what it is
    return operand;
  }

 private:
  bool IsDeclaration() const {
    // Looking one token ahead ends a section without a closing word. In "var a, b: Integer; begin"
    // the "," after a starts a declaration, while "begin" is a keyword and stops the loop. Names
    // that open other sections but are not keywords stop it too, since none of the three signs
    // follows them.
    return Token().Kind == TTokenKind::Name && (!IsKeyword(Token().Key) || Token().IsEscaped) &&
           (Is("=", 1) || Is(":", 1) || Is(",", 1));
  }

  void ReadUses() {
    do {
      const TToken& token = ReadName(true);
      TUseNode use{token.Text, token.Line, token.Column};
      while (Accept(".")) use.Name += "." + ReadName(true).Text;
      FUnit->Uses.push_back(use);
    } while (Accept(","));
    Expect(";");
  }

  TVariableNode ReadConstant() {
    const TToken& name = ReadName();
    TVariableNode constant{name.Text, nullptr, nullptr, name.Line, name.Column};
    // Without ":" the type stays null, but a constant cannot do without its value.
    if (Accept(":")) constant.Type = ReadType();
    Expect("=");
    constant.Initial = ReadInitial();
    Expect(";");
    return constant;
  }

  // Constant arrays are written as (1, 2), records as (X: 1; Y: 2).
  TNode* ReadInitial() {
    const TDepth depth(*this);
    if (!Is("(")) return ReadExpression();
    // Whether "(" opens a list or an expression shows only after the first element, so the place
    // is remembered for a second reading.
    const std::size_t start = FPlace;
    const TToken& open = Token();
    Advance();
    if (Token().Kind == TTokenKind::Name && Is(":", 1)) {
      TNode* record = New(TNodeKind::List, open);
      // The flag tells a record from an array, since both are List nodes. The items of a record
      // are Assign nodes of field name and value.
      record->Flag = true;
      do {
        const TToken& field = ReadName();
        Expect(":");
        TNode* value = ReadInitial();
        Add(record, New(TNodeKind::Assign, field, {NewName(field), value}));
      } while (Accept(";") && !Is(")"));
      Expect(")");
      return record;
    }
    // The first element goes through this same method, so "((1, 2), (3, 4))" becomes a list of two
    // lists.
    TNode* list = New(TNodeKind::List, open, {ReadInitial()});
    if (!Is(",")) {  // an ordinary expression in parentheses
      // In "(1 + 2) * 3" the first reading stops at ")", having missed "* 3". Going back to the
      // "(" lets the expression be read whole. It also means that "(5)" is the number 5 and no
      // list of one element.
      FPlace = start;
      return ReadExpression();
    }
    while (Accept(",")) Add(list, ReadInitial());
    Expect(")");
    return list;
  }

  std::pair<QString, TTypeNode*> ReadTypeDeclaration() {
    const QString key = ReadName().Key;
    Expect("=");
    TTypeNode* type = ReadType();
    Expect(";");
    return {key, type};
  }

  TTypeNode* ReadType() {
    const TDepth depth(*this);
    // The word is accepted and has no effect on the type.
    Accept("packed");
    if (Accept("array")) {
      TTypeNode* type = NewType(TTypeNode::ArrayOf);
      // Several dimensions become arrays of arrays. "array[0..1, 0..2] of Byte" gives an outer
      // node with bounds 0..1, whose item type is a node with 0..2, and only that innermost one
      // gets Byte. Without brackets the bounds stay empty.
      TTypeNode* inner = type;
      if (Accept("[")) {
        for (;;) {
          inner->Bounds = ReadRange();
          if (!Accept(",")) break;
          inner = inner->ItemType = NewType(TTypeNode::ArrayOf);
        }
        Expect("]");
      }
      Expect("of");
      // For "array of const" the item type is left unset.
      if (!Accept("const")) inner->ItemType = ReadType();
      return type;
    }
    if (Accept("set")) {
      Expect("of");
      TTypeNode* type = NewType(TTypeNode::SetOf);
      // Only an enumeration written in place is kept as the item type. A range or type name is
      // read past and dropped, so "set of 1..5" and "set of Char" give the same node.
      if (Is("("))
        type->ItemType = ReadType();
      else if (ReadExpression(2); Accept(".."))
        ReadExpression(2);
      return type;
    }
    if (Accept("record")) {
      TTypeNode* type = NewType(TTypeNode::RecordOf);
      while (!Is("end")) {
        std::vector<QString> names;
        do names.push_back(ReadName().Key);
        while (Accept(","));
        Expect(":");
        TTypeNode* field = ReadType();
        // In "X, Y: Integer" both fields point to one type node, so a change to that node would
        // reach both.
        for (const QString& name : names) type->Fields.emplace_back(name, field);
        // The ";" after the last field may be missing, but then "end" must follow.
        if (!Accept(";")) break;
      }
      Expect("end");
      return type;
    }
    if (Is("class"))
      FailAt(Token().Line, Token().Column, "_ScriptClass",
             "Scripts declare no classes. Use a record.");
    if (Accept("(")) {
      TTypeNode* type = NewType(TTypeNode::Enumeration);
      do {
        // An enumeration uses Fields for its names and Bounds for the given values, and both lists
        // must stay equally long. "(A, B = 5, C)" gives the bounds null, 5, null.
        type->Fields.emplace_back(ReadName().Key, nullptr);
        type->Bounds.push_back(Accept("=") ? ReadExpression() : nullptr);
      } while (Accept(","));
      Expect(")");
      return type;
    }
    if (Accept("function") || Accept("procedure")) {
      // The heading is read only to get past it. Neither parameters nor result type reach the
      // tree.
      TRoutineNode heading;  // who calls it must know
      ReadParameters(heading);
      if (Accept(":")) ReadType();
      if (Accept("of")) ReadName();  // object
      return NewType(TTypeNode::RoutineOf);
    }
    TTypeNode* type = NewType();
    if (Token().Kind == TTokenKind::Value || Is("-") || Is("..", 1)) {  // a range
      // This must be asked before ReadRange moves on. 'a'..'z' gets the key "char"; -5..5 gets
      // "integer", and so does a range that starts with a name.
      const bool isOfCharacters = Token().Value.Type() == TScriptType::Char;
      type->Bounds = ReadRange();
      type->Key = isOfCharacters ? "char" : "integer";
      return type;
    }
    // Of a qualified name only the last part counts.
    type->Key = ReadName().Key;
    while (Accept(".")) type->Key = ReadName(true).Key;
    if (type->Key == "string" && Accept("[")) {
      // The length in "string[20]" is read and dropped, so the type is an ordinary string.
      ReadExpression();
      Expect("]");
    }
    return type;
  }

  // "1..10", or a type with so many values: both ends as numbers.
  std::vector<TNode*> ReadRange() {
    const TToken& token = Token();
    // Strength 2 leaves out the comparisons. In "X: 1..5 = 3" the upper end must stop before "=",
    // which introduces the initial value.
    TNode* low = ReadExpression(2);
    if (Accept("..")) return {low, ReadExpression(2)};
    std::vector<TNode*> ends;
    for (const char* name : {"low", "high"}) {
      // A lone type name, as in "array[Boolean]", becomes the calls low(Boolean) and
      // high(Boolean), which share the node of the name. Callers therefore get two ends in either
      // case.
      TNode* routine = New(TNodeKind::Name, token);
      routine->Name = routine->Key = QString::fromLatin1(name);
      ends.push_back(New(TNodeKind::Call, token, {routine, low}));
    }
    return ends;
  }

  void ReadVariables(std::vector<TVariableNode>& variables) {
    // Besides the usual forms, "var X;" declares a variable without a type. The test for keywords
    // keeps a word of the grammar before ";" from being taken for such a name.
    while (IsDeclaration() ||
           (Token().Kind == TTokenKind::Name && Is(";", 1) && !IsKeyword(Token().Key))) {
      const std::size_t first = variables.size();
      do {
        const TToken& name = ReadName();
        variables.push_back({name.Text, nullptr, nullptr, name.Line, name.Column});
      } while (Accept(","));
      TTypeNode* type = Accept(":") ? ReadType() : nullptr;
      TNode* initial = Accept("=") ? ReadInitial() : nullptr;
      // Type and value follow the whole group of names, so they are filled in afterwards, from the
      // first name of this group on. All names of the group share the same nodes.
      for (std::size_t i = first; i < variables.size(); ++i) {
        variables[i].Type = type;
        variables[i].Initial = initial;
      }
      Expect(";");
    }
  }

  void ReadParameters(TRoutineNode& routine) {
    // "()" counts the same as no parentheses at all.
    if (!Accept("(") || Accept(")")) return;
    do {
      // "var" and "out" are treated alike. "const" is read past and leaves an ordinary parameter.
      const bool isVar = Accept("var") || Accept("out");
      if (!isVar) Accept("const");
      const std::size_t first = routine.Parameters.size();
      do routine.Parameters.push_back({ReadName().Text, nullptr, nullptr, isVar, false});
      while (Accept(","));
      TTypeNode* type = Accept(":") ? ReadType() : nullptr;
      TNode* value = Accept("=") ? ReadExpression() : nullptr;
      for (std::size_t i = first; i < routine.Parameters.size(); ++i) {
        routine.Parameters[i].Type = type;
        routine.Parameters[i].Default = value;
      }
    } while (Accept(";"));
    Expect(")");
  }

  // After the routines that stood within it.
  static void AddRoutine(std::vector<TRoutineNode>& routines, TRoutineNode& routine) {
    // The inner routines are taken out before the outer one is moved, so it no longer carries
    // them. Since ReadRoutine uses this method for its own inner routines as well, the lists are
    // flat at every depth.
    for (TRoutineNode& inner : std::exchange(routine.Inner, {}))
      routines.push_back(std::move(inner));
    routines.push_back(std::move(routine));
  }

  // Nothing for a heading alone, whose body follows later.
  std::optional<TRoutineNode> ReadRoutine(bool isHeading) {
    TRoutineNode routine;
    routine.IsFunction = Is("function");
    Advance();
    const TToken& name = ReadName();
    routine.Name = name.Text;
    routine.Line = name.Line;
    routine.Column = name.Column;
    ReadParameters(routine);
    if (routine.IsFunction && Accept(":")) routine.ResultType = ReadType();
    Expect(";");
    for (;;) {
      if (Accept("forward")) {
        isHeading = true;
      } else if (Accept("external")) {
        // What follows "external", such as a library name, is skipped up to the ";".
        routine.IsExternal = true;
        while (!Is(";") && Token().Kind != TTokenKind::End) Advance();
      } else if (!(Is(";", 1) && (Accept("stdcall") || Accept("cdecl") || Accept("overload") ||
                                  Accept("register") || Accept("pascal") || Accept("safecall")))) {
        break;
      }
      Expect(";");
    }
    // This has to come before the test for a heading: an external routine never gets a body, so it
    // must be returned even from the interface.
    if (routine.IsExternal) return routine;
    if (isHeading) return {};
    for (;;) {
      if (Accept("var")) {
        ReadVariables(routine.Variables);
      } else if (Accept("const")) {
        while (IsDeclaration()) routine.Constants.push_back(ReadConstant());
      } else if (Accept("type")) {
        while (IsDeclaration()) routine.Types.push_back(ReadTypeDeclaration());
      } else if (Is("procedure") || Is("function")) {
        // Declarations within a routine may nest to any level of the text, so each level counts
        // towards the depth.
        const TDepth depth(*this);
        if (auto inner = ReadRoutine(false)) AddRoutine(routine.Inner, *inner);
      } else {
        break;
      }
    }
    Expect("begin");
    routine.Body = ReadStatements({"end"});
    // Taken before Expect moves past the "end".
    routine.EndLine = Token().Line;
    Expect("end");
    Expect(";");
    // Inner routines with inner ones of their own went through this call when they were read, so
    // lifting runs from the innermost outwards. The body must be complete by then.
    if (!routine.Inner.empty()) LiftInnerRoutines(routine, *FUnit);
    return routine;
  }

  // Up to one of the words, which stays.
  TNode* ReadStatements(std::initializer_list<const char*> ends) {
    // The token just before the first statement is the word that opened the block, and its line
    // goes into the message about a missing end.
    const int begin = FTokens[FPlace > 0 ? FPlace - 1 : 0].Line;
    TNode* block = New(TNodeKind::Block, Token());
    const auto isEnd = [&] {
      for (const char* end : ends)
        if (Is(end)) return true;
      return false;
    };
    for (;;) {
      // Extra semicolons are skipped, so ";;" makes no empty statements.
      while (Accept(";")) {
      }
      if (isEnd()) return block;
      Add(block, ReadStatement());
      if (isEnd() || Accept(";")) continue;
      // A "." after "end" shows that an inner block has used up the last "end" of the script. In
      // "begin if a then begin b; end." the inner block takes it, and the outer one is reported as
      // open, with its line.
      const bool isLast = Is(".") && FPlace > 0 && FTokens[FPlace - 1].Key == "end";
      if (isLast || Token().Kind == TTokenKind::End)
        FailAt(Token().Line, Token().Column, "_ScriptOpenBlock",
               "\"%1\" is missing: the block that begins in line %2 is still open.",
               {QString::fromLatin1(*ends.begin()), QString::number(begin)});
      FailHere("\";\"");
    }
  }

  // An empty one before ";", "else" or the end of the block.
  TNode* ReadBody() {
    // The word or sign is not consumed. An empty block instead of null keeps the pairs of
    // condition and body complete in If and Case nodes.
    if (Is(";") || Is("else") || Is("end") || Is("until") || Is("except") || Is("finally"))
      return New(TNodeKind::Block, Token());
    return ReadStatement();
  }

  TNode* ReadStatement() {
    const TDepth depth(*this);
    const TToken& token = Token();
    if (Accept("begin")) {
      TNode* block = ReadStatements({"end"});
      Expect("end");
      return block;
    }
    if (Accept("if")) return ReadIf(token);
    if (Accept("while")) {
      TNode* condition = ReadExpression();
      Expect("do");
      return New(TNodeKind::While, token, {condition, ReadBody()});
    }
    if (Accept("repeat")) {
      TNode* block = ReadStatements({"until"});
      Expect("until");
      // The body comes first and the condition second, the reverse of While.
      return New(TNodeKind::Repeat, token, {block, ReadExpression()});
    }
    if (Accept("for")) return ReadFor(token);
    if (Accept("case")) return ReadCase(token);
    if (Accept("try")) return ReadTry(token);
    if (Accept("with")) {
      TNode* with = New(TNodeKind::With, token);
      // "with a, b do c" gives the items a, b, c: the body is the last one, however many objects
      // there are.
      do Add(with, ReadExpression());
      while (Accept(","));
      Expect("do");
      Add(with, ReadBody());
      return with;
    }
    if (Accept("raise")) {
      // Without an expression the node has no items.
      if (Is(";") || Is("end") || Is("else")) return New(TNodeKind::Raise, token);
      return New(TNodeKind::Raise, token, {ReadExpression()});
    }
    // These words are not reserved: in "exit := 1" or "break.X" they are names and are read as an
    // operand below.
    const bool isAlone = !Is(".", 1) && !Is(":=", 1);
    if (isAlone && Accept("exit")) {
      TNode* exit = New(TNodeKind::Exit, token);
      if (Accept("(")) {
        Add(exit, ReadExpression());
        Expect(")");
      }
      return exit;
    }
    if (isAlone && Accept("break")) return New(TNodeKind::Break, token);
    if (isAlone && Accept("continue")) return New(TNodeKind::Continue, token);
    if (Is("else"))
      FailAt(token.Line, token.Column, "_ScriptElse",
             "This \"else\" has no \"if\". There must be no \";\" before it.");
    if (Accept("inherited"))
      FailAt(token.Line, token.Column, "_ScriptInherited",
             "Scripts declare no classes, so nothing is inherited.");
    // Assignment and call begin alike, so the operand is read first and the next token decides. It
    // stops before "=", which makes the common slip "a = 1" recognizable.
    TNode* target = ReadOperand();
    const TToken& assign = Token();
    if (Accept(":=")) {
      TNode* value = ReadExpression();
      return New(TNodeKind::Assign, token, {target, value});
    }
    if (Is("="))
      FailAt(assign.Line, assign.Column, "_ScriptAssign", "Use \":=\" to give a variable a value.");
    return New(TNodeKind::Evaluate, token, {target});
  }

  TNode* ReadIf(const TToken& token) {
    TNode* node = New(TNodeKind::If, token);
    do {  // a ladder of "else if" is one node, however long
      // Items are pairs of condition and body, with the last "else" body alone at the end. "if a
      // then b else if c then d else e" gives a, b, c, d, e: an odd number means there is an
      // "else".
      Add(node, ReadExpression());
      Expect("then");
      Add(node, ReadBody());
      if (!Accept("else")) return node;
    } while (Accept("if"));
    Add(node, ReadBody());
    return node;
  }

  TNode* ReadFor(const TToken& token) {
    Accept("var");
    TNode* variable = NewName(ReadName());
    if (Accept("in")) {
      TNode* collection = ReadExpression();
      Expect("do");
      return New(TNodeKind::ForEach, token, {variable, collection, ReadBody()});
    }
    Expect(":=");
    TNode* from = ReadExpression();
    const bool isDown = Accept("downto");
    if (!isDown) Expect("to");
    TNode* to = ReadExpression();
    Expect("do");
    // The fourth item stays null here, and the body is the fifth. The flag set below marks
    // "downto".
    TNode* node = New(TNodeKind::For, token, {variable, from, to, nullptr, ReadBody()});
    node->Flag = isDown;
    return node;
  }

  TNode* ReadCase(const TToken& token) {
    // The selector is followed by pairs of label list and body, then by the "else" block if there
    // is one. "case x of 1, 3..5: a; else b end" has four items, and an even number means there is
    // an "else".
    TNode* node = New(TNodeKind::Case, token, {ReadExpression()});
    Expect("of");
    while (!Is("end") && !Is("else")) {
      TNode* labels = New(TNodeKind::List, Token());
      do {
        TNode* label = ReadExpression();
        const TToken& range = Token();
        if (Accept("..")) label = New(TNodeKind::Range, range, {label, ReadExpression()});
        Add(labels, label);
      } while (Accept(","));
      Expect(":");
      Add(node, labels);
      Add(node, ReadBody());
      if (!Accept(";")) break;
    }
    if (Accept("else")) Add(node, ReadStatements({"end"}));
    Expect("end");
    return node;
  }

  TNode* ReadTry(const TToken& token) {
    TNode* body = ReadStatements({"except", "finally"});
    // The places are fixed: 0 is the body, 1 the "except" or "else" block, 2 the "finally" block,
    // and handlers follow from 3 on.
    TNode* node = New(TNodeKind::Try, token, {body, nullptr, nullptr});
    if (Accept("finally")) {
      node->Items[2] = ReadStatements({"end"});
      Expect("end");
      return node;
    }
    Expect("except");
    if (!Is("on")) {
      node->Items[1] = ReadStatements({"end"});
      Expect("end");
      return node;
    }
    while (Is("on")) {
      const TToken& on = Token();
      Advance();
      TNode* handler = New(TNodeKind::Handler, on);
      const TToken& name = ReadName();
      // Taken for the exception type until a ":" shows otherwise. In "on E: EError do" the name is
      // E and the key that of EError; "on EError do" has no name.
      handler->Key = name.Key;
      if (Accept(":")) {
        handler->Name = name.Text;
        handler->Key = ReadName().Key;
      }
      Expect("do");
      Add(handler, ReadBody());
      Add(node, handler);
      if (!Accept(";")) break;
    }
    if (Accept("else")) node->Items[1] = ReadStatements({"end"});
    Expect("end");
    return node;
  }
};

}  // namespace

std::unique_ptr<TUnitNode> ParsePascal(const QString& source) {
  // The parser lives only for this call, and the unit outlives it.
  return TPascalParser(source).Read();
}

std::unique_ptr<TUnitNode> ParsePascalExpression(const QString& text) {
  return TPascalParser(text).ReadExpressionUnit();
}
