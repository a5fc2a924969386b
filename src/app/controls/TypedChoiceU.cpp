#include "app/controls/TypedChoiceU.h"

#include <QApplication>
#include <QKeyEvent>
#include <algorithm>

bool TTypedChoice::GoesOn() const {
  return FSinceLetter.isValid() && FSinceLetter.elapsed() < QApplication::keyboardInputInterval();
}

int TTypedChoice::Find(const QStringList& choices, int chosen, const QString& letters) {
  const bool goesOn = GoesOn();
  FSinceLetter.start();
  FWord = goesOn ? FWord + letters : letters;
  const auto next = [&](const QString& beginning, int from) {
    for (int i = 0; i < choices.size(); ++i) {
      const int item = static_cast<int>((std::max(from, 0) + i) % choices.size());
      if (choices[item].startsWith(beginning, Qt::CaseInsensitive)) return item;
    }
    return -1;
  };
  if (const auto whole = choices.indexOf(FWord); whole >= 0) return static_cast<int>(whole);
  if (const int item = next(FWord, goesOn ? chosen : chosen + 1); item >= 0) return item;
  const bool isRepeated = FWord.count(letters, Qt::CaseInsensitive) == FWord.size();
  if (isRepeated)
    if (const int item = next(letters, chosen + 1); item >= 0) return item;
  const auto hasWord = [&](const QString& choice) {
    return choice.contains(u' ' + FWord, Qt::CaseInsensitive) ||
           choice.contains(u'(' + FWord, Qt::CaseInsensitive);
  };
  const auto found = std::ranges::find_if(choices, hasWord);
  return found == choices.end() ? -1 : static_cast<int>(found - choices.begin());
}

QString TypedLetters(const QKeyEvent& event) {
  const QString letters = event.text();
  const bool isTyped = !letters.isEmpty() && letters[0].isPrint() &&
                       !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier));
  return isTyped ? letters : QString();
}
