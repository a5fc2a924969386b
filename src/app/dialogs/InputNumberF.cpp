#include "app/dialogs/InputNumberF.h"

#include <QRegularExpression>
#include <QSpinBox>
#include <QVBoxLayout>

#include "app/controls/DialogU.h"
#include "foundation/TextsU.h"

namespace {

constexpr int Largest = 100'000'000;

// Negative numbers are shown in parentheses, and may be typed either way.
class TNumberBox : public QSpinBox {
 public:
  TNumberBox() {
    setRange(-Largest, Largest);
    setMinimumWidth(220);
  }

 protected:
  QString textFromValue(int value) const override {
    return value < 0 ? QStringLiteral("(%1)").arg(-value) : QString::number(value);
  }
  int valueFromText(const QString& text) const override {
    const int value = QString(text).remove(u'(').remove(u')').toInt();
    return text.startsWith(u'(') ? -value : value;
  }
  QValidator::State validate(QString& text, int&) const override {
    static const QRegularExpression number("^(-?\\d{0,9}|\\(\\d{0,9}\\)?)$");
    if (!number.match(text).hasMatch()) return QValidator::Invalid;
    if (std::abs(valueFromText(text)) > Largest) return QValidator::Invalid;
    return text.contains(QRegularExpression("\\d")) ? QValidator::Acceptable
                                                    : QValidator::Intermediate;
  }
};

class TInputNumberForm : public TDialog {
 public:
  TInputNumberForm(int number, const QString& caption, QWidget* parent)
      : TDialog(caption.isEmpty() ? Text("_InputNumber", "Enter a Number") : caption, {}, parent),
        FNumber(new TNumberBox) {
    FNumber->setValue(number);
    FNumber->selectAll();
    FNumber->setMinimumWidth(340);  // the title says what is asked for
    Content().addWidget(FNumber);
  }
  int Number() const { return FNumber->value(); }

 private:
  QSpinBox* FNumber;
};

}  // namespace

std::optional<int> ShowInputNumberForm(int number, const QString& caption, QWidget* parent) {
  TInputNumberForm form(number, caption, parent);
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  return form.Number();
}
