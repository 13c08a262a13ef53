// SheetFrame: the main window as the sheets know it, and the base of the program's main frame. There is one at most.
//
// It is disabled exactly while some pick sheet is open and in view, and refuses to close while one is open at all.
// Whenever it is enabled again, the keyboard is where it was before the first of them opened.
#pragma once

#include <QMainWindow>
#include <QPointer>
#include <deque>
#include <memory>
#include <vector>

#include "cfiles/machining/MopSheetRequest.h"

class CPickPropertySheet;

// The mouse handler of one pick. It ends by calling CPickPropertySheet::FinishPick, in which it is destroyed; when it
// is destroyed without that, it only has to leave the view.
struct PointPicker {
  virtual ~PointPicker() = default;
};

class SheetFrame : public QMainWindow {
 public:
  SheetFrame();
  ~SheetFrame() override;

  // Null in a program without a main window.
  static SheetFrame *Get();

  // Set while a sheet waits for a pick or shows a preview: the frame then takes only the commands of the view.
  bool pickLock = false;
  bool HasPickSheet() const { return !pickSheets.empty(); }

  virtual std::unique_ptr<PointPicker> MakePointPicker(CPickPropertySheet &sheet) = 0;

  // Has OnMopSheetRequest called from the event loop, when no computation runs.
  void Post(MopSheetMessage message, MopSheetRequest request);

  bool HasPendingRequest() const { return !posted.empty(); }

  // To be called before an operation, or the whole document, goes: the sheets that point into it close, and neither
  // they nor requests that still wait are heard of again.
  void CloseSheetsOf(const MopRecord &operation);
  void CloseAllSheets();

  // For the pick sheets: one opens, one ends, one has stepped aside or is back.
  void Join(CPickPropertySheet &sheet);
  void Leave(CPickPropertySheet &sheet);
  void FollowSheets();

 protected:
  virtual void OnMopSheetRequest(MopSheetMessage message, const MopSheetRequest &request) = 0;
  // A frame that overrides it calls this first, and goes on only when the event is still accepted.
  void closeEvent(QCloseEvent *event) override;

 private:
  struct Posted {
    MopSheetMessage message;
    MopSheetRequest request;
  };

  void DeliverNext();

  std::vector<CPickPropertySheet *> pickSheets;
  QPointer<QWidget> keyboard;  // the widget that had it before they opened
  std::deque<Posted> posted;
};

// Puts a sheet's top left corner on the main window's, as far as the screen allows.
void MoveToMainWindow(QWidget &sheet);
