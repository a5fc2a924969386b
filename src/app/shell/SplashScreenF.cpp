#include "app/shell/SplashScreenF.h"

#include <QPainter>

#include "foundation/ProgramVersionU.h"

static QPixmap PaintPanel() {
  QPixmap panel(420, 200);
  panel.fill(QColor(24, 62, 92));
  QPainter painter(&panel);
  painter.setRenderHint(QPainter::Antialiasing);
  // A pipe with a pump, as on a flowsheet.
  painter.setPen(QPen(QColor(120, 190, 225), 6, Qt::SolidLine, Qt::RoundCap));
  painter.drawLine(40, 140, 380, 140);
  painter.setBrush(QColor(24, 62, 92));
  painter.drawEllipse(QPoint(210, 140), 26, 26);
  painter.drawLine(198, 126, 234, 140);
  painter.drawLine(198, 154, 234, 140);
  painter.setPen(Qt::white);
  QFont font = painter.font();
  font.setPointSize(28);
  font.setBold(true);
  painter.setFont(font);
  painter.drawText(QRect(40, 20, 340, 50), Qt::AlignLeft | Qt::AlignVCenter, "Rivulet3");
  font.setPointSize(11);
  font.setBold(false);
  painter.setFont(font);
  painter.drawText(QRect(40, 66, 340, 24), Qt::AlignLeft | Qt::AlignVCenter,
                   QString("Version ") + VersionText);
  return panel;
}

TSplashScreenForm::TSplashScreenForm() : QSplashScreen(PaintPanel()) {}
