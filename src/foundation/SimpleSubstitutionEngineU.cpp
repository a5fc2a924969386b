/*
 * Fills placeholders by one replacement over the whole text per variable, asking the handler where
 * no value is stored.
 */
#include "foundation/SimpleSubstitutionEngineU.h"

QString TSubstitutionEngine::Substitute(const QString& text) const {
  QString result = text;
  for (const auto& [name, stored] : Variables) {
    QString value = stored.value_or(QString());
    if (!stored && OnGetVariable) value = OnGetVariable(name.toUpper());
    result.replace(StartChar + name + EndChar, value, Qt::CaseInsensitive);
  }
  return result;
}
