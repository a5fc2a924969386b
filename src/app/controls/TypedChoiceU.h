// Finds what is typed among choices. Letters typed quickly make a word, and one letter again and
// again goes through the choices that begin with it. But "mm" is a unit and not the second one with
// an m, and "m" is no mile where metres are chosen already. What begins no choice may begin a word
// in one: "fire" is "External Fire".
#pragma once

#include <QElapsedTimer>
#include <QStringList>

class QKeyEvent;

class TTypedChoice {
 public:
  bool GoesOn() const;
  int Find(const QStringList& choices, int chosen, const QString& letters);  // -1 for none

 private:
  QString FWord;
  QElapsedTimer FSinceLetter;
};

// What a key writes; nothing where it does something else.
QString TypedLetters(const QKeyEvent& event);
