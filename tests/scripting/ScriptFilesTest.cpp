#include "scripting/ScriptFilesU.h"

#include <gtest/gtest.h>

#include "ScriptLibraryFixture.h"
#include "platform/FilesU.h"

TEST(ScriptFiles, RunInTheLanguageOfTheirExtension) {
  TScriptLibraryFixture fixture;
  const auto run = [&](const QString& name, const QByteArray& content) {
    ReplaceFile(fixture.Path(name), content);
    RunScriptFile(fixture.Path(name), &fixture.Document, fixture.Windows, fixture.Output);
    return fixture.Document.Messages().Items().back().Text;
  };
  EXPECT_EQ(run("a.Psc", "begin Messages.Add('Pascal'); end;"), "Pascal");
  EXPECT_EQ(run("b.txt", "begin Messages.Add('Plain'); end;"), "Plain");
  EXPECT_EQ(run("c.bsc", "Messages.Add \"Visual\""), "Visual");
  EXPECT_THROW(run("d.psc", "begin Messages.Add(; end;"), TError);
  EXPECT_THROW(run("e.pcu", "damaged"), TError);
  EXPECT_THROW(RunScriptFile(fixture.Path("none.psc"), nullptr, fixture.Windows, fixture.Output),
               TError);

  fixture.Program.Scripter.SetSource("begin Messages.Add('Compiled'); end;");
  EXPECT_EQ(run("f.Pcu", fixture.Program.Scripter.SaveCode()), "Compiled");
}
