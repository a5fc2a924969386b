// The kinds of elements that the palette offers, for every list in which the user finds one.
#pragma once

#include <QIcon>
#include <QString>
#include <vector>

class TPicture;

struct TListedKind {
  int Kind = 0;
  int Group = 0;  // under which lists show it
  QString Name;
  QIcon Icon;
};

// In the order of the palette.
std::vector<TListedKind> ListedKinds();

QString GroupCaption(int group);
// As lists show it; none for an empty picture.
QIcon KindIconOf(const TPicture& picture);
