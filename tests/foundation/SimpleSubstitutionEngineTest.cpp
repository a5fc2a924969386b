/*
 * Checks that names between a start and an end character are replaced from a list of variables,
 * whatever their case, and that unlisted ones stay as written.
 */
#include "foundation/SimpleSubstitutionEngineU.h"

#include <gtest/gtest.h>

TEST(SubstitutionEngine, ReplacesPlaceholders) {
  TSubstitutionEngine engine;
  EXPECT_EQ(engine.Substitute("~NAME~"), "~NAME~");
  engine.Variables = {{"Name", "x"}, {"Outer", "<~inner~ ~NAME~>"}, {"Inner", {}}, {"Empty", ""}};
  EXPECT_EQ(engine.Substitute("~NAME~~name~ name~"), "xx name~");
  EXPECT_EQ(engine.Substitute("~Inner~."), ".");
  engine.OnGetVariable = [](const QString& name) { return "[" + name + "]"; };
  // Variables are replaced in list order: Inner follows Outer and is still found in its text, but
  // the turn of Name is over. A null value asks the callback, an empty one does not.
  EXPECT_EQ(engine.Substitute("~Outer~ ~Empty~ ~Other~"), "<[INNER] ~NAME~>  ~Other~");
  engine.StartChar = engine.EndChar = u'%';
  EXPECT_EQ(engine.Substitute("~Name~ %Name%"), "~Name~ x");
}
