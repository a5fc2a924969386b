// Pages of options: a table says once which control shows which member of a settings object, with
// its limits and unit, and that drives loading, saving and resetting.
//
//   TOptionTable<TRVCalculationSettings> FOptions;
//   auto* defaults = new TOptionGroup(Text("_CalculationDefaults", "Defaults"));
//   FOptions.Number(*defaults, Text("_TurbulentStart", "Turbulent Region Start:"),
//                   &TRVCalculationSettings::TurbulentStart,
//                   {.Min = 500, .Max = 6000, .Unit = "(2000 - 6000)"});
//   FOptions.Load(settings);
//   const bool changed = FOptions.Save(settings);
#pragma once

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>
#include <functional>
#include <type_traits>
#include <vector>

#include "app/controls/ColorFieldU.h"
#include "app/controls/NumberInputU.h"
#include "platform/StringListU.h"

class QGridLayout;

struct TNumberOption {
  double Min = 0;  // no limits when both are equal
  double Max = 0;
  int Decimals = -1;  // −1 for as many as the number has
  bool Thousands = false;
  QString Unit = {};  // or the limits, behind the field
};

// A box of options: captions, their controls behind them, and what follows the controls. Boxes may
// have several columns of these.
class TOptionGroup : public QGroupBox {
 public:
  explicit TOptionGroup(const QString& caption, QWidget* parent = nullptr);

  void AddRow(const QString& caption, QWidget* control, QWidget* behind = nullptr);
  void AddWide(QWidget* control);  // over the whole width of the column
  void NextColumn();

  // A control with its caption and what stands behind it.
  void SetRowVisible(const QWidget& control, bool visible);
  void SetRowEnabled(const QWidget& control, bool enabled);

 private:
  std::vector<QWidget*> RowOf(const QWidget& control) const;

  QGridLayout* FLayout;
  int FRow = 0;
  int FColumn = 0;
};

// A check box or radio button whose text may take several lines.
template <class TButton>
class TWrapping : public TButton {
 public:
  explicit TWrapping(const QString& text, QWidget* parent = nullptr);
  bool hasHeightForWidth() const override { return true; }
  int heightForWidth(int width) const override;
  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  void paintEvent(QPaintEvent* event) override;
  bool hitButton(const QPoint& position) const override { return this->rect().contains(position); }

 private:
  int TextLeft() const;
};
using TCheckBox = TWrapping<QCheckBox>;
using TRadioButton = TWrapping<QRadioButton>;

// Between a control and a value. Where the control says nothing, such as a list without a
// selection, the value stays.
namespace OptionControls {
void Show(TNumberField& field, double value);
void Read(const TNumberField& field, double& value);
void Read(const TNumberField& field, int& value);
void Show(TColorField& field, int value);
void Read(const TColorField& field, int& value);
void Show(QLineEdit& field, const QString& value);
void Read(const QLineEdit& field, QString& value);
void Show(QComboBox& list, int value);  // by the number of an item; no selection without one
void Read(const QComboBox& list, int& value);
void Show(QComboBox& list, const QString& value);
void Read(const QComboBox& list, QString& value);
void Show(QCheckBox& box, int value);
void Read(const QCheckBox& box, int& value);
void Read(const QCheckBox& box, bool& value);
void Show(QButtonGroup& buttons, int value);
void Read(const QButtonGroup& buttons, int& value);
void Read(const QButtonGroup& buttons, bool& value);

TNumberField* MakeNumberField(const TNumberOption& option, bool integer);
QComboBox* MakeList(const TStringIntList& items);
// The units that the user wants to see, and the one that is shown.
QComboBox* MakeUnitList(int unitGroupId);
}  // namespace OptionControls

template <class TSettings>
class TOptionTable {
 public:
  // A control that was made by the dialog.
  template <class TControl, class TValue>
  void Bind(TControl& control, TValue TSettings::*member) {
    FOptions.push_back({[&control, member](const TSettings& settings) {
                          OptionControls::Show(control, settings.*member);
                        },
                        [&control, member](TSettings& settings) {
                          TValue value = settings.*member;
                          OptionControls::Read(control, value);
                          if (value == settings.*member) return false;
                          settings.*member = value;
                          return true;
                        }});
  }

  // --- Controls made here and put into a group
  template <class TValue>
  TNumberField* Number(TOptionGroup& group, const QString& caption, TValue TSettings::*member,
                       const TNumberOption& option = {}) {
    auto* field = OptionControls::MakeNumberField(option, std::is_same_v<TValue, int>);
    group.AddRow(caption, field, option.Unit.isEmpty() ? nullptr : new QLabel(option.Unit));
    Bind(*field, member);
    return field;
  }
  // The same with a list of units behind the field.
  TNumberField* Number(TOptionGroup& group, const QString& caption, double TSettings::*member,
                       const TNumberOption& option, int unitGroupId, int TSettings::*unitMember) {
    auto* field = OptionControls::MakeNumberField(option, false);
    auto* units = OptionControls::MakeUnitList(unitGroupId);
    group.AddRow(caption, field, units);
    Bind(*field, member);
    Bind(*units, unitMember);
    return field;
  }
  template <class TValue>
  QComboBox* List(TOptionGroup& group, const QString& caption, TValue TSettings::*member,
                  const TStringIntList& items) {
    auto* list = OptionControls::MakeList(items);
    group.AddRow(caption, list);
    Bind(*list, member);
    return list;
  }
  template <class TValue>
  QCheckBox* Check(TOptionGroup& group, const QString& caption, TValue TSettings::*member) {
    auto* box = new TCheckBox(caption);
    group.AddWide(box);
    Bind(*box, member);
    return box;
  }
  template <class TValue>
  TColorField* Color(TOptionGroup& group, const QString& caption, TValue TSettings::*member) {
    auto* field = new TColorField;
    group.AddRow(caption, field);
    Bind(*field, member);
    return field;
  }
  // One button for each caption; the first stands for 0.
  QButtonGroup* Radios(TOptionGroup& group, const QStringList& captions, int TSettings::*member) {
    auto* buttons = new QButtonGroup(&group);
    for (int i = 0; i < captions.size(); ++i) {
      auto* button = new TRadioButton(captions[i]);
      buttons->addButton(button, i);
      group.AddWide(button);
    }
    Bind(*buttons, member);
    return buttons;
  }

  void Load(const TSettings& settings) const {
    for (const TOption& option : FOptions) option.Load(settings);
  }
  // Writes what the user changed, and nothing else; true when that was anything.
  bool Save(TSettings& settings) const {
    bool changed = false;
    for (const TOption& option : FOptions) changed |= option.Save(settings);
    return changed;
  }
  void Reset() const { Load(TSettings()); }

 private:
  struct TOption {
    std::function<void(const TSettings&)> Load;
    std::function<bool(TSettings&)> Save;
  };
  std::vector<TOption> FOptions;
};
