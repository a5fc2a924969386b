#include "app/dialogs/SetFontF.h"

#include <QFontComboBox>
#include <QVBoxLayout>

#include "app/controls/ContentButtonU.h"
#include "app/controls/DialogU.h"
#include "app/controls/OptionTableU.h"
#include "foundation/TextsU.h"

namespace {

class TSetFontForm : public TDialog {
 public:
  TSetFontForm(const QString& font, QWidget* parent, bool hasStyles)
      : TDialog(Text("_SetFont", "Set Font"), {}, parent),
        FName(new QFontComboBox),
        FColor(new TColorField),
        FSize(new TStepField),
        FPreview(new QLabel) {
    StringToFont(FFont, font);
    FName->setCurrentFont(QFont(FFont.Name));
    // A font that this computer lacks is kept until the user chooses another one.
    FName->setEditText(FFont.Name);
    FSize->setRange(0, 72);
    FSize->setValue(FFont.Size);
    FColor->SetColor(FFont.Color);
    auto* group = new TOptionGroup({});
    group->AddRow(Text("_FontName", "&Font:"), FName);
    group->AddRow(Text("_FontColor", "Co&lor:"), FColor);
    group->AddRow(Text("_FontSize", "&Size:"), FSize);
    if (hasStyles) {
      AddStyle(*group, Text("_FontBold", "&Bold"), &TStoredFont::Bold);
      AddStyle(*group, Text("_FontItalic", "&Italic"), &TStoredFont::Italic);
      AddStyle(*group, Text("_FontUnderline", "&Underline"), &TStoredFont::Underline);
      AddStyle(*group, Text("_FontStrikeOut", "Stri&ke Out"), &TStoredFont::StrikeOut);
    }
    FPreview->setAlignment(Qt::AlignCenter);
    FPreview->setMinimumSize(360, 60);
    FPreview->setAutoFillBackground(true);
    FPreview->setBackgroundRole(QPalette::Base);
    Content().addWidget(group);
    Content().addWidget(FPreview, 1);
    connect(FName, &QFontComboBox::currentTextChanged, this, [this](const QString& name) {
      if (!name.trimmed().isEmpty()) FFont.Name = name;
      ShowPreview();
    });
    connect(FSize, &QSpinBox::valueChanged, this, [this](int size) {
      FFont.Size = size;
      ShowPreview();
    });
    FColor->OnChosen = [this] {
      FFont.Color = FColor->Color();
      ShowPreview();
    };
    ShowPreview();
  }
  QString Font() const { return FontToString(FFont); }

 private:
  void AddStyle(TOptionGroup& group, const QString& caption, bool TStoredFont::*style) {
    auto* box = new QCheckBox(caption);
    box->setChecked(FFont.*style);
    connect(box, &QCheckBox::toggled, this, [this, style](bool on) {
      FFont.*style = on;
      ShowPreview();
    });
    group.AddRow({}, box);
  }

  void ShowPreview() {
    FPreview->setText(FontCaption(FFont));
    FPreview->setFont(FFont.ToQFont());
    QPalette colors = FPreview->palette();
    colors.setColor(FPreview->foregroundRole(), ToQColor(FFont.Color));
    FPreview->setPalette(colors);
  }

  TStoredFont FFont;
  QFontComboBox* FName;
  TColorField* FColor;
  QSpinBox* FSize;
  QLabel* FPreview;
};

}  // namespace

std::optional<QString> ShowSetFontForm(const QString& font, QWidget* parent, bool hasStyles) {
  TSetFontForm form(font, parent, hasStyles);
  return form.exec() == QDialog::Accepted ? std::optional(form.Font()) : std::nullopt;
}

TFontField::TFontField() : FStored(new QLineEdit(this)) {
  FStored->hide();
  connect(FStored, &QLineEdit::textChanged, this, [this](const QString& stored) {
    TStoredFont font;
    StringToFont(font, stored);
    setText(FontCaption(font));
  });
  setReadOnly(true);
  setMinimumWidth(240);
}

QWidget* TFontField::MakeButton() {
  QPushButton* button = MakeContentButton(Text("_FontButton", "Font..."));
  connect(button, &QPushButton::clicked, this, [this] {
    if (const auto font = ShowSetFontForm(FStored->text(), window())) FStored->setText(*font);
  });
  return button;
}
