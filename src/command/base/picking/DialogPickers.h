// Picking for a dialog.
#pragma once

#include <functional>

#include "command/base/picking/SelectionMan.h"
#include "dialogs/SheetFrame.h"

// For a sheet that has stepped aside (CPickPropertySheet::HideForPick). One click ends the pick, and the right button
// or Escape does without a result; each by FinishPick. A command whose sheet it is goes on afterwards.

// The snapped point.
std::unique_ptr<PointPicker> MakeDialogPointPicker(CPickPropertySheet &sheet);
// An object, which is selected and handed over before the sheet comes back.
std::unique_ptr<PointPicker> MakeDialogObjectPicker(CPickPropertySheet &sheet, std::function<void(MGraphic &)> take);

// Selects curves only, pick after pick, until Escape or another handler ends it. A list follows by HintCurveSelection.
//
//   Start<RegionListPicker>(PickFigure::Rectangle);
class RegionListPicker : public ObjectPickHandler {
 public:
  explicit RegionListPicker(PickFigure pickFigure) : ObjectPickHandler(pickFigure, kKindCurve) {}

 private:
  void OnAbandoned() override {}
};
