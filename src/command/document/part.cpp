// The part's units, and the buttons that open a popup.
#include <QCursor>

#include "cfiles/base/host/remarks.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/frame/menus/mainmenu.h"

namespace {

// The collector must exist before the change, so that remarks made during the conversion are shown
// together afterwards.
void ChangeUnits(UnitMode mode) {
  const RemarkCollector heard;
  Doc().ChangeUnits(mode);
  remarks_Show(heard.remarks);
}

// The check mark is worked out from the document each time, so it also follows a change of units
// that came with an opened file.
CommandDeclaration Units(int id, const char *name, const char *prompt, UnitMode mode) {
  return {.id = id,
          .name = name,
          .prompt = prompt,
          .checked = [mode] { return Doc().GetUnitMode() == mode; },
          .run = [mode] { ChangeUnits(mode); }};
}

// Takes a function instead of a finished menu, so the popup is built at each click and opens at
// the mouse pointer. Without objects in the document the buttons are disabled.
CommandDeclaration Methods(int id, const char *name, const char *prompt, Menu (*popup)()) {
  return {.id = id,
          .name = name,
          .prompt = prompt,
          .enabled = [] { return Doc().GetObjectCount() > 0; },
          .run = [popup] { CMainFrame::Get().TrackPopup(popup(), QCursor::pos()); }};
}

const Command kInch{Units(31235, "Inch", "The part is in inches", UnitMode::Inch)};
const Command kMillimetre{Units(31236, "Millimeter", "The part is in millimeters", UnitMode::Millimetre)};

const Command kThreeAxis{Methods(32986, "Machining Methods", "Machining Methods", ThreeAxisPopup)};
const Command kPlanar{Methods(32987, "21/2 Axis Machining", "21/2 Axis Machining Methods", PlanarPopup)};
const Command kHoles{Methods(32988, "Hole Making", "Hole Making Methods", DrillPopup)};
const Command kFourthAxis{Methods(33068, "4th Axis ", "4th Axis Methods", FourthAxisPopup)};
// Declared without Methods, because a stock may be defined while the document is still empty.
const Command kStocks{{.id = 32817, .name = "Stock", .prompt = "Define the stock", .run = [] {
                         CMainFrame::Get().TrackPopup(StockPopup(), QCursor::pos());
                       }}};

}  // namespace
