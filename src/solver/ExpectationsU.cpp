#include "solver/ExpectationsU.h"

#include "foundation/TextsU.h"
#include "platform/NumberFormatU.h"

QString TMiss::Text() const {
  const QString expected =
      ::Text(QString::fromLatin1(Expectation->TextId), QString::fromLatin1(Expectation->English));
  if (!(Allowed > 0)) return ::Text("_Expected", "expected that %1").arg(expected);
  constexpr int digits = 2;
  return ::Text("_ExpectedWithin", "expected that %1, missed by %2 times what is allowed")
      .arg(expected, FormatFloat(Excess(), TFloatFormat::General, digits, 0));
}
