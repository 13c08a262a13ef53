// "Global Parameters": how closely the tool follows, and what it leaves.
#pragma once

#include <algorithm>

#include "dialogs/groups/Section.h"

// Of the operations on surfaces.
class Tolerances : public Section {
 public:
  using Section::Section;

  double intol = 0, outol = 0, stock = 0;
  double Larger() const { return std::max(intol, outol); }
  double Mean() const { return (intol + outol) / 2; }

  // Without spins.
  Group Describe(int pictureId);
  // All three step by `step`. Only the tolerances stay above 0.
  Group Describe(int pictureId, double step);

 private:
  Ties<Cut> CutTies() override;
  Group Describe(int pictureId, const Arrows &inner, const Arrows &outer, const Arrows &ofStock);
};

// Of the 2.5-axis operations: one tolerance, the stock and the cutter compensation.
class PlanarTolerances : public Section {
 public:
  struct Ids {
    QString title = tr("Global Parameters ");
    int tolerance = 1557;
    Arrows toleranceSpin{1558, 0.1}, stockSpin{1464, 0.1};
    int compensation = 1018;
    Picture picture{kNoId, 205};
  };

  using Section::Section;

  double tolerance = 0, stockAllowance = 0;
  std::int32_t compensation = 0;
  bool ofFinishing = false;  // the second pair of an operation that has two; set before loading

  Group Describe(const Ids &ids);

 private:
  Ties<Cut> CutTies() override;
};

// The only tolerance of engraving. Its step follows the unit, and takes the place of a tolerance of 0.
class EngravingTolerance {
 public:
  double tolerance = 0;

  Group Describe(bool metric);
  void OnInitDialog(bool metric);
};
