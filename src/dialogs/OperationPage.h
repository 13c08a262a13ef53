// OperationPage: the base of the pages of the machining sheets. To a property page it adds the parameter blocks, the
// pictures of dialogs/pictures and picking in the 3D view.
#pragma once

#include <memory>

#include "cfiles/machining/MopParams.h"
#include "classlib/CPropertyPage.h"
#include "dialogs/SheetFrame.h"
#include "dialogs/Tie.h"

// What a spin of a length steps by where the step follows the part's unit.
constexpr double StepByUnits(bool metric) { return metric ? 1.0 : 0.1; }

class OperationPage : public CPropertyPage {
 public:
  using CPropertyPage::CPropertyPage;

  // Load before the sheet is shown. Saving writes the fields that the page carries, shown or not, and no others.
  void LoadFromCutParams(const MopCutParams &cut);
  void SaveToCutParams(MopCutParams &cut);
  void LoadFromEntryExitParams(const MopEntryExitParams &entryExit);
  void SaveToEntryExitParams(MopEntryExitParams &entryExit);

  void OnPickFinished(bool picked, Vec3 point) override;
  void Close() override;

 protected:
  using Cut = MopCutParams;
  using EntryExit = MopEntryExitParams;

  virtual Ties<Cut> CutTies() { return {}; }
  virtual Ties<EntryExit> EntryExitTies() { return {}; }
  Drawing FindPicture(int number) const override;

  // For a pick button on a pick sheet: the sheet steps aside, and when the user has picked a point `take` puts it into
  // the members, which are then shown. Without a point nothing changes.
  void PickPoint(std::function<void(const Vec3 &)> take);

 private:
  std::unique_ptr<PointPicker> picker;  // while a pick is under way
  std::function<void(const Vec3 &)> takePoint;
};
