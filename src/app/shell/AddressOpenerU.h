// Opens pages, documents and mails in the programs that the desktop has for them. Qt only starts
// the desktop's helper, which finds out later that there is none; this waits for its answer and
// tells the user. While one lives, all that the program opens goes through it.
#pragma once

#include <QObject>
#include <QUrl>

class TAddressOpener : public QObject {
  Q_OBJECT
 public:
  TAddressOpener();
  ~TAddressOpener() override;

 public Q_SLOTS:
  void Open(const QUrl& address);
};

// What the user is told where nothing opens an address.
void SayNothingOpens(const QUrl& address);
