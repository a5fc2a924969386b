// Texts among the results of elements: what flows there, and the names of kinds, correlations and
// warnings.
#pragma once

#include <QString>
#include <tuple>
#include <vector>

class TBaseNode;
class TNodeMixture;

// Texts that many elements of a network have in common. Each is kept until another one is asked
// for.
class TResultTexts {
 public:
  // Those of a solve that the calling thread keeps, so that several may write results.
  static TResultTexts& OfThread(int solve);

  // The shares of the fluids at a node by mass and volume, in the form of the results list:
  // "\"water (m)=100.0%\";\"water (v)=100.000%\"".
  const QString& Composition(const TBaseNode& node);
  const QString& KindName(int elementKind);
  const QString& Correlation(const char* name);
  const QString& Warnings(const std::vector<int>& numbers);  // joined by ";"

 private:
  template <class TKey>
  struct TKept {
    TKey Key = {};
    QString Text;

    const QString& Of(const TKey& key, const auto& write) {
      if (key != Key) Text = write();
      Key = key;
      return Text;
    }
  };
  int FSolve = 0;
  TKept<std::tuple<const TNodeMixture*, int, int>> FComposition;  // with its version and phase
  TKept<int> FKindName;
  TKept<const char*> FCorrelation;
  TKept<std::vector<int>> FWarnings;
};
