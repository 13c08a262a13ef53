// "Circle": the blocks of arcs, and how their centres are given.
#pragma once

#include "postgen/pages/ArcPage.h"

// Gives ArcPage a single set of formats, so here the plane is the only thing that decides which
// block is in view.
class CPPCircle : public ArcPage {
 public:
  explicit CPPCircle(CPPGPropertySheet &editor) : ArcPage(tr("Circle"), 159, editor) {}

  ArcFormats arcs;
  std::string xyPlaneCode, zxPlaneCode, yzPlaneCode;
  // Both start at -1 and get their real values from the tied fields of the definition.
  int arcFormat = -1, arcCenter = -1;
  int valuesWhenDifferent = 0, negativeRadiusCW = 0, limitArcs = 0;
  double limitAngle = 0;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
  void UpdateControls() override;
  ArcFormats &Formats() override { return arcs; }
  void SetDefaultBlocks() override;

  Group FormatGroup();
};
