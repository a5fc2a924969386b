/*
 * Runs tables of expression texts through an evaluator's Execute and compares the number it
 * returns and the error it records. The fixture answers names and functions through two callbacks
 * and logs the names asked for, so a test can see what the evaluator looks up and when. A text
 * that fails gives 0 together with an error number, and the next good text clears that error.
 */
#include "foundation/SimpleExprEvalU.h"

#include <gtest/gtest.h>

namespace {

// Answers X, AM6, :AM6 and the functions VALUE(id) = 10 id and COMPSTRS(a,b).
struct TFixture {
  TEvaluator Evaluator;
  QStringList Asked;

  TFixture() {
    Evaluator.OnGetVariable = [this](const QString& name) -> std::optional<double> {
      // Names arrive in upper case, whatever the expression wrote: am6 is matched by AM6 below,
      // and Foo is reported as FOO.
      Asked << name;
      if (name == "X") return -5;
      if (name.endsWith("AM6")) return 6;
      // The empty optional is what turns a name into eeUnrecognisedVariable, as in Unknown=1.
      return {};
    };
    Evaluator.OnGetFunction = [](const QString& name, auto arguments) -> double {
      if (name == "VALUE" && arguments.size() == 1) return 10 * arguments[0].Value;
      // Compares the arguments as text, so the bare words Water and WATER need no variable behind
      // them and raise no error.
      if (name == "COMPSTRS" && arguments.size() == 2)
        return arguments[0].Text().compare(arguments[1].Text(), Qt::CaseInsensitive) == 0;
      return 0;
    };
  }
};

}  // namespace

// The rows pin down precedence that differs from common habits. Powers group from the left, so
// 2^3^2 is 8^2 = 64, and a leading sign binds tighter than the power, so -2^2 is 4. The bar binds
// tighter than the equals sign, so 0=1|1 is 0=(1|1), which is 0. Comparisons forgive the rounding
// of 0.1+0.2, yet still tell 1/3 from twelve digits of it.
TEST(Evaluator, Values) {
  const struct {
    const char* Text;
    double Expected;
  } cases[] = {{"1+2*3", 7},
               {"2^3^2", 64},
               {"10-4-3", 3},
               {"7%3", 1},
               {"-7%3", -1},
               {"2-(-3)^2", -7},
               {"-2^2", 4},
               {"2 - -3", 5},
               {"2*-+-3", 6},
               {"5!", 120},
               {"0!", 0},
               {"2.5!", 2.5},
               {"2*3!+1", 13},
               {"(0.1+0.2)=0.3", 1},
               {"(0.1+0.2)>0.3", 0},
               {"0.3>=(0.1+0.2)", 1},
               {"(1/3)<>0.333333333333", 1},
               {"0=1|1", 0},
               {"(0=1)|1", 1},
               {"(2+3)(4)", 20},
               {"2(3)", 0},  // a function named 2
               {"(1=1)(2>1)(3<>3)", 0},
               {"1 <= 2", 1},
               {"(3>=4)", 0},
               {"TRUE&false", 0},
               {"true", 1},
               {"2*-X", 10},
               {"-X*2", 10},
               {"am6=6", 1},
               {":AM6", 6},
               {"+.5", 0.5},
               {"3.", 3},
               {"2e-1*10", 2},
               {"", 0},
               {"2+()", 2},
               {"Value(7)=70", 1},
               {"Value(Value(1)+1)", 110},
               {"Value(2)=-1", 0},
               {"CompStrs(Water, WATER)", 1},
               {"CompStrs(Water,Air)", 0},
               {"CompStrs(12,X)", 0},
               {"((Value(0)>615)|(Value(0)<615))&(Value(10)>2)", 1}};
  TFixture fixture;
  for (const auto& [text, expected] : cases) {
    EXPECT_EQ(fixture.Evaluator.Execute(QString(text)), expected) << text;
    EXPECT_EQ(fixture.Evaluator.ErrorNumber(), eeNone) << text;
  }
}

// Among the less obvious rows, 1%0.4 is a division by zero because the divisor counts as a whole
// number, and AM6 standing alone is invalid although am6=6 works. The 5000 nested brackets or
// calls and the 101 arguments must end in an ordinary error instead of exhausting the stack or a
// buffer.
TEST(Evaluator, Errors) {
  const struct {
    QString Text;
    TEvaluatorError Error;
  } cases[] = {{"((1)", eeUnbalancedParentheses},
               {")1(", eeInvalidExpression},
               {"1)+(2", eeUnbalancedParentheses},
               {"2*/3", eeMissingOperator},
               {"1=>2", eeMissingOperator},
               {"(2)3", eeMissingOperator},
               {"2+", eeInvalidExpression},
               {"AM6", eeInvalidExpression},
               {"1,2", eeInvalidExpression},
               {"Unknown=1", eeUnrecognisedVariable},
               {"Value(Unknown+1)", eeUnrecognisedVariable},
               {"1/0", eeDivideByZero},
               {"1%0.4", eeDivideByZero},
               {"200!", eeOverflow},
               {"1e300*1e300", eeOverflow},
               {QString(5000, u'(') + "1" + QString(5000, u')'), eeInvalidExpression},
               {QString("f(").repeated(5000) + "1" + QString(5000, u')'), eeInvalidExpression},
               {"f(" + QString("1,").repeated(100) + "1)", eeInvalidExpression}};
  TFixture fixture;
  for (const auto& [text, error] : cases) {
    // The message is cut to 40 characters because some of the texts run to thousands.
    EXPECT_EQ(fixture.Evaluator.Execute(text), 0) << text.left(40).toStdString();
    EXPECT_EQ(fixture.Evaluator.ErrorNumber(), error) << text.left(40).toStdString();
  }
  fixture.Evaluator.Execute("1+Foo");
  EXPECT_EQ(fixture.Evaluator.ErrorText(), "Unrecognized Variable: FOO");
  EXPECT_EQ(fixture.Evaluator.Execute("1+1"), 2);
  EXPECT_EQ(fixture.Evaluator.ErrorText(), "");
}

TEST(Evaluator, AsksNamesAtEveryEvaluation) {
  TFixture fixture;
  // The expression is built once and evaluated twice. Each evaluation asks for X anew, once per
  // occurrence, while TRUE is never asked for. With the second callback the sum is 2+1+2 = 5,
  // which a remembered -5 would spoil.
  const TExpression expression("X+TRUE+x");
  fixture.Evaluator.Execute(expression);
  EXPECT_EQ(fixture.Asked, QStringList({"X", "X"}));
  fixture.Evaluator.OnGetVariable = [](auto&) { return 2; };
  EXPECT_EQ(fixture.Evaluator.Execute(expression), 5);
}
