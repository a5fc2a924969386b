// What the mouse does on a flowsheet. There is one class for each tool; a flowsheet has one of them
// at a time and hands it everything that happens, with points in the coordinates of the sheet.
#pragma once

#include <QCursor>
#include <memory>

#include "app/flowsheet/FlowsheetU.h"

class TFlowsheetTool {
 public:
  explicit TFlowsheetTool(TFlowsheet& sheet) : FSheet(sheet) {}
  virtual ~TFlowsheetTool() = default;
  TFlowsheetTool(const TFlowsheetTool&) = delete;
  TFlowsheetTool& operator=(const TFlowsheetTool&) = delete;

  virtual void Press(QPoint, Qt::KeyboardModifiers) {}
  virtual void Drag(QPoint, Qt::KeyboardModifiers) {}  // with the button down
  virtual void Release(QPoint, Qt::KeyboardModifiers) {}
  virtual void Hover(QPoint, Qt::KeyboardModifiers) {}
  // The second press of a double click: for most tools one like any other, as people work fast.
  virtual void DoubleClick(QPoint point, Qt::KeyboardModifiers keys) { Press(point, keys); }
  // Ends what was begun, without a result. Also called when another tool is chosen.
  virtual void Cancel() {}

  virtual QCursor CursorAt(QPoint) { return Qt::ArrowCursor; }
  virtual bool ShowsCrossHairs() const { return true; }
  virtual bool ShowsFlyBy() const { return false; }
  // Whether the sheet follows a pointer that leaves it.
  virtual bool ScrollsAtEdge() const { return true; }
  virtual void Paint(QPainter&) {}  // over the sheet

 protected:
  TNetwork& Network() const { return FSheet.Network(); }
  TFlowsheetLayout& Layout() const { return Network().Layout(); }
  TNetworkSelection& Selection() const { return Network().Selection(); }
  TDocument& Document() const { return FSheet.Document(); }
  TFlowsheetHost& Host() const { return FSheet.Host(); }
  void Select(int id, bool keepOthers = false);

  TFlowsheet& FSheet;
};

std::unique_ptr<TFlowsheetTool> CreateFlowsheetTool(TFlowsheet& sheet, int code);
