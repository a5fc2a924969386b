#include "app/controls/NumberInputU.h"

#include <QApplication>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QRegularExpression>
#include <QTimer>
#include <QToolTip>
#include <algorithm>
#include <utility>

#include "foundation/TextsU.h"
#include "platform/ErrorU.h"
#include "platform/NumberFormatU.h"

// Spreadsheets copy numbers as they show them: "1,234.5".
//
// Where "," stands before the decimals, "." is taken for it, too, as long as there is only one. A
// second sign tells that the first was one of thousands: "1.234,5", which is "1,234," by then when
// it is typed.
static void RemoveThousands(QString& text, int& position, QChar separator) {
  static const QRegularExpression point("^([+-]?[1-9]\\d{0,2}(?:,\\d{3})+)(\\.\\d*)?$");
  static const QRegularExpression comma("^([+-]?[1-9]\\d{0,2}(?:[.,]\\d{3})+)(?:(,\\d*)|\\.)$");
  static const QRegularExpression groups("^([+-]?[1-9]\\d{0,2}(?:\\.\\d{3}){2,})$");
  QRegularExpressionMatch match = (separator == u',' ? comma : point).match(text);
  if (!match.hasMatch() && separator == u',') match = groups.match(text);
  if (!match.hasMatch()) return;
  const qsizetype old = text.size();
  text = match.captured(1).remove(u'.').remove(u',') + match.captured(2);
  position = std::max(0, position - static_cast<int>(old - text.size()));
}

QValidator::State TNumberValidator::validate(QString& text, int& position) const {
  static const QRegularExpression integer("^-?\\d*$");
  static const QRegularExpression number("^[+-]?\\d*(\\.\\d*)?([eE][+-]?\\d*)?$");
  // Blanks and line ends come along with what is pasted from tables.
  const QString trimmed = text.trimmed();
  if (trimmed.size() != text.size()) {
    text = trimmed;
    position = std::min(position, static_cast<int>(text.size()));
  }
  const QChar separator = UserFormat().DecimalSeparator;
  if (!FInteger) RemoveThousands(text, position, separator);
  QString dotted = text;
  dotted.replace(separator, u'.');
  if (!(FInteger ? integer : number).match(dotted).hasMatch()) return Invalid;
  if (!FInteger) text.replace(u'.', separator);
  return Acceptable;
}

void ShowHintBeside(QWidget& beside, const QRect& place, const QString& hint) {
  // Later, because a change of focus and the end of a click hide hints, and led here.
  constexpr int delay = 250;
  QTimer::singleShot(delay, &beside, [&beside, place, hint] {
    QToolTip::showText(beside.mapToGlobal(place.bottomLeft()), hint, &beside, {}, 4000);
  });
}

void ShowLimitsHint(QWidget& beside, const QRect& place, const TNumberLimits& limits) {
  if (!limits.HasRange()) return;
  const QString hint = limits.Max < TNumberLimits::NoMax
                           ? Text("_ValueLimited", "Enter a value from %1.")
                           : Text("_ValueAtLeast", "Enter a value of %1.");
  ShowHintBeside(beside, place, TError::Format(hint, {limits.Describe()}));
}

TFirstClick::TFirstClick(QLineEdit& field) : QObject(&field) {
  field.installEventFilter(this);
}

bool TFirstClick::eventFilter(QObject* field, QEvent* event) {
  const auto place = [event] { return static_cast<QMouseEvent*>(event)->position().toPoint(); };
  if (event->type() == QEvent::FocusIn)
    FIsFirst = static_cast<QFocusEvent*>(event)->reason() == Qt::MouseFocusReason;
  if (event->type() == QEvent::MouseButtonPress) FPressedAt = place();
  // A hand that trembles does not drag.
  if (event->type() == QEvent::MouseButtonRelease && std::exchange(FIsFirst, false) &&
      (place() - FPressedAt).manhattanLength() < QApplication::startDragDistance())
    static_cast<QLineEdit*>(field)->selectAll();
  return false;
}

TNumberField::TNumberField(QWidget* parent) : QLineEdit(parent) {
  new TFirstClick(*this);
  setAlignment(Qt::AlignRight);
  SetLimits({});
  SetValue(0);
  connect(this, &QLineEdit::inputRejected, this, [] { QApplication::beep(); });
  connect(this, &QLineEdit::textEdited, this, [this] {
    FTyped = true;
    Q_EMIT ValueChanged();
  });
}

void TNumberField::SetLimits(const TNumberLimits& limits) {
  FLimits = limits;
  const QValidator* old = validator();
  setValidator(new TNumberValidator(limits.Integer, this));
  delete old;
}

void TNumberField::SetDecimals(int decimals, bool thousands) {
  FDecimals = decimals;
  FThousands = thousands;
  if (!FTyped) SetValue(FValue);
}

void TNumberField::SetValue(double value) {
  FValue = value;
  FTyped = false;
  const bool fixed = FDecimals >= 0 && !FLimits.Integer;
  setText(fixed || FThousands
              ? FormatFloat(value,
                            FThousands && !hasFocus() ? TFloatFormat::Number : TFloatFormat::Fixed,
                            15, std::max(FDecimals, 0))
              : FloatToText(value));
}

double TNumberField::Value() const {
  // The text may show fewer digits than the value has.
  if (!FTyped) return FValue;
  if (text().isEmpty()) return FLimits.HasRange() ? FLimits.Min : 0;
  return FLimits.Limited(FLimits.Read(text()).value_or(FValue));
}

void TNumberField::focusInEvent(QFocusEvent* event) {
  // Nobody can edit a text with thousands separators.
  if (FThousands && !FTyped) SetValue(FValue);
  QLineEdit::focusInEvent(event);
}

void TNumberField::focusOutEvent(QFocusEvent* event) {
  QLineEdit::focusOutEvent(event);
  if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason)
    Leave();
}

void TNumberField::keyPressEvent(QKeyEvent* event) {
  // The key may press the default button, which takes the values.
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) Leave();
  QLineEdit::keyPressEvent(event);
}

void TNumberField::Leave() {
  if (!FTyped) {
    if (FThousands) SetValue(FValue);
    return;
  }
  const auto typed = FLimits.Read(text());
  const double value = Value();
  SetValue(value);
  if (typed && *typed == value) return;
  QApplication::beep();
  ShowLimitsHint(*this, rect(), FLimits);
}
