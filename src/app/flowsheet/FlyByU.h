// The small table beside the pointer that tells about the element under it.
#pragma once

#include <QWidget>

struct TFlyByRow {
  QString Name;
  QString Value;
  bool IsOld = false;  // a result from before the last change of the network
};

class TRVFlyBy : public QWidget {
 public:
  explicit TRVFlyBy(QWidget* parent);

  void SetColor(const QColor& color, bool isTransparent);
  // Beside the point: 0 above left, 1 above right, 2 below left, 3 below right. Without rows it
  // hides.
  void ShowRows(const QVector<TFlyByRow>& rows, QPoint beside, int alignment);

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  int WidthOf(const QString& text) const;

  QVector<TFlyByRow> FRows;
  QColor FColor;
  // They only grow, so that the table does not jump from element to element.
  int FNameWidth = 50;
  int FValueWidth = 50;
};
