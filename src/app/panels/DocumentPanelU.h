// What the panels around the flowsheet have in common: each shows the active document, hears of its
// changes, and brings itself up to date only while it can be seen.
#pragma once

#include <QWidget>

#include "app/controls/PanelHostU.h"
#include "document/DocumentU.h"

// Changes that a panel has not shown yet.
class TPendingChanges {
 public:
  void Add(TDocumentChange change) { FBits |= 1u << int(change); }
  bool IsEmpty() const { return FBits == 0; }
  // Content is everything.
  bool Has(TDocumentChange change) const {
    return (FBits & (1u << int(change) | 1u << int(TDocumentChange::Content))) != 0;
  }
  template <class... TChanges>
  bool HasAny(TChanges... changes) const {
    return (Has(changes) || ...);
  }

 private:
  unsigned FBits = 0;
};

class TDocumentPanel : public QWidget, public TDocumentView, public TDocumentListener {
 public:
  explicit TDocumentPanel(TPanelHost& host) : FHost(host) {}
  ~TDocumentPanel() override;

  void ShowDocument(TDocument* document) final;
  void DocumentChanged(TDocument&, TDocumentChange change) final;
  void DocumentCloses(TDocument&) final { FDocument = nullptr; }

 protected:
  // FDocument is null when none is open.
  virtual void Renew(const TPendingChanges& changes) = 0;
  // Before another document takes the place of FDocument, which may end then. Also while the panel
  // cannot be seen.
  virtual void Leave() {}
  void showEvent(QShowEvent*) override;

  TPanelHost& FHost;
  TDocument* FDocument = nullptr;

 private:
  void RenewIfSeen();

  TPendingChanges FPending;
};
