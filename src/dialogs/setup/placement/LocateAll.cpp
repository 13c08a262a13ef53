// Locate All Geometry. Nothing moves before OK.
#include "cppfiles/frame/handlers.h"
#include "dialogs/CPickPropertySheet.h"
#include "dialogs/setup/placement/OriginPage.h"
#include "dialogs/setup/placement/placement.h"

namespace {

// The page only edits the inherited origin. OK hands it to the owner's setOrigin, Cancel calls
// cancel, and neither moves geometry here.
class CSetWcsPage : public OriginPage {
 public:
  explicit CSetWcsPage(LocateGeometryOwner command) : OriginPage(tr("Locate All Geometry")), owner(std::move(command)) {
    // Measures the boxes and sets the starting origin before the sheet is created.
    WorkIn({});
  }

 private:
  Dialog Describe() override { return {{DescribeOrigin()}}; }
  void OnCancel() override { owner.cancel(); }

  void OnOK() override { owner.setOrigin(origin); }

  LocateGeometryOwner owner;
};

}  // namespace

CPickPropertySheet &OpenLocateAllGeometry(LocateGeometryOwner owner) {
  auto *sheet = new CPickPropertySheet(tr("Locate all Geometry in part"));
  sheet->SetHelpID(1367);
  sheet->RemoveApplyButton();
  // The callbacks move into the page because the sheet is still open when this function returns,
  // so whatever they capture must live as long.
  sheet->MakePage<CSetWcsPage>(std::move(owner));
  sheet->Create();
  return *sheet;
}
