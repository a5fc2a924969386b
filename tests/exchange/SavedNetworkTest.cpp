// Calculates a network of a user's, of any form that the program opens, and tells what keeps it
// from settling:
//
//   RIVULET_NETWORK=plant.RV3 build/release/exchange_tests --gtest_filter='SavedNetwork.*'
#include <gtest/gtest.h>

#include <iostream>

#include "exchange/FileFormatsU.h"
#include "support/DocumentFixture.h"

TEST(SavedNetwork, IsSolved) {
  const QString file = qEnvironmentVariable("RIVULET_NETWORK");
  if (file.isEmpty()) GTEST_SKIP() << "RIVULET_NETWORK names none";
  qputenv("RIVULET_TRACE", "1");
  TDocumentFixture fixture;
  RegisterFileFormats(fixture.Shared);
  TDocument document;
  ASSERT_TRUE(document.Open(file));
  EXPECT_EQ(document.Calculate(), crSolved);
  for (const TMessageItem& message : document.Messages().Items())
    std::cerr << qPrintable(NamedMessageCaption(message, document.Network())) << '\n';
  qunsetenv("RIVULET_TRACE");
}
