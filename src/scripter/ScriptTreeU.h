// What both parsers make of a source and the compiler reads: one kind of node for both languages.
#pragma once

#include <QString>
#include <deque>
#include <vector>

#include "scripter/ScriptValueU.h"

enum class TNodeKind : std::uint8_t {
  // expressions
  Value,    // Value; Flag: an argument that was left out
  Name,     // Name
  Member,   // Items[0] . Name
  Index,    // Items[0] [ the rest ]
  Call,     // Items[0] ( the rest ); in Basic also an index
  Binary,   // Items[0] Operator Items[1]
  AndAlso,  // as And and Or, but the right side only when it matters
  OrElse,
  Negate,
  Not,
  List,     // [ Items ], some of them Ranges; Flag: a record's fields, as Assigns
  Range,    // Items[0] .. Items[1]
  Routine,  // the routine Items[0] itself, as a value
  // statements
  Block,     // Items
  Assign,    // Items[0] := Items[1]
  Evaluate,  // Items[0], its result unused
  If,        // condition and block by turns, at the end perhaps the other block
  Case,   // the value, then by turns a List of labels (Value "<" … in Basic) and a block; perhaps
          // the other block
  While,  // Items[0] do Items[1]
  Repeat,   // Items[0] until Items[1]
  For,      // Items: variable, from, to, step or null, block; Flag: downwards
  ForEach,  // variable, collection, block
  With,     // objects, the last a block
  Try,      // block, handler block or null, finally block or null, then handlers
  Handler,  // on Name: Key do Items[0]
  Raise,    // Items[0] or none
  Exit,     // Items[0]: the result, or none
  Break,
  Continue,
  Redim,    // Items[0]: variable, then low and high by turns; Flag: keeps the items
  OnError,  // Flag: goes on with the next statement; else to the label Key, if any
  Resume,   // the same where an error is handled; without both the statement is tried again
  Label,    // Key
  GoTo,
  Constant  // a constant declared among the statements: Name, Items[0]
};

struct TNode {
  TNodeKind Kind = TNodeKind::Value;
  TScriptOperator Operator = TScriptOperator::Add;
  bool Flag = false;
  bool HasMember = false;   // a member of it is asked for: this.Member
  std::uint16_t Depth = 0;  // levels below it
  int Line = 0;
  int Column = 0;
  QString Name;  // as written
  QString Key;   // in lower case
  TScriptValue Value;
  std::vector<TNode*> Items;
};

struct TTypeNode {
  enum TKind { Simple, ArrayOf, RecordOf, SetOf, Enumeration, RoutineOf } Kind = Simple;
  QString Key;  // of a simple type, its name
  // Low and high; none in a dynamic array. Of an enumeration the numbers, null where it counts on.
  std::vector<TNode*> Bounds;
  TTypeNode* ItemType = nullptr;
  std::vector<std::pair<QString, TTypeNode*>> Fields;  // also the names of an enumeration
};

struct TVariableNode {
  QString Name;
  TTypeNode* Type = nullptr;
  TNode* Initial = nullptr;
  int Line = 0;
  int Column = 0;
};

struct TParameterNode {
  QString Name;
  TTypeNode* Type = nullptr;
  TNode* Default = nullptr;
  bool IsVar = false;
  bool IsOptional = false;
};

struct TRoutineNode {
  QString Name;
  int Line = 0;
  int Column = 0;
  int EndLine = 0;
  bool IsFunction = false;
  bool IsExternal = false;  // lives in an outside program library
  std::vector<TParameterNode> Parameters;
  TTypeNode* ResultType = nullptr;
  std::vector<TVariableNode> Variables;
  std::vector<TVariableNode> Constants;
  std::vector<std::pair<QString, TTypeNode*>> Types;
  TNode* Body = nullptr;
  std::vector<TRoutineNode> Inner;  // until they stand beside it
  int Captured = 0;                 // of the parameters, the first ones that no script writes
};

struct TUseNode {
  QString Name;
  int Line = 0;
  int Column = 0;
};

// A whole source. It owns its nodes.
struct TUnitNode {
  bool IsBasic = false;
  bool IsExplicit = false;  // every variable must be declared
  std::vector<TUseNode> Uses;
  std::vector<TVariableNode> Constants;
  std::vector<std::pair<QString, TTypeNode*>> Types;
  std::vector<TVariableNode> Variables;
  std::vector<TRoutineNode> Routines;
  TNode* Body = nullptr;
  int EndLine = 1;

  std::deque<TNode> Nodes;
  std::deque<TTypeNode> TypeNodes;
};
