// Texts among the results of elements: what flows there, and the names of kinds, correlations and
// warnings.
#pragma once

#include <QString>
#include <map>
#include <vector>

class TBaseNode;
class TNodeMixture;

// Texts that many elements of a network have in common. Each is kept until another one is asked
// for, the warnings to the end.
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
  int FSolve = 0;
  QString FComposition;
  const TNodeMixture* FMixture = nullptr;  // null: the text holds for one node only
  int FVersion = 0;
  bool FIsGas = false;
  QString FKindName;
  int FKind = 0;
  QString FCorrelation;
  const char* FCorrelationName = nullptr;
  std::map<std::vector<int>, QString> FWarnings;
};
