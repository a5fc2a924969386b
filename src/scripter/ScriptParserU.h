// From source text to tree. The two parsers share tokens, places and the ladder of operators.
#pragma once

#include <QHash>
#include <memory>

#include "scripter/ScriptLexerU.h"
#include "scripter/ScriptTreeU.h"

// All throw TScriptError with the place of the fault.
std::unique_ptr<TUnitNode> ParsePascal(const QString& source);
std::unique_ptr<TUnitNode> ParseBasic(const QString& source);
// A unit whose main block is one expression: for watches.
std::unique_ptr<TUnitNode> ParsePascalExpression(const QString& text);
std::unique_ptr<TUnitNode> ParseBasicExpression(const QString& text);

// Makes the routines within `outer` independent of it.
void LiftInnerRoutines(TRoutineNode& outer, TUnitNode& unit);

class TParser {
 public:
  TParser(const QString& source, bool isBasic)
      : FUnit(std::make_unique<TUnitNode>()), FTokens(ReadTokens(source, isBasic)) {
    FUnit->IsBasic = isBasic;
    FUnit->EndLine = FTokens.back().Line;
  }
  virtual ~TParser() = default;

  std::unique_ptr<TUnitNode> ReadExpressionUnit();

 protected:
  // Deeper nesting than any person writes would exhaust the stack.
  class TDepth {
   public:
    explicit TDepth(TParser& parser);
    ~TDepth() { --FParser.FDepth; }

   private:
    TParser& FParser;
  };
  struct TOperator {
    int Level = 0;  // the higher, the tighter it binds; 0: no operator
    TNodeKind Kind = TNodeKind::Binary;
    TScriptOperator Operator = TScriptOperator::Add;
  };

  virtual TOperator OperatorAt(const TToken& token) const = 0;
  virtual TNode* ReadUnary() = 0;
  virtual bool IsKeyword(const QString& key) const = 0;

  TNode* ReadExpression(int level = 1);
  TNode* ReadOperand();
  // Members, indexes and arguments after `node`.
  TNode* ReadChain(TNode* node);
  void ReadArguments(TNode* call, const char* close);
  TNode* ReadArgument();  // perhaps left out, as in "Show a, , b"
  TNode* ReadList();

  const TToken& Token(std::size_t ahead = 0) const {
    return FTokens[std::min(FPlace + ahead, FTokens.size() - 1)];
  }
  bool Is(const char* key, std::size_t ahead = 0) const;
  bool Accept(const char* key);
  void Expect(const char* key);
  // A name that is no keyword, or any name after a dot.
  const TToken& ReadName(bool afterDot = false);
  [[noreturn]] void FailHere(const QString& expected) const;
  void Advance() {
    if (FPlace + 1 < FTokens.size()) ++FPlace;
  }

  // Tells `node` what it must know of an item. The compiler calls itself for each level.
  void Attach(TNode& node, const TNode* item) const;
  void Add(TNode* node, TNode* item) const;
  TNode* New(TNodeKind kind, const TToken& at, std::vector<TNode*> items = {});
  TNode* NewName(const TToken& token);
  TNode* NewMember(const TToken& name, TNode* object);
  TNode* NewValue(const TToken& at, TScriptValue value);
  TTypeNode* NewType(TTypeNode::TKind kind = TTypeNode::Simple);

  std::unique_ptr<TUnitNode> FUnit;
  std::vector<TToken> FTokens;
  QHash<QString, QString> FRenamed;  // names that mean another one here
  std::size_t FPlace = 0;
  int FDepth = 0;
};
