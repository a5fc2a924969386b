#include "app/dialogs/SetTextF.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

#include "app/controls/ContentButtonU.h"
#include "app/controls/DialogU.h"
#include "app/dialogs/SetFontF.h"
#include "foundation/TextsU.h"
#include "platform/ColorsU.h"

namespace {

class TSetTextForm : public TDialog {
 public:
  TSetTextForm(const TTextChoice& present, bool hasFont, QWidget* parent)
      : TDialog(Text("_SetText", "Set Text and Text Properties"), {"SetTextPos", 40400}, parent),
        FOld(present.Text),
        FText(new QPlainTextEdit(present.Text)),
        FCaption(new QLabel) {
    QPushButton* button = MakeContentButton(Text("_SetTextFont", "&Font..."));
    button->setEnabled(hasFont);
    connect(button, &QPushButton::clicked, this, [this] {
      if (const auto font = ShowSetFontForm(FFont, this)) ShowFont(*font);
    });
    auto* line = new QHBoxLayout;
    line->addWidget(FCaption, 1);
    line->addWidget(button);
    FText->setTabChangesFocus(true);
    // What a new one says is there to be replaced.
    if (present.Text == Text("_NewText", "Text")) FText->selectAll();
    Content().addWidget(FText, 1);
    Content().addLayout(line);
    if (hasFont) ShowFont(present.Font);
    resize(460, 300);
  }

  TTextChoice Choice() const {
    // Only what was typed has new line breaks.
    return {FText->document()->isModified() ? FText->toPlainText() : FOld, FFont};
  }

 private:
  void ShowFont(const QString& text) {
    TStoredFont font;
    StringToFont(font, text);
    FFont = text;
    FCaption->setText(FontCaption(font));
    FText->setFont(font.ToQFont());
    QPalette colors = FText->palette();
    colors.setColor(QPalette::Text, ToQColor(font.Color));
    FText->setPalette(colors);
  }

  const QString FOld;
  QPlainTextEdit* FText;
  QString FFont;
  QLabel* FCaption;
};

}  // namespace

std::optional<TTextChoice> ShowSetTextForm(const TTextChoice& present, QWidget* parent) {
  TSetTextForm form(present, true, parent);
  return form.exec() == QDialog::Accepted ? std::optional(form.Choice()) : std::nullopt;
}

std::optional<QString> ShowSetTextDefaultsForm(const QString& text, QWidget* parent) {
  TSetTextForm form({text, {}}, false, parent);
  return form.exec() == QDialog::Accepted ? std::optional(form.Choice().Text) : std::nullopt;
}
