// Networks of the previous major version, written here record by record.
#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "foundation/ExtStreamU.h"
#include "network/RV2.CurveFit.h"
#include "network/RV2.Network.h"
#include "support/SourcePath.h"

namespace {

class TOldFile {
 public:
  explicit TOldFile(int version, bool isGas = false) : FVersion(version) {
    Short("Rivulet", 10);
    Stream.WriteInteger(version);
    Skip((version >= 1044 ? 1 : 0) + (version >= 1015 ? 256 * (isGas ? 10 : 11) : 0) +
         (version >= 1029 ? 256 : 0) + 9);
  }

  void Count(int count) {
    Stream.WriteInteger(0);
    Stream.WriteInteger(count);
  }
  void Short(const char* text, int length) {
    QByteArray bytes(length + 1, '\0');
    const QByteArray value(text);
    bytes[0] = char(value.size());
    bytes.replace(1, value.size(), value);
    Stream.WriteBytes(bytes);
  }
  void Skip(int bytes) { Stream.WriteBytes(QByteArray(bytes, '\x55')); }
  void Doubles(std::initializer_list<double> values) {
    for (double value : values) Stream.WriteDouble(value);
  }

  void Common(const char* name, int x, int y, int number, int connections) {
    Stream.WriteInteger(1009);
    Short(name, 20);
    for (int value : {x, y}) Stream.WriteInteger(value);
    Skip(1);
    for (int value : {number, connections}) Stream.WriteInteger(value);
    Doubles({0, 20});
    Short("C", 10);
    Doubles({1000, 0, 0});
    Skip(5);
    Stream.WriteInteger(0);
  }
  void Node(int type, const char* name, int x, int y, int number, int connections) {
    Stream.WriteByte(quint8(type));
    Common(name, x, y, number, connections);
    Skip(12);
    Doubles({3});
    Short("ft", 10);
    Doubles({-7, -25});
    Short("m3/h", 10);
    Doubles({0, 2});
    Short("bar a", 10);
    Doubles({0});
  }
  void Exit(int neighbour) {
    Stream.WriteInteger(1031);
    Doubles({0});
    Stream.WriteInteger(neighbour);
  }
  void Pipe(int from, int to, bool isBranch) {
    Common("pipe", 0, 0, 0, 0);
    for (int value : {1012, from, to}) Stream.WriteInteger(value);
    Skip(49);
    Doubles({100});
    Short("ft", 10);
    Doubles({0});
    Stream.WriteByte(0);
    Short("PVC", 40);
    Short("4", 10);
    Doubles({102});
    Short("mm", 10);
    Doubles({0.102, 0.001});
    Skip(84);
    Doubles({0.05});
    Short("mm", 10);
    Skip(1);
    Doubles({140});
    Stream.WriteByte(0);
    Stream.WriteInteger(255);
    if (FVersion >= 1026)
      for (int branch : {0, 0, isBranch ? 1 : 0, 0}) Stream.WriteByte(quint8(branch));
  }
  void Trailer(int grid) {
    Short("Water", 30);
    Stream.WriteInteger(grid);
    if (FVersion >= 1016) {
      Short("Client", 40);
      Short("Title", 40);
      Short("Notes", 200);
      Short("Ada", 40);
      Short("Grace", 40);
    }
  }

  TExtStream Stream;

 private:
  int FVersion;
};

// Boundary 1, pump 2 discharging to tee 3, its branch to flow boundary 4, and boundary 5.
TOldFile Sample(int version, bool isGas = false) {
  TOldFile file(version, isGas);
  file.Count(5);
  file.Node(2, "source", 107, 100, 1, 1);
  file.Node(6, "pump", 207, 100, 2, 2);
  file.Exit(3);
  file.Stream.WriteInteger(1000);
  file.Short("P1", 30);
  file.Doubles({0, 0, 0, 0, 0, 2900, 8, 0});
  file.Short("in", 10);
  file.Doubles({0, 0});
  file.Node(4, "tee", 307, 100, 3, 3);
  file.Exit(0);
  file.Stream.WriteInteger(1026);
  file.Short("Tee", 30);
  file.Stream.WriteInteger(1);
  file.Doubles({0.5});
  file.Skip(1);
  file.Doubles({5, 0.2});
  file.Stream.WriteByte(1);
  file.Skip(1);
  file.Node(3, "demand", 307, 300, 4, 1);
  file.Skip(4);
  file.Stream.WriteByte(1);
  file.Node(2, "end", 407, 100, 5, 1);
  file.Count(4);
  file.Pipe(1, 2, false);
  file.Pipe(2, 3, false);
  file.Pipe(3, 4, true);
  file.Pipe(3, 5, false);
  file.Trailer(20);
  return file;
}

struct TImportTest : testing::Test {
  QTemporaryDir Folder;
  TOpenOptions Options{{}, SourcePath("data/RV2RV3Map.ini")};

  TOpenResult Open(TNetwork& network, const QByteArray& content, const char* name = "old.rvl") {
    QFile file(Folder.filePath(name));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
    file.close();
    return network.Open(file.fileName(), Options);
  }
};

}  // namespace

TEST_F(TImportTest, ReadsElementsAndTheirConnections) {
  TNetwork network;
  const TOpenResult result = Open(network, Sample(1030).Stream.Bytes());
  ASSERT_EQ(result.Code, ocOpened);
  EXPECT_EQ(result.Imported.ProjectTitle, "Title");
  EXPECT_EQ(result.Imported.GridSize, 18);
  EXPECT_EQ(network.ScalePercent(), 50);
  EXPECT_EQ(network.NodeCount(), 5);
  EXPECT_EQ(network.PipeCount(), 4);

  const TElementRow source = network.Row(1);
  EXPECT_EQ(source.Integer(fmElevationUnit), 405);
  EXPECT_EQ(source.Float(fmBoundaryPressure), 2);
  EXPECT_EQ(source.Integer(fmBoundaryPressureUnit), 1160);
  EXPECT_EQ(source.Text(fmFluid), "water");
  EXPECT_EQ(source.Rect().Center(), QPoint(108, 108)) << "on the new grid";
  const TElementRow pump = network.Row(2);
  EXPECT_EQ(pump.Kind(), 501);
  EXPECT_EQ(pump.Integer(fmDirectionalExitPipeNumber), -2) << "the pipe to the tee";
  EXPECT_EQ(pump.Integer(fmBoosterImpellerDiameterUnit), 404);
  const TElementRow tee = network.Row(3);
  EXPECT_EQ(tee.Kind(), 405);
  EXPECT_EQ(tee.Integer(fmDirectionalExitPipeNumber), -3) << "its branch";
  EXPECT_EQ(tee.Float(fmJunctionBranchAngle), 90);
  EXPECT_EQ(tee.Float(fmJunctionRD), 1);
  const TElementRow demand = network.Row(4);
  EXPECT_EQ(demand.Float(fmBoundaryFlow), 25);
  EXPECT_EQ(demand.Integer(fmBoundaryFlowUnit), 861);
  EXPECT_EQ(demand.Integer(fmBoundaryFlowDirection), 1);
  const TElementRow pipe = network.Row(-1);
  EXPECT_EQ(pipe.Kind(), 208);
  EXPECT_EQ(pipe.Integer(fmPipeLengthUnit), 405);
  EXPECT_DOUBLE_EQ(pipe.Float(fmPipeSiDiameter), 0.102);
  EXPECT_TRUE(network.PrepareForSolve().isEmpty());
}

TEST_F(TImportTest, KnowsGasNetworksAndOldVersions) {
  const struct {
    const char* Name;
    int Version;
    bool IsGas;
  } cases[] = {{"a.rvl", 1014, false},
               {"a.rvg", 1014, false},
               {"a.rvl", 1015, false},
               {"a.rvg", 1029, true},
               {"a.rvl", 1044, false}};
  for (const auto& test : cases) {
    TNetwork network;
    ASSERT_TRUE(Open(network, Sample(test.Version, test.IsGas).Stream.Bytes(), test.Name))
        << test.Version;
    EXPECT_EQ(network.Row(4).Float(fmBoundaryFlow), test.IsGas ? 7 : 25);
    EXPECT_EQ(network.Row(2).Kind(), test.IsGas ? 503 : 501);
  }
}

TEST_F(TImportTest, RefusesWhatIsNotWhole) {
  const QByteArray whole = Sample(1030).Stream.Bytes();
  TNetwork network;
  network.AddNode(100, 100, 301);
  for (qsizetype length = 0; length < whole.size(); length += 37)
    EXPECT_FALSE(Open(network, whole.left(length))) << length;
  QByteArray foreign = whole;
  foreign[3] = 'x';
  EXPECT_EQ(Open(network, foreign).Code, ocNoNetwork);
  TOldFile noGrid(1010);
  noGrid.Count(0);
  noGrid.Count(0);
  noGrid.Trailer(0);
  EXPECT_EQ(Open(network, noGrid.Stream.Bytes()).Code, ocStopped);
  TOldFile farOut(1010);
  farOut.Count(1);
  farOut.Node(14, "far", INT_MIN + 107, 100, 1, 0);
  farOut.Count(0);
  farOut.Trailer(20);
  EXPECT_EQ(Open(network, farOut.Stream.Bytes()).Code, ocStopped);
  network.FCallbackProc = [](int, int event, const QVariant&, QVariant& reply) {
    reply = event == neImportedPipe;
  };
  EXPECT_EQ(Open(network, whole).Code, ocStopped);
  network.FCallbackProc = {};
  Options.MappingFile = "/none.ini";
  EXPECT_EQ(Open(network, whole).Code, ocMappingMissing);
  EXPECT_EQ(network.ElementCount(), 1) << "the network in hand is untouched";
}

TEST(PolyFitV2, ReadsItsPoints) {
  TExtStream stream;
  stream.WriteInteger(2);
  for (int i = 0; i < 7; ++i) stream.WriteDouble(i);
  stream.WriteInteger(1);
  for (double value : {1.0, 10.0, 2.0, 20.0}) stream.WriteDouble(value);
  TPolyFit fit;
  stream.MoveToBeginning();
  EXPECT_TRUE(fit.ReadFromStream(stream, 0));
  EXPECT_EQ(fit.FA[6], 6);
  EXPECT_EQ(fit.FXYData, (QVector<QPointF>{{1, 10}, {2, 20}}));
  TExtStream cut(stream.Bytes().left(stream.Size() - 8));
  EXPECT_ANY_THROW(fit.ReadFromStream(cut, 0));
}
