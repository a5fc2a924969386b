// Mathematics, statistics and chance for scripts.
#include <cmath>
#include <limits>
#include <random>

#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"
#include "scripter/StandardFunctionsU.h"

namespace {

// Finite, or the script learns that its formula has no value there.
void SetNumber(TScriptCall& call, double value) {
  // This turns away NaN as well as both infinities, so Sqrt(-1) and Ln(0) end in EMathError
  // instead of passing an odd value on into later arithmetic.
  if (!std::isfinite(value))
    FailScript("_ScriptMath", "%1 has no value for these arguments.", {call.MemberName()},
               "EMathError");
  call.SetResult(value);
}

// The argument must already be rounded as the routine wants, since the cast would merely cut off a
// fraction. The comparison is negated so that NaN, for which each comparison is false, fails too.
// The bound 9.2e18 lies just below 2^63, about 9.223e18, which keeps the cast to 64 bits defined.
void SetInteger(TScriptCall& call, double value) {
  if (!(std::abs(value) < 9.2e18))
    FailScript("_ScriptMathRange", "The result of %1 is too large for an integer.",
               {call.MemberName()}, "ERangeError");
  call.SetResult(std::int64_t(value));
}

void AddMathematics(TScripter& scripter) {
  // Wraps a plain function of one number as a routine with a checked result. The lambdas passed in
  // capture nothing, so they convert to function pointers, and the routine keeps a copy of the
  // pointer.
  const auto add = [&](const char* name, double (*function)(double)) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(X): Float", [function](TScriptCall& call) {
      SetNumber(call, function(call.Float(0)));
    });
  };
  add("Sqrt", [](double x) { return std::sqrt(x); });
  add("Sin", [](double x) { return std::sin(x); });
  add("Cos", [](double x) { return std::cos(x); });
  add("Tan", [](double x) { return std::tan(x); });
  add("ArcSin", [](double x) { return std::asin(x); });
  add("ArcCos", [](double x) { return std::acos(x); });
  add("ArcTan", [](double x) { return std::atan(x); });
  add("Sinh", [](double x) { return std::sinh(x); });
  add("Cosh", [](double x) { return std::cosh(x); });
  add("Tanh", [](double x) { return std::tanh(x); });
  add("Exp", [](double x) { return std::exp(x); });
  add("Ln", [](double x) { return std::log(x); });
  add("Log10", [](double x) { return std::log10(x); });
  add("Log2", [](double x) { return std::log2(x); });
  // Truncation goes towards zero, so the fraction keeps the sign: Frac(-2.75) is -0.75 and
  // Int(-2.75) is -2.
  add("Frac", [](double x) { return x - std::trunc(x); });
  add("Int", [](double x) { return std::trunc(x); });
  add("DegToRad", [](double x) { return x * 3.14159265358979323846 / 180; });
  add("RadToDeg", [](double x) { return x * 180 / 3.14159265358979323846; });
  scripter.AddRoutine("Pi: Float",
                      [](TScriptCall& call) { call.SetResult(3.14159265358979323846); });
  scripter.AddRoutine("ArcTan2(Y, X): Float", [](TScriptCall& call) {
    SetNumber(call, std::atan2(call.Float(0), call.Float(1)));
  });
  // The base comes first: LogN(2, 8) divides ln 8 by ln 2 and gives about 3. Base 1 divides by
  // zero, and SetNumber then reports the failure.
  scripter.AddRoutine("LogN(Base, X): Float", [](TScriptCall& call) {
    SetNumber(call, std::log(call.Float(1)) / std::log(call.Float(0)));
  });
  // Both names run the same std::pow, so a fractional Y is accepted under either. A negative X
  // with a fractional Y gives NaN and fails.
  for (const char* name : {"Power", "IntPower"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(X, Y): Float", [](TScriptCall& call) {
      SetNumber(call, std::pow(call.Float(0), call.Float(1)));
    });
  scripter.AddRoutine("Hypot(X, Y): Float", [](TScriptCall& call) {
    SetNumber(call, std::hypot(call.Float(0), call.Float(1)));
  });
  // The conversion to a float serves only to test the sign. A value that is not negative goes back
  // as it came, with its own type.
  scripter.AddRoutine("Abs(X)", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    call.SetResult(value.ToFloat() < 0 ? Negate(value) : value);
  });
  // Multiplying through Calculate leaves the type of the result and the handling of overflow to
  // the script's own operator.
  scripter.AddRoutine("Sqr(X)", [](TScriptCall& call) {
    call.SetResult(Calculate(TScriptOperator::Multiply, call.Argument(0), call.Argument(0)));
  });
  // In the default rounding mode nearbyint takes halves to the even neighbour: 2.5 becomes 2 and
  // 3.5 becomes 4.
  scripter.AddRoutine("Round(X): Integer",
                      [](TScriptCall& call) { SetInteger(call, std::nearbyint(call.Float(0))); });
  // Digit is a power of ten, so -2 means hundredths. RoundEvenTo receives it with the sign turned,
  // here 2, after it was limited to 18 either way.
  scripter.AddRoutine("RoundTo(X, Digit): Float", [](TScriptCall& call) {
    call.SetResult(RoundEvenTo(call.Float(0), -std::clamp(call.Integer(1), -18, 18)));
  });
  scripter.AddRoutine("Trunc(X): Integer",
                      [](TScriptCall& call) { SetInteger(call, std::trunc(call.Float(0))); });
  scripter.AddRoutine("Ceil(X): Integer",
                      [](TScriptCall& call) { SetInteger(call, std::ceil(call.Float(0))); });
  // The three directions differ below zero: for -2.5 Trunc and Ceil give -2, while Floor gives -3.
  scripter.AddRoutine("Floor(X): Integer",
                      [](TScriptCall& call) { SetInteger(call, std::floor(call.Float(0))); });
  scripter.AddRoutine("Sign(X): Integer", [](TScriptCall& call) {
    const double x = call.Float(0);
    call.SetResult(x < 0 ? -1 : int(x > 0));
  });
  // The test is against 0 and not 1, because the remainder of a negative odd number is -1: -3 % 2
  // is -1.
  scripter.AddRoutine("Odd(X): Boolean", [](TScriptCall& call) {
    call.SetResult(call.Argument(0).ToInteger() % 2 != 0);
  });
  // Remembers the index of the best argument and returns that argument with its own type. Among
  // equals the first stays, as only a strict win replaces it: Max(3, 7, 7) returns the second
  // argument. Compare has to answer exactly 1 or -1 for this test to work.
  const auto addChoice = [&](const char* name, int wanted) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(A, B, ...)", [wanted](TScriptCall& call) {
      int best = 0;
      for (int i = 1; i < call.Count(); ++i)
        if (Compare(call.Argument(i), call.Argument(best)) == wanted) best = i;
      call.SetResult(call.Argument(best));
    });
  };
  addChoice("Max", 1);
  addChoice("Min", -1);
  add("Cotan", [](double x) { return 1 / std::tan(x); });
  add("ArcSinh", [](double x) { return std::asinh(x); });
  add("ArcCosh", [](double x) { return std::acosh(x); });
  add("ArcTanh", [](double x) { return std::atanh(x); });
  scripter.AddRoutine("SimpleRoundTo(X, Digit?): Float", [](TScriptCall& call) {
    // Without a digit the result is rounded to hundredths.
    const int digit = call.Count() > 1 ? std::clamp(call.Integer(1), -18, 18) : -2;
    // Size is at least 1 and the sign of digit decides between multiplying and dividing, because
    // 100 is exact in binary and 0.01 is not. For 1.005 and -2 the product is just below 100.5;
    // the tiny factor lifts it above, so it rounds to 101 and the result is 1.01.
    const double size = std::pow(10, std::abs(digit)), x = call.Float(0);
    // Halves away from zero, also those that the binary form puts just below.
    const double scaled = (digit < 0 ? x * size : x / size) * (1 + 4e-16);
    SetNumber(call, digit < 0 ? std::round(scaled) / size : std::round(scaled) * size);
  });
  scripter.AddRoutine("IfThen(Condition, WhenTrue, WhenFalse?)", [](TScriptCall& call) {
    if (call.Boolean(0)) return call.SetResult(call.Argument(1));
    if (call.Count() > 2) return call.SetResult(call.Argument(2));
    // A missing WhenFalse follows the type of WhenTrue: empty text beside a text, otherwise 0.
    call.SetResult(call.Argument(1).IsText() ? TScriptValue(QString()) : TScriptValue(0));
  });
  // Both bounds belong to the range. NaN is never inside, since its comparisons are false.
  scripter.AddRoutine("InRange(Value, Least, Most): Boolean", [](TScriptCall& call) {
    call.SetResult(call.Float(0) >= call.Float(1) && call.Float(0) <= call.Float(2));
  });
  // Chooses the index of an argument, so the result keeps the type of whichever value is taken.
  // Least is tested first and wins if the bounds are crossed: EnsureRange(5, 8, 3) returns 8.
  scripter.AddRoutine("EnsureRange(Value, Least, Most)", [](TScriptCall& call) {
    call.SetResult(call.Argument(call.Float(0) < call.Float(1)   ? 1
                                 : call.Float(0) > call.Float(2) ? 2
                                                                 : 0));
  });
  // A tolerance of 0 or less asks for a default that grows with the smaller magnitude but never
  // falls below 1e-12. For 1000 and 2000 it is 1e-9.
  const auto isNear = [](double a, double b, double tolerance) {
    if (tolerance <= 0) tolerance = std::max(std::min(std::abs(a), std::abs(b)), 1.0) * 1e-12;
    return std::abs(a - b) <= tolerance;
  };
  // Against 0 the smaller magnitude is 0, so the default tolerance here is always 1e-12. The
  // tolerance is read without asking Count, so the default depends on Float giving 0 for an
  // omitted argument.
  scripter.AddRoutine("IsZero(X, Tolerance?): Boolean", [isNear](TScriptCall& call) {
    call.SetResult(isNear(call.Float(0), 0, call.Float(1)));
  });
  scripter.AddRoutine("SameValue(A, B, Tolerance?): Boolean", [isNear](TScriptCall& call) {
    call.SetResult(isNear(call.Float(0), call.Float(1), call.Float(2)));
  });
  // Nearness is decided before order, so two values within the tolerance count as equal even when
  // one is slightly smaller.
  scripter.AddRoutine("CompareValue(A, B, Tolerance?): Integer", [isNear](TScriptCall& call) {
    const double a = call.Float(0), b = call.Float(1);
    call.SetResult(isNear(a, b, call.Float(2)) ? 0 : a < b ? -1 : 1);
  });
  // One body serves all seven names and tells them apart by MemberName. The tests are
  // case-sensitive, so they need the name in the spelling registered here.
  for (const char* name :
       {"Sum", "SumInt", "Mean", "MaxValue", "MinValue", "MaxIntValue", "MinIntValue"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Values)", [](TScriptCall& call) {
      const TScriptValue& values = call.Argument(0);
      const bool isSum = call.MemberName().startsWith("Sum");
      // An empty array has the sum 0, but no mean, largest or smallest value, so only the sums
      // accept it. The type is tested before the items are looked at.
      if (values.Type() != TScriptType::Array || (values.Items().empty() && !isSum))
        FailScript("_ScriptNoValues", "%1 needs an array with values.", {call.MemberName()});
      if (!isSum && call.MemberName() != "Mean") {
        const int wanted = call.MemberName().startsWith("Max") ? 1 : -1;
        // Points into the array and moves only on a strict win, so the first of equal values is
        // returned, with its own type.
        const TScriptValue* best = &values.Items().front();
        for (const TScriptValue& value : values.Items())
          if (Compare(value, *best) == wanted) best = &value;
        return call.SetResult(*best);
      }
      // Adding through Calculate applies the script's own rules for mixed types. Only Mean
      // converts to a float, so the mean of 1 and 2 is 1.5.
      TScriptValue sum(0);
      for (const TScriptValue& value : values.Items())
        sum = Calculate(TScriptOperator::Add, sum, value);
      if (!isSum) sum = TScriptValue(sum.ToFloat() / double(values.Items().size()));
      call.SetResult(std::move(sum));
    });
  scripter.SetConstant("MaxInt", TScriptValue(INT32_MAX));
  scripter.SetConstant("MaxLongInt", TScriptValue(INT32_MAX));
  // SetNumber lets no NaN through, so this test matters for values such as the constant NaN, which
  // are set without it.
  scripter.AddRoutine("IsNan(X): Boolean",
                      [](TScriptCall& call) { call.SetResult(std::isnan(call.Float(0))); });
}

// Refusing an empty array here keeps TSpread from dividing by a count of 0.
std::vector<double> NumbersOf(TScriptCall& call) {
  const TScriptValue& values = call.Argument(0);
  if (values.Type() != TScriptType::Array || values.Items().empty())
    FailScript("_ScriptNoValues", "%1 needs an array with values.", {call.MemberName()});
  std::vector<double> result;
  for (const TScriptValue& value : values.Items()) result.push_back(value.ToFloat());
  return result;
}

// Collects in one go what the measures share; the values must not be empty. For 2, 4 and 6 Sum is
// 12, Squares 56, Mean 4 and Deviation 8, so the sample variance is 8 / 2 = 4 and that of a
// population 8 / 3.
struct TSpread {
  explicit TSpread(const std::vector<double>& values) : Count(double(values.size())) {
    for (const double value : values) Sum += value, Squares += value * value;
    Mean = Sum / Count;
    // The mean must be complete before distances from it can be added, hence the second pass.
    for (const double value : values) Deviation += (value - Mean) * (value - Mean);
  }
  // Of a sample; that of a single value is 0.
  double Variance() const { return Count > 1 ? Deviation / (Count - 1) : 0; }

  double Count = 0;
  double Sum = 0;
  // Sum of the squares of the values themselves, measured from 0 and not from the mean.
  double Squares = 0;
  double Mean = 0;
  double Deviation = 0;  // sum of the squares
};

void AddStatistics(TScripter& scripter) {
  const std::pair<const char*, double (*)(const TSpread&)> measures[] = {
      {"StdDev", [](const TSpread& spread) { return std::sqrt(spread.Variance()); }},
      {"Variance", [](const TSpread& spread) { return spread.Variance(); }},
      {"PopnStdDev",
       [](const TSpread& spread) { return std::sqrt(spread.Deviation / spread.Count); }},
      {"PopnVariance", [](const TSpread& spread) { return spread.Deviation / spread.Count; }},
      {"TotalVariance", [](const TSpread& spread) { return spread.Deviation; }},
      {"SumOfSquares", [](const TSpread& spread) { return spread.Squares; }},
      {"Norm", [](const TSpread& spread) { return std::sqrt(spread.Squares); }}};
  // The table is local, so each routine captures a copy of its function pointer and does not refer
  // to the table after the return.
  for (const auto& [name, measure] : measures)
    scripter.AddRoutine(QString::fromLatin1(name) + "(Values): Float",
                        [measure = measure](TScriptCall& call) {
                          SetNumber(call, measure(TSpread(NumbersOf(call))));
                        });
  // Argument 0 holds the values, so the var parameters are 1 and 2. StdDev is that of a sample.
  scripter.AddRoutine("MeanAndStdDev(Values, var Mean, var StdDev)", [](TScriptCall& call) {
    const TSpread spread(NumbersOf(call));
    call.SetArgument(1, TScriptValue(spread.Mean));
    call.SetArgument(2, TScriptValue(std::sqrt(spread.Variance())));
  });
  scripter.AddRoutine("SumsAndSquares(Values, var Sum, var Squares)", [](TScriptCall& call) {
    const TSpread spread(NumbersOf(call));
    call.SetArgument(1, TScriptValue(spread.Sum));
    call.SetArgument(2, TScriptValue(spread.Squares));
  });
}

// Numbers that follow from the seed, so that a run can be repeated.
struct TChance {
  // Has to stand before Numbers, whose initializer reads it.
  std::int64_t Seed = std::random_device()();
  std::mt19937 Numbers{std::uint32_t(Seed)};

  // The generator takes only the low 32 bits, while Seed keeps the whole number for reading back.
  // Seeds 1 and 4294967297 therefore start the same sequence.
  void SetSeed(std::int64_t seed) {
    Seed = seed;
    Numbers.seed(std::uint32_t(seed));
  }
  // Dividing a 32-bit draw by 2^32 gives 0 up to, but never, 1.
  double Float() { return Numbers() / 4294967296.0; }
  // Scales a 32-bit draw to 0 up to range - 1 by keeping the upper half of the product: for range
  // 6 a draw of 3221225472, three quarters of 2^32, gives 4. The range may not exceed 2^32, or the
  // product would overflow 64 bits. A range of 1 or less gives 0 without using up a draw.
  std::int64_t Below(std::int64_t range) {
    return range <= 1 ? 0 : std::int64_t(std::uint64_t(Numbers()) * std::uint64_t(range) >> 32);
  }
};

void AddChance(TScripter& scripter) {
  // The routines share this one generator and keep it alive, so a draw by one moves the sequence
  // on for the others.
  const auto chance = std::make_shared<TChance>();
  scripter.AddRoutine("Random(Range?)", [chance](TScriptCall& call) {
    if (call.Count() == 0) return call.SetResult(chance->Float());
    call.SetResult(chance->Below(call.Integer(0)));
  });
  scripter.AddRoutine("Rnd(X?): Float",
                      [chance](TScriptCall& call) { call.SetResult(chance->Float()); });
  // Without a number nothing is left to do: every scripter begins somewhere else.
  scripter.AddRoutine("Randomize(Seed?)", [chance](TScriptCall& call) {
    if (call.Count() > 0) chance->SetSeed(call.Argument(0).ToInteger());
  });
  // Reading gives the last seed that was set; draws do not change it.
  scripter.AddVariable(
      "RandSeed", [chance](TScriptCall& call) { call.SetResult(chance->Seed); },
      [chance](TScriptCall& call) { chance->SetSeed(call.Argument(0).ToInteger()); });
  // The smaller bound is included and the larger is not, in whichever order they come:
  // RandomRange(5, 2) gives 2, 3 or 4. Widening before the subtraction keeps distant bounds from
  // overflowing an int.
  scripter.AddRoutine("RandomRange(From, To): Integer", [chance](TScriptCall& call) {
    const int from = call.Integer(0), to = call.Integer(1);
    call.SetResult(chance->Below(std::abs(std::int64_t(to) - from)) + std::min(from, to));
  });
  scripter.AddRoutine("RandomFrom(Values)", [chance](TScriptCall& call) {
    const TScriptValue& values = call.Argument(0);
    if (values.Type() != TScriptType::Array || values.Items().empty())
      FailScript("_ScriptNoValues", "%1 needs an array with values.", {call.MemberName()});
    call.SetResult(values.Items()[std::size_t(chance->Below(std::int64_t(values.Items().size())))]);
  });
  scripter.AddRoutine("RandG(Mean, StdDev): Float", [chance](TScriptCall& call) {
    // A distribution may hold back a spare value for its next call. A new one each time leaves no
    // state outside the generator, so setting the seed repeats these numbers too.
    std::normal_distribution<double> distribution;
    call.SetResult(call.Float(0) + call.Float(1) * distribution(chance->Numbers));
  });
}

void AddMoreMathematics(TScripter& scripter) {
  const auto add = [&](const char* name, double (*function)(double)) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(X): Float", [function](TScriptCall& call) {
      SetNumber(call, function(call.Float(0)));
    });
  };
  for (const char* name : {"Sec", "Secant"}) add(name, [](double x) { return 1 / std::cos(x); });
  for (const char* name : {"Csc", "Cosecant"}) add(name, [](double x) { return 1 / std::sin(x); });
  add("Cot", [](double x) { return 1 / std::tan(x); });
  // Stays exact for tiny X, where 1 + X would round to 1 and the logarithm to 0.
  add("LnXP1", [](double x) { return std::log1p(x); });
  add("GradToRad", [](double x) { return x * 3.14159265358979323846 / 200; });
  add("RadToGrad", [](double x) { return x * 200 / 3.14159265358979323846; });
  // A right angle has 90 degrees and 100 grads, hence the factor 0.9.
  add("DegToGrad", [](double x) { return x / 0.9; });
  add("GradToDeg", [](double x) { return x * 0.9; });
  // The remainder has the sign of X, so FMod(-7, 3) is -1. A Y of 0 gives NaN and fails.
  scripter.AddRoutine("FMod(X, Y): Float", [](TScriptCall& call) {
    SetNumber(call, std::fmod(call.Float(0), call.Float(1)));
  });
  scripter.AddRoutine("Ldexp(X, Exponent): Float", [](TScriptCall& call) {
    SetNumber(call, std::ldexp(call.Float(0), call.Integer(1)));
  });
  scripter.AddRoutine(
      "DivMod(Dividend, Divisor, var Result, var Remainder)", [](TScriptCall& call) {
        using enum TScriptOperator;
        call.SetArgument(2, Calculate(IntegerDivide, call.Argument(0), call.Argument(1)));
        call.SetArgument(3, Calculate(Modulo, call.Argument(0), call.Argument(1)));
      });
  scripter.AddRoutine("IsInfinite(X): Boolean",
                      [](TScriptCall& call) { call.SetResult(std::isinf(call.Float(0))); });
  // Constants do not pass through SetNumber, so scripts can hold NaN and the infinities. MinDouble
  // is the smallest normal positive number, not the most negative one.
  const std::pair<const char*, double> numbers[] = {
      {"NaN", std::numeric_limits<double>::quiet_NaN()},
      {"Infinity", std::numeric_limits<double>::infinity()},
      {"NegInfinity", -std::numeric_limits<double>::infinity()},
      {"MaxDouble", std::numeric_limits<double>::max()},
      {"MinDouble", std::numeric_limits<double>::min()},
      {"MaxExtended", std::numeric_limits<double>::max()},
      {"MaxSingle", std::numeric_limits<float>::max()}};
  for (const auto& [name, number] : numbers) scripter.SetConstant(name, TScriptValue(number));
  // These three match the results of CompareValue.
  scripter.SetConstant("LessThanValue", TScriptValue(-1));
  scripter.SetConstant("EqualsValue", TScriptValue(0));
  scripter.SetConstant("GreaterThanValue", TScriptValue(1));
}

}  // namespace

// Each call makes a new generator through AddChance, so scripters do not share a sequence.
void AddNumberFunctions(TScripter& scripter) {
  AddMathematics(scripter);
  AddMoreMathematics(scripter);
  AddStatistics(scripter);
  AddChance(scripter);
}
