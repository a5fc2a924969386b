/*
 * Turns the text of an expression into steps for a small stack machine and runs them. The parser
 * descends from the loosest operators to single operands and emits an operator after its operands,
 * so 2+3*4 becomes 2, 3, 4, multiply, add. It writes straight into the TExpression, along with the
 * stack size that Run relies on. The evaluator keeps what it parsed and hands names to its two
 * handlers while running. Errors of parsing wait in the expression until it is evaluated; errors
 * of running end the run at that step.
 */
#include "foundation/SimpleExprEvalU.h"

#include <QVarLengthArray>
#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "foundation/CurveFitsU.h"

namespace {

constexpr int MostArguments = 16;
constexpr int DeepestNesting = 100;
constexpr int MostParsedTexts = 2000;

bool IsSign(QChar c) {
  return c == u'+' || c == u'-';
}

bool IsOperator(QChar c) {
  return QStringView(u"+-/&|<>=*^%!").contains(c);
}

bool EndsName(QChar c) {
  return IsOperator(c) || c == u'(' || c == u')' || c == u',';
}

double Factorial(double value) {
  double result = std::abs(value);
  // Multiplies downwards: 5 gives 5*4*3*2 = 120, and copysign makes -6 of -3. Stopping once the
  // product is infinite keeps a value such as 1e9 from looping a billion times.
  for (double n = std::nearbyint(result) - 1; n > 1 && std::isfinite(result); --n) result *= n;
  return std::copysign(result, value);
}

double RoundedToText(double value) {
  std::array<char, 32> text;
  const char* end =
      std::to_chars(text.begin(), text.end(), value, std::chars_format::general, 15).ptr;
  std::from_chars(text.begin(), end, value);
  return value;
}

// Compared are the numbers that a reader would see: 0.1+0.2 is 0.3.
void RoundAlike(double& a, double& b) {
  // Two numbers that agree to 15 digits differ by at most 1e-14 of their size, so this wider limit
  // turns no such pair away. 0.1+0.2 and 0.3 differ by about 6e-17, far below 6e-15, and both
  // become 0.3.
  if (a == b || std::abs(a - b) > 2e-14 * std::abs(a)) return;
  a = RoundedToText(a);
  b = RoundedToText(b);
}

}  // namespace

// Recursive descent over the text without its spaces. Stops at the first error.
class TExpressionParser {
 public:
  TExpressionParser(TExpression& target, const QString& text) : FTarget(target) {
    for (QChar c : text)
      if (c != u' ') FText += c;
  }

  void Parse() {
    // Counting first gives a surplus parenthesis the same error wherever it stands. Equal counts
    // can still come in the wrong order, as in 1)+(2, which the test after ParseLevel catches.
    if (FText.count(u'(') != FText.count(u')')) return Fail(eeUnbalancedParentheses);
    if (FText.isEmpty()) return;
    ParseLevel(0);
    if (Failed()) return;
    if (!AtEnd())
      return Fail(Peek() == u')'   ? eeUnbalancedParentheses
                  : Peek() == u',' ? eeInvalidExpression
                                   : eeMissingOperator);
    // A name that stands alone is a slip of the pen rather than a condition.
    const auto& steps = FTarget.FSteps;
    // Also refuses (A), which leaves the same single step. -A passes because it has two steps, and
    // :A because of its colon.
    if (steps.size() == 1 && steps[0].Code == TCode::Variable && FText[0] != u':')
      Fail(eeInvalidExpression);
  }

 private:
  using TCode = TExpression::TCode;
  struct TOperator {
    QStringView Text;
    TCode Code;
  };

  bool Failed() const { return FTarget.FError != eeNone; }
  void Fail(TEvaluatorError error, const QString& name = {}) {
    if (Failed()) return;
    FTarget.FError = error;
    FTarget.FErrorName = name;
  }
  bool AtEnd() const { return FPos >= FText.size(); }
  QChar Peek(int ahead = 0) const {
    return FPos + ahead < FText.size() ? FText[FPos + ahead] : QChar();
  }

  // stackChange must match what Run does to its stack for this step. The greatest depth becomes
  // the size of that stack, and Run does not check it, so a wrong number here makes it write out
  // of bounds.
  void Emit(TExpression::TStep step, int stackChange) {
    FTarget.FSteps.push_back(step);
    FDepth += stackChange;
    FTarget.FStackSize = std::max(FTarget.FStackSize, FDepth);
  }

  int AddName(const QString& name) {
    FTarget.FNames.push_back(name);
    return static_cast<int>(FTarget.FNames.size()) - 1;
  }

  // The operators from the loosest level to the closest; longer texts first.
  static std::span<const TOperator> OperatorsOf(int level) {
    // ParseLevel takes the first text that matches. With < ahead of <=, the = would be left
    // standing where an operand is expected.
    static constexpr std::array comparisons{
        TOperator{u"<=", TCode::LessOrEqual},    TOperator{u"<>", TCode::NotEqual},
        TOperator{u">=", TCode::GreaterOrEqual}, TOperator{u"<", TCode::Less},
        TOperator{u">", TCode::Greater},         TOperator{u"=", TCode::Equal}};
    static constexpr std::array sums{TOperator{u"+", TCode::Add}, TOperator{u"-", TCode::Subtract},
                                     TOperator{u"|", TCode::Or}};
    static constexpr std::array products{
        TOperator{u"*", TCode::Multiply}, TOperator{u"/", TCode::Divide},
        TOperator{u"%", TCode::Modulo}, TOperator{u"&", TCode::And}};
    static constexpr std::array powers{TOperator{u"^", TCode::Power}};
    switch (level) {
      case 0:
        return comparisons;
      case 1:
        return sums;
      case 2:
        return products;
      default:
        return powers;
    }
  }
  static constexpr int Levels = 4;
  static constexpr int ProductLevel = 2;

  void ParseLevel(int level) {
    if (level == Levels) return ParseOperand();
    ParseLevel(level + 1);
    // The loop groups from the left: 8-3-2 is 3 and 2^3^2 is 64.
    while (!Failed()) {
      const auto operators = OperatorsOf(level);
      const auto rest = QStringView(FText).mid(FPos);
      const auto found = std::find_if(operators.begin(), operators.end(),
                                      [&](auto& o) { return rest.startsWith(o.Text); });
      TCode code;
      if (found != operators.end()) {
        // Further signs are taken here and not by ParseOperand, where they would bind closer than
        // ^: 2--3^2 is 2+3^2 = 11, not 2-(-3)^2 = -7.
        code = found->Code;
        FPos += found->Text.size();
        // Signs behind a plus or minus merge with it.
        if (code == TCode::Add || code == TCode::Subtract)
          if (TakeSigns()) code = code == TCode::Add ? TCode::Subtract : TCode::Add;
      } else if (level == ProductLevel && Peek() == u'(' && FPos > 0 && FText[FPos - 1] == u')') {
        // Nothing is passed over, as the parenthesis belongs to the next operand. (2)(3)^2 is
        // 2*3^2 = 18, since the right side is parsed one level closer.
        code = TCode::Multiply;
      } else {
        return;
      }
      ParseLevel(level + 1);
      Emit({code}, -1);
    }
  }

  // Passes over signs; true when they come to a minus.
  bool TakeSigns() {
    bool minus = false;
    for (; IsSign(Peek()); ++FPos) minus ^= Peek() == u'-';
    return minus;
  }

  void ParseOperand() {
    // The sign is read first but applied after the factorials and before any ^, so -3! is -6 and
    // -2^2 is 4.
    const bool minus = TakeSigns();
    if (AtEnd()) return Fail(eeInvalidExpression);
    if (IsOperator(Peek()))
      return Fail(FPos > 0 && IsOperator(FText[FPos - 1]) ? eeMissingOperator
                                                          : eeInvalidExpression);
    if (Peek() == u'(') {
      ParseGroup();
    } else if (Peek() == u')' || Peek() == u',') {
      return Fail(eeInvalidExpression);
    } else {
      ParseWord();
    }
    for (; Peek() == u'!' && !Failed(); ++FPos) Emit({TCode::Factorial}, 0);
    if (minus) Emit({TCode::Negate}, 0);
  }

  void ParseGroup() {
    // Groups and calls share this counter, which bounds the recursion. It is counted down only on
    // success, because a failure ends the parse.
    if (++FNesting > DeepestNesting) return Fail(eeInvalidExpression);
    ++FPos;
    if (Peek() == u')') {
      Emit({TCode::Number}, 1);  // "()" is 0
    } else {
      ParseLevel(0);
    }
    if (Failed()) return;
    if (Peek() != u')') return Fail(AtEnd() ? eeUnbalancedParentheses : eeInvalidExpression);
    ++FPos;
    --FNesting;
  }

  QString TakeWord() {
    const auto start = FPos;
    while (!AtEnd() && !EndsName(Peek())) ++FPos;
    return FText.mid(start, FPos - start);
  }

  // A number at the present place, passed over when it is one as a whole.
  std::optional<double> TakeNumber() {
    if (!Peek().isDigit() && Peek() != u'.') return {};
    // Tried before TakeWord, because the sign in 1e-5 would end a word there. Without the limit of
    // 400 characters, a number near the start would copy the whole rest of a long text.
    const QByteArray rest = QStringView(FText).mid(FPos, 400).toLatin1();
    double value = 0;
    const auto [end, error] = std::from_chars(rest.begin(), rest.end(), value);
    if (error != std::errc()) return {};
    const auto length = end - rest.begin();
    const QChar next = Peek(static_cast<int>(length));
    if (!next.isNull() && !EndsName(next)) return {};
    if (next == u'(') return {};  // "2(" calls a function named 2
    FPos += length;
    return value;
  }

  void ParseWord() {
    if (const auto number = TakeNumber()) return Emit({.Code = TCode::Number, .Value = *number}, 1);
    const QString name = TakeWord().toUpper();
    if (Peek() == u'(') return ParseCall(name);
    if (name == u"TRUE") return Emit({.Code = TCode::Number, .Value = 1}, 1);
    if (name == u"FALSE") return Emit({.Code = TCode::Number}, 1);
    Emit({.Code = TCode::Variable, .Name = AddName(name)}, 1);
  }

  // True when a function's argument that starts here is a single name.
  bool IsNameArgument() const {
    auto end = FPos;
    while (end < FText.size() && !EndsName(FText[end])) ++end;
    if (end == FPos || end == FText.size() || (FText[end] != u',' && FText[end] != u')'))
      return false;
    // A leading colon asks for the value: F(A) hands over the text A, F(:A) what OnGetVariable
    // answers for :A.
    return FText[FPos] != u':';
  }

  void ParseCall(const QString& name) {
    if (++FNesting > DeepestNesting) return Fail(eeInvalidExpression);
    ++FPos;
    int count = 0;
    while (!Failed() && Peek() != u')') {
      if (Peek() == u',') {  // an empty argument
        // F(,1) has two arguments. The first is a name without characters, which the function can
        // tell from the number 0 by its Name.
        Emit({.Code = TCode::Number, .Text = AddName({})}, 1);
      } else if (const auto start = FPos; !IsNameArgument()) {
        ParseLevel(0);
      } else if (const auto number = TakeNumber()) {
        Emit({.Code = TCode::Number, .Value = *number}, 1);
      } else {
        FPos = start;
        // The name keeps its case and is not looked up, so even TRUE reaches the function as text
        // and not as 1.
        Emit({.Code = TCode::Number, .Text = AddName(TakeWord())}, 1);
      }
      // Run copies the arguments into an array of this size.
      if (++count > MostArguments) return Fail(eeInvalidExpression);
      if (Peek() == u',') {
        ++FPos;
      } else if (Peek() != u')') {
        return Fail(AtEnd() ? eeUnbalancedParentheses : eeInvalidExpression);
      }
    }
    if (Failed()) return;
    ++FPos;
    --FNesting;
    // The result takes the place of the arguments. Without arguments the depth grows by one, which
    // makes room for the result.
    Emit({.Code = TCode::Function, .Name = AddName(name), .Arguments = count}, 1 - count);
  }

  TExpression& FTarget;
  QString FText;
  qsizetype FPos = 0;
  int FDepth = 0;  // of the stack, at this point of the evaluation
  int FNesting = 0;
};

TExpression::TExpression(const QString& text) {
  // A failed parse may leave steps behind; Execute looks at FError first and does not run them.
  TExpressionParser(*this, text).Parse();
}

QString TEvaluatorArgument::Text() const {
  return Name ? *Name : QString::number(Value, 'g', 15);
}

double TEvaluator::Execute(const QString& text) {
  auto parsed = FParsed.value(text);
  if (!parsed) {
    // The whole table goes when it is full. The local pointer shares ownership, so a running
    // expression survives this when its handler evaluates another text.
    if (FParsed.size() >= MostParsedTexts) FParsed.clear();
    parsed = std::make_shared<const TExpression>(text);
    FParsed.insert(text, parsed);
  }
  return Execute(*parsed);
}

double TEvaluator::Execute(const TExpression& expression) {
  FErrorNumber = eeNone;
  if (expression.FError != eeNone) return Fail(expression.FError, expression.FErrorName);
  return expression.FSteps.empty() ? 0 : Run(expression);
}

double TEvaluator::Run(const TExpression& expression) {
  using TCode = TExpression::TCode;
  QVarLengthArray<double, 32> stack(expression.FStackSize);
  // The name in a place of the stack that is no number but the argument of a function.
  QVarLengthArray<const QString*, 32> names(expression.FStackSize);
  int top = -1;
  // Cases that end with continue skip the overflow test below the switch; those that break reach
  // it.
  for (const auto& step : expression.FSteps) {
    switch (step.Code) {
      case TCode::Number:
        stack[++top] = step.Value;
        names[top] = step.Text < 0 ? nullptr : &expression.FNames[step.Text];
        continue;
      case TCode::Variable: {
        const QString& name = expression.FNames[step.Name];
        // Both branches give an optional, so without a handler the 0 counts as an answer and not
        // as an unknown name.
        const auto value = OnGetVariable ? OnGetVariable(name) : 0;
        if (!value) return Fail(eeUnrecognisedVariable, name);
        stack[++top] = *value;
        names[top] = nullptr;
        continue;
      }
      case TCode::Function: {
        std::array<TEvaluatorArgument, MostArguments> arguments;
        // Moves down to the first argument, where the result goes: with three arguments in places
        // 2 to 4, top goes from 4 to 2. Without arguments it moves up to a free place.
        top -= step.Arguments - 1;
        for (int i = 0; i < step.Arguments; ++i) arguments[i] = {stack[top + i], names[top + i]};
        if (OnGetFunction) {
          stack[top] = OnGetFunction(expression.FNames[step.Name],
                                     {arguments.data(), static_cast<size_t>(step.Arguments)});
        } else if (step.Arguments != 1) {
          stack[top] = 0;
        }
        names[top] = nullptr;
        continue;
      }
      case TCode::Negate:
        stack[top] = -stack[top];
        continue;
      case TCode::Factorial:
        stack[top] = Factorial(stack[top]);
        break;
      default: {
        // b is a copy, while a is the place of the result. That place is null in names already,
        // since a name stands as a whole argument and never beside an operator.
        double b = stack[top--];
        double& a = stack[top];
        if (step.Code >= TCode::Less) RoundAlike(a, b);
        switch (step.Code) {
          case TCode::Power:
            a = SafePower(a, b);
            break;
          case TCode::Multiply:
            a *= b;
            break;
          case TCode::Divide:
            if (b == 0) return Fail(eeDivideByZero);
            a /= b;
            break;
          case TCode::Modulo: {
            // Both sides are rounded to whole numbers first: 7.6%3 is 8%3 = 2, and a divisor of
            // 0.4 counts as 0. The result has the sign of the left side.
            const double divisor = std::nearbyint(b);
            if (divisor == 0) return Fail(eeDivideByZero);
            a = std::fmod(std::nearbyint(a), divisor);
            break;
          }
          case TCode::And:
            a = a > 0 && b > 0;
            break;
          case TCode::Add:
            a += b;
            break;
          case TCode::Subtract:
            a -= b;
            break;
          case TCode::Or:
            a = a > 0 || b > 0;
            break;
          case TCode::Less:
            a = a < b;
            break;
          case TCode::LessOrEqual:
            a = a <= b;
            break;
          case TCode::NotEqual:
            a = a != b;
            break;
          case TCode::Equal:
            a = a == b;
            break;
          case TCode::Greater:
            a = a > b;
            break;
          case TCode::GreaterOrEqual:
            a = a >= b;
            break;
          default:
            break;
        }
      }
    }
    if (!std::isfinite(stack[top])) return Fail(eeOverflow);
  }
  return stack[0];
}

double TEvaluator::Fail(TEvaluatorError error, const QString& name) {
  FErrorNumber = error;
  FErrorName = name;
  return 0;
}

QString TEvaluator::ErrorText() const {
  switch (FErrorNumber) {
    case eeNone:
      return {};
    case eeUnbalancedParentheses:
      return "Unbalanced Parentheses";
    case eeInvalidExpression:
      return "Invalid Expression";
    case eeUnrecognisedVariable:
      return "Unrecognized Variable: " + FErrorName;
    case eeDivideByZero:
      return "Divide By Zero";
    case eeOverflow:
      return "Overflow";
    case eeMissingOperator:
      return "Missing Operator";
  }
  return {};
}
