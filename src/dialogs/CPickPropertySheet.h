// CPickPropertySheet: a modeless sheet whose pages may pick in the 3D view.
//
//   auto *sheet = new CPickPropertySheet(tr("Machine Setup"));
//   sheet->MakePage<CMachineSetupPage>();
//   sheet->Create();
//
// It is made with `new` and frees itself once it is closed. Without a parent it keeps the main window disabled, except
// while it is minimised or hidden for a pick; however it ends, the main window is given back and the pick lock cleared.
// OK and Cancel are told to the active page only.
#pragma once

#include "classlib/forms/CPropertySheet.h"

struct MopRecord;

class CPickPropertySheet : public CPropertySheet {
 public:
  using CPropertySheet::CPropertySheet;
  ~CPickPropertySheet() override;

  void Create();
  // Tells no page.
  void CloseSheet() { CloseWith(kIdCancel); }

  // Whether the page that picks only wants a height, which is then that of the edge or face under the mouse.
  bool picksHeight = false;
  // The two ends of a pick. The second shows the sheet again and hands the outcome to the active page.
  void HideForPick();
  void FinishPick(bool picked, Vec3 point);
  bool IsPicking() const { return picking; }
  // While it shows in the part itself what it would do, nobody else may change the part.
  void SetPreviewing(bool isPreviewing);
  bool LocksPart() const { return picking || previewing; }
  // Whether the user may work in the main window.
  bool LeavesFrameFree() const { return parentWidget() || picking || isMinimized(); }

  virtual const MopRecord *EditedOperation() const { return nullptr; }

 protected:
  void OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;
  // After the texts have been taken: the active page's OnOK, and the end.
  void CloseAsAccepted(int outcome);

 private:
  void changeEvent(QEvent *event) override;
  void closeEvent(QCloseEvent *event) override;
  void CloseWith(int outcome);

  bool picking = false, previewing = false, closed = false;
};
