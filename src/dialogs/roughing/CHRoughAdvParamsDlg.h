// "Advanced Cut Parameters" of roughing, pocketing and profiling: rounded corners, fitted arcs, smooth connections.
#pragma once

#include "dialogs/OperationPage.h"

class CHRoughAdvParamsDlg : public OperationPage {
 public:
  // The bits of arcFitPlanes.

  CHRoughAdvParamsDlg() : OperationPage(tr("Advanced Cut Parameters")) {}

  std::int32_t cutRounding = 0, arcFitPlanes = 0, smoothConnections = 0;
  double roundingRadius = 0, fittingTolerance = 0;

 protected:
  Ties<Cut> CutTies() override;
  Dialog Describe() override;
  void UpdateControls() override;
};
