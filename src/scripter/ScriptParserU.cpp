/*
 * Turns tokens into a tree by recursive descent, with the parts that Pascal and Basic share; the
 * derived parsers supply the operators, the unary level and the keywords. ReadExpression climbs
 * the operator levels and gets its operands through ReadUnary, while ReadOperand reads one value
 * and hands it to ReadChain for the members, calls and indexes behind it. The methods share one
 * position in the token list, and nodes are owned by FUnit, so the pointers between them hold no
 * ownership. Two limits guard the stack: TDepth counts the parser's own recursion, Attach the
 * height of the finished tree.
 */
#include "scripter/ScriptParserU.h"

// Level 150 is still allowed, 151 fails. The count is taken back by hand before the throw, since
// the destructor does not run for an object whose constructor throws.
TParser::TDepth::TDepth(TParser& parser) : FParser(parser) {
  if (++parser.FDepth <= 150) return;
  --parser.FDepth;
  FailAt(parser.Token().Line, parser.Token().Column, "_ScriptDepth",
         "This is nested too deeply. Move a part of it into a routine.");
}

// An escaped name never matches, so it can be spelt like a keyword and still be a name. A text
// value with the same characters does not match either, because of its kind.
bool TParser::Is(const char* key, std::size_t ahead) const {
  const TToken& token = Token(ahead);
  return (token.Kind == TTokenKind::Name || token.Kind == TTokenKind::Symbol) && !token.IsEscaped &&
         token.Key == QLatin1StringView(key);
}

bool TParser::Accept(const char* key) {
  if (!Is(key)) return false;
  Advance();
  return true;
}

void TParser::Expect(const char* key) {
  if (!Accept(key)) FailHere("\"" + QString::fromLatin1(key) + "\"");
}

void TParser::FailHere(const QString& expected) const {
  const TToken& token = Token();
  const QString found = token.Kind == TTokenKind::End       ? "the end of the script"
                        : token.Kind == TTokenKind::NewLine ? "the end of the line"
                                                            : "\"" + token.Text.left(40) + "\"";
  FailAt(token.Line, token.Column, "_ScriptExpected", "%1 expected, but %2 found.",
         {expected, found});
}

// The reference stays valid after Advance, which moves the position and leaves the tokens alone.
const TToken& TParser::ReadName(bool afterDot) {
  const TToken& token = Token();
  if (token.Kind != TTokenKind::Name || (!afterDot && !token.IsEscaped && IsKeyword(token.Key)))
    FailHere("A name");
  Advance();
  return token;
}

void TParser::Add(TNode* node, TNode* item) const {
  node->Items.push_back(item);
  Attach(*node, item);
}

void TParser::Attach(TNode& node, const TNode* item) const {
  if (!item) return;
  // A long sum such as 1 + 1 + 1 is read in a loop, which TDepth does not notice, yet each
  // operator makes the tree one level higher. This limit catches it before the compiler descends
  // into it.
  if (item->Depth >= 600)
    FailAt(item->Line, item->Column, "_ScriptDepth",
           "This is nested too deeply. Move a part of it into a routine.");
  node.Depth = std::max(node.Depth, std::uint16_t(item->Depth + 1));
}

TNode* TParser::New(TNodeKind kind, const TToken& at, std::vector<TNode*> items) {
  TNode& node = FUnit->Nodes.emplace_back();
  node.Kind = kind;
  node.Line = at.Line;
  node.Column = at.Column;
  node.Items = std::move(items);
  for (const TNode* item : node.Items) Attach(node, item);
  return &node;
}

TNode* TParser::NewName(const TToken& token) {
  TNode* node = New(TNodeKind::Name, token);
  const auto other = FRenamed.constFind(token.Key);
  node->Name = other == FRenamed.constEnd() ? token.Text : *other;
  node->Key = other == FRenamed.constEnd() ? token.Key : *other;
  return node;
}

TNode* TParser::NewMember(const TToken& name, TNode* object) {
  object->HasMember = true;
  // For a call or an index the mark also goes to what is called or indexed, as in A(1).B, where A
  // learns that a member follows.
  if (object->Kind == TNodeKind::Call || object->Kind == TNodeKind::Index)
    object->Items[0]->HasMember = true;
  TNode* node = New(TNodeKind::Member, name, {object});
  node->Name = name.Text;
  node->Key = name.Key;
  return node;
}

TNode* TParser::NewValue(const TToken& at, TScriptValue value) {
  TNode* node = New(TNodeKind::Value, at);
  node->Value = std::move(value);
  return node;
}

TTypeNode* TParser::NewType(TTypeNode::TKind kind) {
  FUnit->TypeNodes.emplace_back().Kind = kind;
  return &FUnit->TypeNodes.back();
}

// Reads operators of at least `level`. The right side starts one level higher, so equal operators
// group to the left: 8 - 3 - 2 becomes (8 - 3) - 2. A token that is no operator has level 0 and
// ends the loop.
TNode* TParser::ReadExpression(int level) {
  const TDepth depth(*this);
  TNode* left = ReadUnary();
  for (;;) {
    const TToken& token = Token();
    const TOperator found = OperatorAt(token);
    if (found.Level < level) return left;
    Advance();
    TNode* right = ReadExpression(found.Level + 1);
    left = New(found.Kind, token, {left, right});
    left->Operator = found.Operator;
  }
}

TNode* TParser::ReadOperand() {
  const TToken& token = Token();
  if (token.Kind == TTokenKind::Value) {
    Advance();
    return ReadChain(NewValue(token, token.Value));
  }
  if (Accept("(")) {
    TNode* inner = ReadExpression();
    Expect(")");
    return ReadChain(inner);
  }
  if (Is("[")) return ReadChain(ReadList());
  if (token.Kind != TTokenKind::Name || (IsKeyword(token.Key) && !token.IsEscaped))
    FailHere("A value");
  Advance();
  if (!token.IsEscaped) {
    // These words must not count as keywords in IsKeyword, or the test above would refuse them.
    if (token.Key == "true") return NewValue(token, TScriptValue(true));
    if (token.Key == "false") return NewValue(token, TScriptValue(false));
    if (token.Key == "nil" || token.Key == "null" || token.Key == "nothing")
      return NewValue(token, TScriptValue::Null());
    if (token.Key == "unassigned" || (token.Key == "empty" && FUnit->IsBasic))
      return NewValue(token, {});
  }
  return ReadChain(NewName(token));
}

// Each step wraps the node so far, so the last one read is outermost: A.B(1)[2] is an Index of a
// Call of a Member of A.
TNode* TParser::ReadChain(TNode* node) {
  for (;;) {
    const TToken& token = Token();
    if (Is(".")) {
      Advance();
      const TToken& name = ReadName(true);
      node = NewMember(name, node);
    } else if (Is("(")) {
      Advance();
      node = New(TNodeKind::Call, token, {node});
      ReadArguments(node, ")");
    } else if (Is("[")) {
      Advance();
      node = New(TNodeKind::Index, token, {node});
      ReadArguments(node, "]");
    } else {
      return node;
    }
  }
}

TNode* TParser::ReadArgument() {
  if (!FUnit->IsBasic || !(Is(",") || Is(")"))) return ReadExpression();
  TNode* none = NewValue(Token(), {});
  // Tells an argument left out from an empty value that was written.
  none->Flag = true;
  return none;
}

void TParser::ReadArguments(TNode* call, const char* close) {
  if (Is("]")) FailHere("An index");
  if (Accept(close)) return;
  do {
    TNode* argument = ReadArgument();
    const TToken& colon = Token();
    if (!FUnit->IsBasic && Is(":")) {  // Str(Value:Width:Digits, Text)
      // X:8:2 becomes a call of "padded#" with X, 8 and 2, and counts as one argument.
      TNode* padded = New(TNodeKind::Name, colon);
      padded->Name = padded->Key = "padded#";
      argument = New(TNodeKind::Call, colon, {padded, argument});
      while (Accept(":")) Add(argument, ReadExpression());
    }
    Add(call, argument);
  } while (Accept(","));
  // The first item is what is called, so 199 arguments are the most.
  if (call->Items.size() > 200) FailHere("Fewer arguments");
  Expect(close);
}

TNode* TParser::ReadList() {
  TNode* list = New(TNodeKind::List, Token());
  Expect("[");
  if (Accept("]")) return list;
  do {
    TNode* item = ReadExpression();
    if (Is("..")) {
      const TToken& token = Token();
      Advance();
      TNode* to = ReadExpression();
      item = New(TNodeKind::Range, token, {item, to});
    }
    Add(list, item);
  } while (Accept(","));
  Expect("]");
  return list;
}

std::unique_ptr<TUnitNode> TParser::ReadExpressionUnit() {
  TNode* value = ReadExpression();
  while (Token().Kind == TTokenKind::NewLine) Advance();
  if (Token().Kind != TTokenKind::End) FailHere("The end of the expression");
  FUnit->Body = value;
  // Hands the tree over; the parser has no unit afterwards and cannot be used again.
  return std::move(FUnit);
}
