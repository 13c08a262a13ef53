// "Advanced Cut Parameters": rounded corners, fitted arcs, smooth connections.
#pragma once

#include "dialogs/OperationPage.h"

// Of facing, which rounds no corners.
class CFaceAdvParamsPage : public OperationPage {
 public:
  CFaceAdvParamsPage() : OperationPage(tr("Advanced Cut Parameters")) {}

 protected:
  Ties<Cut> CutTies() override;
  Dialog Describe() override;
  Group ArcsGroup();
  Group TransitionsGroup(int smoothPicture, int plainPicture);

  std::int32_t arcFitPlanes = 0, smoothConnections = 0;
  double fittingTolerance = 0;
};

// Of roughing, pocketing and profiling.
class CHRoughAdvParamsDlg : public CFaceAdvParamsPage {
  Ties<Cut> CutTies() override;
  Dialog Describe() override;
  void UpdateControls() override;

  std::int32_t cutRounding = 0;
  double roundingRadius = 0;
};
