#include "app/dialogs/JunctionNomenclatureF.h"

#include <QGridLayout>
#include <QPainter>
#include <QPushButton>
#include <QTabWidget>
#include <cmath>
#include <numbers>

#include "app/controls/DialogU.h"
#include "app/controls/LookU.h"
#include "app/controls/OptionTableU.h"
#include "foundation/TextsU.h"

namespace {

struct TArm {
  double Degrees;  // from the middle, counted from the right upwards
  bool FlowsIn;
  QString Name;
  QColor Dot = {};  // as on the flowsheet
};
using TJunction = std::vector<TArm>;

// Junctions side by side, each with its flows and the names of its connections.
class TJunctionPicture : public QWidget {
 public:
  explicit TJunctionPicture(std::vector<TJunction> junctions) : FJunctions(std::move(junctions)) {
    setMinimumSize(240 * static_cast<int>(FJunctions.size()), 160);
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(rect(), Qt::white);
    const double share = width() / static_cast<double>(FJunctions.size());
    for (size_t i = 0; i < FJunctions.size(); ++i) {
      const QPointF middle(share * (static_cast<double>(i) + 0.5), height() / 2.0);
      for (const TArm& arm : FJunctions[i]) DrawPipe(painter, middle, arm);
      for (const TArm& arm : FJunctions[i]) DrawMarks(painter, middle, arm);
    }
  }

 private:
  static constexpr double Length = 50;

  static QPointF Along(const TArm& arm, QPointF middle, double distance) {
    const double angle = arm.Degrees * std::numbers::pi / 180;
    return middle + QPointF(std::cos(angle), -std::sin(angle)) * distance;
  }

  static void DrawPipe(QPainter& painter, QPointF middle, const TArm& arm) {
    painter.setPen(QPen(Look::Border, 18, Qt::SolidLine, Qt::FlatCap));
    painter.drawLine(middle, Along(arm, middle, Length));
    painter.setPen(Qt::NoPen);
    painter.setBrush(Look::Border);
    painter.drawEllipse(middle, 9, 9);
  }

  void DrawMarks(QPainter& painter, QPointF middle, const TArm& arm) const {
    const QColor flow = palette().color(QPalette::Highlight);
    const double tip = arm.FlowsIn ? 20 : Length - 6, tail = arm.FlowsIn ? Length - 6 : 20;
    painter.setPen(QPen(flow, 2));
    painter.drawLine(Along(arm, middle, tail), Along(arm, middle, tip));
    for (const double side : {-1.0, 1.0}) {
      const TArm barb = {arm.Degrees + side * 32 + (arm.FlowsIn ? 0 : 180), false, {}};
      painter.drawLine(Along(arm, middle, tip), Along(barb, Along(arm, middle, tip), 8));
    }
    if (arm.Dot.isValid()) {
      painter.setPen(QPen(Qt::black, 1));
      painter.setBrush(arm.Dot);
      painter.drawEllipse(Along(arm, middle, Length + 4), 4, 4);
    }
    const QSize size = painter.fontMetrics().size(0, arm.Name);
    const double angle = arm.Degrees * std::numbers::pi / 180;
    const double reach = std::abs(std::cos(angle)) * size.width() / 2 +
                         std::abs(std::sin(angle)) * size.height() / 2;
    QRectF place(QPointF(), size);
    place.moveCenter(Along(arm, middle, Length + 12 + reach));
    painter.setPen(palette().color(QPalette::Text));
    painter.drawText(place, Qt::AlignCenter, arm.Name);
  }

  std::vector<TJunction> FJunctions;
};

TOptionGroup* Explanation(const QString& caption, const QStringList& paragraphs) {
  auto* group = new TOptionGroup(caption);
  for (const QString& paragraph : paragraphs) {
    auto* label = new QLabel(paragraph);
    label->setWordWrap(true);
    constexpr int lineWidth = 400;
    label->setMinimumSize(lineWidth, label->heightForWidth(lineWidth));
    group->AddWide(label);
  }
  return group;
}

QString Channel() {
  return Text("_JunctionChannel", "Channel");
}
QString Straight() {
  return Text("_JunctionStraight", "Straight");
}
QString Branch() {
  return Text("_JunctionBranch", "Branch");
}
QString BranchOrSide() {
  return Text("_JunctionBranchOrSide", "Branch or Side");
}
QString LossFactors() {
  return Text("_JunctionLossFactors", "Loss Factors");
}
QString InGeneral() {
  return Text("_JunctionInGeneral", "In general losses are due to:");
}
QString SizeChange() {
  return Text("_JunctionSizeChange",
              "There may also be energy losses or gains due to size change between inlet and "
              "outlet connecting sizes.");
}
QString RedDot() {
  return Text("_JunctionRedDot",
              "The red dot on the flowsheet always determines the branch connection for a Tee and "
              "the channel for a Wye.");
}

// The picture over two columns, the right one for what there is to say about losses.
QWidget* MakePage(QWidget* picture, std::initializer_list<QWidget*> names, QWidget* losses) {
  auto* page = new QWidget;
  auto* layout = new QGridLayout(page);
  layout->addWidget(picture, 0, 0, 1, 2);
  auto* left = new QVBoxLayout;
  for (QWidget* name : names) left->addWidget(name);
  layout->addLayout(left, 1, 0, Qt::AlignTop);
  layout->addWidget(losses, 1, 1, Qt::AlignTop);
  return page;
}

class TJunctionNomenclatureForm : public TDialog {
 public:
  explicit TJunctionNomenclatureForm(QWidget* parent)
      : TDialog(Text("_JunctionNomenclature", "Tee and Wye Junction Nomenclature"),
                {"JunctionNomenclaturePos"}, parent) {
    SetButtons(Text("_DialogOK", "&OK"), {});
    auto* pages = new QTabWidget;
    pages->addTab(
        MakePage(
            new TJunctionPicture(
                {{{180, true, Straight()}, {0, false, Channel()}, {-90, true, Branch(), Qt::red}},
                 {{135, true, Branch()}, {-135, true, Branch()}, {0, false, Channel(), Qt::red}}}),
            {Explanation(Channel(),
                         {Text("_JunctionCombiningChannel",
                               "In all converging/combining Tees and Wyes the channel refers to "
                               "the exit stream representing the combined flow.")}),
             Explanation(Straight(), {Text("_JunctionCombiningStraight",
                                           "For a Tee the straight refers to the inflow stream not "
                                           "defined as the branch.")}),
             Explanation(BranchOrSide(),
                         {Text("_JunctionCombiningTee",
                               "For a converging Tee, the branch refers to the non straight "
                               "section. Angle refers to the angle between the branch and the "
                               "straight. "),
                          Text("_JunctionCombiningWye",
                               "For a converging Wye, there are 2 branches they refer to the "
                               "streams carrying flow into the junction. Angle refers to the angle "
                               "between the 2 branches. "),
                          RedDot()})},
            Explanation(
                LossFactors(),
                {Text("_JunctionCombiningLosses",
                      "Losses shown in the results table for all converging junctions are shown as "
                      "losses in the branch(s) and straight sections of the Tee or Wye. This is "
                      "the convention used by Idelchik (Handbook of Hydraulic Resistance) and "
                      "means that there is never any loss shown in the combined flowstream "
                      "referred to as the channel."),
                 InGeneral(),
                 Text("_JunctionCombiningShock",
                      "When two streams moving in the same direction, but with different "
                      "velocities merge momentum exchange and shock occurs which results in a non "
                      "recoverable pressure loss."),
                 Text("_JunctionCombiningTurning",
                      "Losses due to flow turning when the fluid passes from the side branch into "
                      "the common channel occur due to flow separation, expansion and contraction. "
                      "This results in a non recoverable pressure loss. It is possible that "
                      "branch losses may exhibit a pressure gain (negative loss) if the branch "
                      "velocity is lower than the straight and this energy increase is greater "
                      "than that lost due to flow turning."),
                 SizeChange()})),
        Text("_JunctionCombining", "Converging/Combining"));
    pages->addTab(
        MakePage(
            new TJunctionPicture(
                {{{180, true, Channel()}, {0, false, Straight()}, {-90, false, Branch(), Qt::red}},
                 {{180, true, Channel(), Qt::red}, {45, false, Branch()}, {-45, false, Branch()}}}),
            {Explanation(BranchOrSide(),
                         {Text("_JunctionDividingTee",
                               "For a diverging Tee, the branch refers to the non straight "
                               "section. Angle refers to the angle between the branch and the "
                               "straight. "),
                          Text("_JunctionDividingWye",
                               "For a diverging Wye, there are 2 branches they refer to the "
                               "streams carrying flow from the junction. Angle refers to the angle "
                               "between the 2 branches. "),
                          RedDot()}),
             Explanation(Channel(),
                         {Text("_JunctionDividingChannel",
                               "In all diverging/dividing Tees and Wyes the channel refers to "
                               "the input stream representing the combined flow.")}),
             Explanation(Straight(), {Text("_JunctionDividingStraight",
                                           "For a Tee the straight refers to the outflow stream "
                                           "not defined as the branch.")})},
            Explanation(
                LossFactors(),
                {Text("_JunctionDividingLosses",
                      "Losses shown in the results table for all diverging junctions are shown as "
                      "losses in the branch(s) and straight sections of the Tee or Wye. This is "
                      "the convention used by Idelchik (Handbook of Hydraulic Resistance) and "
                      "means that there is never any loss shown in the combined flowstream "
                      "referred to as the channel."),
                 InGeneral(),
                 Text("_JunctionDividingShock",
                      "When two streams diverge in different directions, into different "
                      "velocities momentum exchange and shock occurs which results in a non "
                      "recoverable pressure loss."),
                 Text("_JunctionDividingTurning",
                      "Losses due to flow turning when the fluid passes from the common channel "
                      "into the side branch occur due to flow separation, expansion and "
                      "contraction. This results in a non recoverable pressure loss. "),
                 SizeChange()})),
        Text("_JunctionDividing", "Diverging/Dividing"));
    Content().addWidget(pages);
  }
};

class TCrossNomenclatureForm : public TDialog {
 public:
  explicit TCrossNomenclatureForm(QWidget* parent)
      : TDialog(Text("_CrossNomenclature", "Cross Junction Nomenclature"), {"CrossNomenclaturePos"},
                parent) {
    SetButtons({}, Text("_CrossClose", "&Close"));
    Content().addWidget(new TJunctionPicture({{{180, true, Channel(), Qt::red},
                                               {0, false, Straight(), Qt::yellow},
                                               {90, false, Branch()},
                                               {-90, false, Branch()}}}));
    Content().addWidget(Explanation(
        Channel(),
        {Text("_CrossChannel",
              "The red dot on the flowsheet always determines the channel connection for a Cross. "
              "The channel is the connection carrying the combined flow.")}));
    Content().addWidget(Explanation(
        Straight(),
        {Text("_CrossStraight",
              "The yellow dot on the flowsheet always determines the straight connection of a "
              "Cross. The straight is always the connection that the branch angles are defined "
              "relative to.")}));
  }
};

}  // namespace

void ShowJunctionNomenclatureForm(QWidget* parent) {
  TJunctionNomenclatureForm(parent).exec();
}

void ShowCrossNomenclatureForm(QWidget* parent) {
  TCrossNomenclatureForm(parent).exec();
}
