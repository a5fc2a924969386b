#include "app/panels/DocumentPanelU.h"

#include <utility>

TDocumentPanel::~TDocumentPanel() {
  if (FDocument) FDocument->RemoveListener(*this);
}

void TDocumentPanel::ShowDocument(TDocument* document) {
  if (document == FDocument && document) return;
  if (FDocument) {
    Leave();
    FDocument->RemoveListener(*this);
  }
  FDocument = document;
  if (FDocument) FDocument->AddListener(*this);
  FPending.Add(TDocumentChange::Content);
  RenewIfSeen();
}

void TDocumentPanel::DocumentChanged(TDocument&, TDocumentChange change) {
  FPending.Add(change);
  RenewIfSeen();
}

void TDocumentPanel::showEvent(QShowEvent*) {
  RenewIfSeen();
}

void TDocumentPanel::RenewIfSeen() {
  if (isVisible() && !FPending.IsEmpty()) Renew(std::exchange(FPending, {}));
}
