// Replaces placeholders in a text, such as %ZONE%, by the values of the variables that it knows.
#pragma once

#include <QChar>
#include <QString>
#include <functional>
#include <optional>
#include <vector>

class TSubstitutionEngine {
 public:
  struct TVariable {
    QString Name;
    std::optional<QString> Value;  // asked of OnGetVariable when absent
  };

  // A value may hold placeholders of variables further down the list.
  std::vector<TVariable> Variables;
  QChar StartChar = u'~';
  QChar EndChar = u'~';
  std::function<QString(const QString& upperCaseName)> OnGetVariable;

  // Names are found in any case; placeholders of unknown variables stay.
  QString Substitute(const QString& text) const;
};
