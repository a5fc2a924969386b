// The panel behind the content of a dialog: a filled box with a thin outline and a shadow at its
// right and bottom edges. Its margins keep the content off outline and shadow.
#pragma once

#include <QBrush>
#include <QFrame>
#include <QPen>

class TTWShadowBox : public QFrame {
 public:
  explicit TTWShadowBox(QWidget* parent = nullptr);

  void SetBrush(const QBrush& brush);
  void SetPen(const QPen& pen);
  void SetShadowColor(const QColor& color);
  void SetShadowWidth(int width);  // in pixels; below 0 counts as 0
  int ShadowWidth() const { return FShadowWidth; }

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  void UpdateMargins();

  QBrush FBrush;
  QPen FPen;
  QColor FShadowColor;
  int FShadowWidth = 2;
};
