#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "ScriptLibraryFixture.h"
#include "foundation/FileUtilsU.h"

namespace {

// Works on a copy of the shipped databases.
struct TDataFixture : TScriptLibraryFixture {
  TDataFixture() {
    const QString data = Path("data");
    EnsureFolderExists(data);
    CopyFolderFiles(SourcePath("data/default/data"), data, true);
    DataServer.ConnectToLocalServer({}, data, {});
    Program.Scripter.SetConstant("Folder", TScriptValue(Folder.path()));
  }
};

}  // namespace

TEST(ScriptData, ReadsTheDatabases) {
  TDataFixture fixture;
  fixture.Check({
      {"I := Data.GetPipes(R); Result := (I = R.Count) and (R['0.BlobData.0.InsideDiameter'] > 0) "
       "and (R['0.Group'] = 2) and (R['0.AddInfo.DiameterUnit'] > 0);",
       "True"},
      {"Result := Data.GetBoosters(R, 'Kind = 502 or Kind = 501') = Data.Get(R, 'Kind < 503', 5);",
       "True"},
      {"I := Data.GetBoosters(R); Result := Pos(';', R['0.BlobData.Capacity']) > 0;", "True"},
      {"R := 5; Result := Data.Get(R, '', 10) + R;", "5"},
      {"R := TRecord.CreateFields('A,B'); Result := Data.GetMaterials(R) - R.Count;", "-2"},
      {"Data.GetMaterials(R); Result := R['0.Name'] <> '';", "True"},
      {"Result := Data.GetFluids(R, 'Name = ''water''') + R['0.MixtureData'].Count;", "1"},
      {"Result := (Data.GetPipeInsulations(R, 'Id = 1') > 1) and (R['0.Id'] < 16) and "
       "(R['0.TKData'].Find('FixedTKValue') = 0);",
       "True"},
      {"I := Data.GetMaterialInsulations(R); Result := (I > 0) and (R['0.Id'] > 15);", "True"},
      {"Result := (Data.GetRoughnesses(R) > 0) and (R['0.AbsoluteRoughness'] <> '') and "
       "(Data.GetPipeScalings(S) > 0) and (Data.GetPipeSizingData(T) > 0) and (T['0.N'] <> '');",
       "True"},
  });
}

TEST(ScriptData, AddsAndSavesFluidsAndComponents) {
  TDataFixture fixture;
  fixture.Check({
      {"Data.GetFluids(R, 'Name = ''water'''); A := Folder + '/water.fluid'; "
       "Result := Data.SaveFluid(R['0.Id'], A) and FileExists(A);",
       "True"},
      {"A := Folder + '/none.fluid'; Result := Data.SaveFluid(-7, A) or FileExists(A);", "False"},
      {"Result := Data.AddFluid(Folder + '/water.fluid', False);", ""},
      {"I := Data.GetFluids(R); S := Data.AddFluid(Folder + '/water.fluid'); "
       "Result := (S <> '') and (Data.GetFluids(T, 'Name = ''' + S + '''') = 1) and "
       "(Data.GetFluids(T) = I + 1);",
       "True"},
      {"Data.GetBoosters(R); A := Folder + '/pump.comp'; "
       "Result := Data.SaveComp(5, R['0.Parent'], R['0.Component'], A) and FileExists(A);",
       "True"},
      {"Result := Data.SaveComp(5, 501, -7, Folder + '/none.comp');", "False"},
      {"Result := Data.AddComp(6, Folder + '/pump.comp');", ""},
      {"I := Data.GetBoosters(R); Result := (Data.AddComp(5, Folder + '/pump.comp') <> '') and "
       "(Data.GetBoosters(S) = I + 1);",
       "True"},
  });
  fixture.Settings.CreatePreferences();
  fixture.Settings.SetReadOnlyData(true);
  EXPECT_EQ(fixture.Run("I := Data.GetFluids(R); S := Data.AddFluid(Folder + '/water.fluid'); "
                        "Result := Data.IsReadOnly and (S = '') and (Data.GetFluids(T) = I) and "
                        "Data.SaveFluid(R['0.Id'], Folder + '/other.fluid');"),
            "True");
}

// Two programs that share a data folder.
TEST(ScriptData, KeepsWhatOthersAddAtTheSameTime) {
  TDataFixture fixture;
  fixture.Run(
      "Data.GetFluids(R, 'Name = ''water'''); "
      "Data.SaveFluid(R['0.Id'], Folder + '/water.fluid'); Data.GetValves(S); "
      "Data.SaveComp(6, S['0.Parent'], S['0.Component'], Folder + '/valve.comp')");
  const QString count = "Result := Data.GetFluids(R) + Data.GetValves(S);";
  const int before = fixture.Run(count).toInt();
  std::vector<pid_t> programs;
  for (int i = 0; i < 2; ++i) {
    programs.push_back(fork());
    if (programs.back() != 0) continue;
    try {
      fixture.Run(
          "for I := 1 to 5 do begin Data.AddFluid(Folder + '/water.fluid'); "
          "Data.AddComp(6, Folder + '/valve.comp') end;");
      _exit(0);
    } catch (const TError&) {
      _exit(1);
    }
  }
  for (const pid_t program : programs) {
    int status = -1;
    waitpid(program, &status, 0);
    EXPECT_EQ(status, 0);
  }
  EXPECT_EQ(fixture.Run(count).toInt(), before + 20);
}
