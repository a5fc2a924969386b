// What documents share, over the shipped databases, with preferences in a folder of the test's own.
#pragma once

#include <QTemporaryDir>

#include "SourcePath.h"
#include "datastore/JSONDataServerU.h"
#include "document/DocumentObjectsU.h"
#include "document/DocumentU.h"
#include "foundation/UnitIdsU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

// The fixture puts settings and a data server in place as application globals for the length of a
// test, and relies on member order to do it. The temporary folder comes first, then the
// environment variable, settings, database and server, then their installation, and last the
// shared document objects. Destruction runs the other way, so reordering the members breaks both
// setup and teardown.
class TDocumentFixture {
 public:
  QTemporaryDir Folder;
  QString Path(const QString& name) const { return Folder.filePath(name); }

 private:
  // Stands above Settings so that the variable is set before the settings are constructed. It
  // belongs to the whole process, so two fixtures should not be alive at once.
  struct THome {
    explicit THome(const QString& folder) { qputenv("RIVULET_HOME", folder.toUtf8()); }
    ~THome() { qunsetenv("RIVULET_HOME"); }
  } FHome{Folder.filePath("home")};

 public:
  TRVSettings Settings{SourcePath("data"), {}};
  TRDBServer Database;
  TJSONDataServer DataServer{Database};

 private:
  struct TInstalled {
    explicit TInstalled(TDocumentFixture& fixture) {
      SetAppSettings(&fixture.Settings);
      fixture.DataServer.ConnectToLocalServer({}, SourcePath("data/default/data"), {});
      SetAppDataServer(&fixture.DataServer, &fixture.Database);
    }
    // Runs before the servers and settings are destroyed, so the globals are not left pointing at
    // dead members.
    ~TInstalled() {
      SetAppDataServer(nullptr, nullptr);
      SetAppSettings(nullptr);
    }
  } FInstalled{*this};

 public:
  TDocumentObjects Shared{Settings, DataServer, Database};
};

// Of a steel pipe, m long and with a bore in mm.
inline TPropertyValues PipeInputs(double length, double bore) {
  // Each quantity goes with its own unit entry: PipeInputs(50, 100) gives 50 m of pipe with a 100
  // mm bore.
  return {{fmStatus, 1},
          {fmPipeGeometry, 0},
          {fmPipeDiameterUnit, utMillimetre},
          {fmPipeDiameter, bore},
          {fmPipeLengthUnit, utMetre},
          {fmPipeLength, length},
          {fmPipeRoughnessUnit, utMillimetre},
          {fmPipeRoughness, 0.05}};
}

// A tank feeds a pipe that ends in the open: a network that can be calculated.
struct TPipeline {
  int Tank = 0, End = 0, Pipe = 0;

  explicit TPipeline(TNetwork& network) {
    Tank = network.AddNode(200, 200, 301,
                           {{fmUniqueName, "tank"},
                            {fmStatus, 1},
                            {fmFluid, "water"},
                            {fmElevationUnit, 401},
                            {fmBoundaryTemperature, 20.0},
                            {fmBoundaryTemperatureUnit, 652},
                            {fmBoundaryPressure, 3.0},
                            {fmBoundaryPressureUnit, 1160}});
    // The tank is given a pressure and this end a flow of 5.0, not a pressure.
    End = network.AddNode(400, 200, 302,
                          {{fmUniqueName, "end"},
                           {fmStatus, 1},
                           {fmFluid, "water"},
                           {fmElevationUnit, 401},
                           {fmBoundaryTemperature, 20.0},
                           {fmBoundaryTemperatureUnit, 652},
                           {fmBoundaryFlow, 5.0},
                           {fmBoundaryFlowUnit, 501},
                           {fmBoundaryFlowDirection, 1}});
    // Needs the ids that both AddNode calls returned, so the nodes come first.
    Pipe = network.AddPipe(Tank, End, 201, PipeInputs(50, 100));
  }
};
