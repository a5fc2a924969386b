// Arithmetic and logical expressions written as text, such as the condition
// "(Value(105)=1)|(Value(105)=2)" that decides whether a property is shown. A text is parsed once
// and evaluated many times; names and functions are answered by the caller.
//
// Operators, the closest binding first: "!" (factorial), a sign, "^", then "*" "/" "%" "&", then
// "+" "-" "|", then the comparisons. "&" and "|" take every value above 0 as true, so a condition
// puts its comparisons in parentheses. ")(" multiplies. Spaces mean nothing, nor does the case of
// names. TRUE is 1 and FALSE 0.
#pragma once

#include <QHash>
#include <QString>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

enum TEvaluatorError : int {
  eeNone = 0,
  eeUnbalancedParentheses = 1,
  eeInvalidExpression = 2,
  eeUnrecognisedVariable = 3,
  eeDivideByZero = 4,
  eeOverflow = 5,
  eeMissingOperator = 6
};

// An argument is a number, or a single name, which the function gets as its text.
struct TEvaluatorArgument {
  double Value = 0;
  const QString* Name = nullptr;  // as written; null for a number

  QString Text() const;
};

// Names arrive in upper case.
using TEvaluatorVariableEvent = std::function<std::optional<double>(const QString& name)>;
using TEvaluatorFunctionEvent =
    std::function<double(const QString& name, std::span<const TEvaluatorArgument> arguments)>;

// A parsed expression. One that cannot be parsed gives its error when it is evaluated.
class TExpression {
 public:
  TExpression() = default;
  explicit TExpression(const QString& text);

 private:
  friend class TEvaluator;
  friend class TExpressionParser;

  enum class TCode : quint8 {
    Number,
    Variable,
    Function,
    Negate,
    Factorial,
    Power,
    Multiply,
    Divide,
    Modulo,
    And,
    Add,
    Subtract,
    Or,
    Less,  // from here on comparisons
    LessOrEqual,
    NotEqual,
    Equal,
    Greater,
    GreaterOrEqual
  };
  struct TStep {
    TCode Code;
    int Name = -1;      // of a variable or function, in FNames
    int Arguments = 0;  // of a function, on the stack
    double Value = 0;   // of a number
    int Text = -1;      // of a number that stands for a name given to a function, in FNames
  };

  std::vector<TStep> FSteps;  // in the order of evaluation, working on a stack
  std::vector<QString> FNames;
  int FStackSize = 0;
  TEvaluatorError FError = eeNone;
  QString FErrorName;
};

class TEvaluator {
 public:
  // Answers a name, or nothing when it is unknown. Without a handler every name is 0.
  TEvaluatorVariableEvent OnGetVariable;
  // Without a handler a function gives its single argument.
  TEvaluatorFunctionEvent OnGetFunction;

  // The value, or 0 when the evaluation fails; then ErrorNumber says why. An empty text is 0.
  double Execute(const TExpression& expression);
  // Keeps what it parsed, so that the next call with the same text is fast.
  double Execute(const QString& text);

  TEvaluatorError ErrorNumber() const { return FErrorNumber; }
  QString ErrorText() const;  // "" without an error

 private:
  double Run(const TExpression& expression);
  double Fail(TEvaluatorError error, const QString& name = {});

  TEvaluatorError FErrorNumber = eeNone;
  QString FErrorName;
  // Shared, because a handler may evaluate another text and so change the table.
  QHash<QString, std::shared_ptr<const TExpression>> FParsed;
};
