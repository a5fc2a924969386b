// A resistance whose law the user defines: an equation, a measured point or a script.
#pragma once

#include <array>

#include "elements/ResistancesU.h"

TElementModels UserResistanceModels();

class TVirtualUserDefinedResistance final : public TThresholdLink {
 public:
  using TThresholdLink::TThresholdLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;
  double GetPressureLoss() override;
  // What its script may ask for.
  QVariant GetProp(QStringView name) const override;

 protected:
  double OpenLoss(double massFlow) const override;
  bool IsRuledWhenOpen() const override;

 private:
  enum class TDefinedBy { Equation, Point, Script };
  // One of K, A, B, C and D in K + A·B·Qⁿ + C·D·Qᵐ: a number or a property of the fluid.
  struct TCoefficient {
    double Value = 0;
    int Type = 0;
    int DensityUnit = 0;
    int ViscosityUnit = 0;
    int PressureUnit = 0;
  };
  static constexpr int CoefficientCount = 5;

  double ValueOf(const TCoefficient& coefficient) const;
  double EquationLoss(double massFlow) const;
  double ScriptLoss(double massFlow);

  TDefinedBy FDefinedBy = TDefinedBy::Equation;
  std::array<TCoefficient, CoefficientCount> FCoefficients;
  double FFirstTermExponent = 2;
  double FSecondTermExponent = 3;
  int FFlowUnit = 0;
  int FPressureLossUnit = 0;
  TAddInfoGenericResistance FKvData;
  TKvReference FReference;
};
