// The element table of one network as it is held in memory and saved in its file, with the blocks
// of other data that travel along. Beside the plain table it answers quickly which pipes join a
// node and whether anything changed since the last load or save.
#pragma once

#include <QHash>
#include <QVector>
#include <climits>

#include "datastore/RVClientDataSetU.h"
#include "foundation/ElementKindsU.h"
#include "network/Network.Types.h"

// Numbers of the blocks in a network file.
enum TFileBlock : int {
  fbStamp = -1,
  fbFileProperties = 0,
  fbToDoList = 1,
  fbPaths = 2,
  fbFlowsheetSettings = 3,
  fbCalculationSettings = 4,
  fbScript = 5,
  fbFluidData = 9,
  fbNonConvergingList = 10,
  fbSolidData = 11,
  fbCompositeCharts = 12
};

class TCDSRivuletFile : public TRVClientDataSet {
 public:
  // Told of every write that is to be undoable, before it happens.
  class TRecorder {
   public:
    virtual void RecordWrite(TRow row, int column) = 0;
    // Called after the fact.
    virtual void RecordRenumbering(int oldId, int newId) = 0;

   protected:
    ~TRecorder() = default;
  };

  TCDSRivuletFile();  // empty, with the element columns

  void AddFieldDefs() override;
  // Brings the columns of earlier versions up to date. Throws, and keeps the old content, when the
  // file is damaged or holds something else than elements.
  std::optional<int> LoadFromFileEx(const QString& fileName, int updateForVersionNo = 0) override;
  void SaveToFileEx(const QString& fileName, int versionNo = -1, bool compressed = false) override;

  // A block by its number; null when it is absent or the number unknown.
  QVariant GetPropertiesV(int block) const;
  void SetPropertiesV(int block, const QVariant& value);

  // The zoom in which the coordinates are meant; saved with them.
  TFlowsheetZoom GetZoom() const;
  void SetZoom(const TFlowsheetZoom& zoom);

  // Ids in ascending order, so that the latest pipe comes first.
  QVector<int> ElementIds(int first = INT_MIN, int last = INT_MAX) const;
  QVector<int> NodeIds() const { return ElementIds(1, MaxNodeId); }
  QVector<int> PipeIds() const { return ElementIds(INT_MIN, -1); }
  QVector<int> GraphicIds() const { return ElementIds(FirstGraphicId - 1, MaxGraphicId); }
  int CountElements(int first = INT_MIN, int last = INT_MAX) const;
  // NoRow for an id that does not exist.
  TRow RowOf(int elementId) const { return FindRow(0, elementId); }
  TRow AppendElement(int id);                   // with nothing but its id
  QVector<QVariant> RowValues(TRow row) const;  // by column

  // Ids of the pipes that join the node, ascending.
  QVector<int> PipesOf(int nodeId) const;
  // 0 when no pipe joins them, in either direction.
  int PipeBetween(int node1, int node2) const;
  // To be called when a row was posted or when a pipe got other nodes.
  void UpdatePipeEnds(TRow row);
  // To be called when all rows were replaced.
  void RebuildPipeEnds();
  // TakeData of another element table, with what that knows of its pipes.
  void TakeElements(TCDSRivuletFile& other);

  // Grows with every change of an element or a block, results included, but not while a
  // TViewChange lasts: who compares two readings knows whether the document changed.
  quint64 EditCount() const { return ChangeCount() + FBlockChanges - FViewChanges; }
  // Since the last load or save.
  bool GetIsModified() const { return EditCount() != FCleanCount; }
  void SetIsModified(bool modified);

  TRecorder* Recorder = nullptr;

 private:
  // Entries of pipes that are gone or joined elsewhere are dropped when they are met.
  mutable QHash<int, QVector<int>> FPipesOfNode;
  quint64 FCleanCount = 0;
  quint64 FBlockChanges = 0;
  quint64 FViewChanges = 0;
  friend class TViewChange;
};

// For what changes the view and not the document, such as selecting: it does not count as an edit.
class TViewChange {
 public:
  explicit TViewChange(TCDSRivuletFile& data) : FData(data), FEditCount(data.EditCount()) {}
  ~TViewChange() { FData.FViewChanges += FData.EditCount() - FEditCount; }
  TViewChange(const TViewChange&) = delete;
  TViewChange& operator=(const TViewChange&) = delete;

 private:
  TCDSRivuletFile& FData;
  quint64 FEditCount;
};
