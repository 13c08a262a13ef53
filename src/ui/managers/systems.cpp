// The manager of the coordinate systems.
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"
#include "objects/UniqueName.h"
#include "ui/managers/ManagerDlg.h"

namespace {

// Lists the coordinate systems, with buttons that act on the current row. Changes go straight into
// the document's manager, and NoteChange marks the part and repaints; the base class then refills
// the grid.
class CCsysManagerDlg : public ManagerDlg {
 public:
  CCsysManagerDlg()
      : ManagerDlg(tr("CSYS Manager"), 454, 1444,
                   {NumberedText(62561, "CSYS Name"), NumberedText(62558, "Visible"), NumberedText(62560, "Color")},
                   tr("Close")) {
    AddEntryButton(33188, tr("Delete CSYS"), [this](int entry) {
      // Noted only when DeleteCsys reports success.
      if (systems.DeleteCsys(entry)) NoteChange();
    });
    AddEntryButton(33189, tr("Align with CPlane"), [](int entry) {
      Doc().AlignCPlaneWithCsys(entry);
      NoteChange();
    });
    AddEntryButton(33190, tr("Set view to CSYS"), [this](int entry) {
      // Moves the view alone, so the part isn't marked as modified.
      CLumView::Get().SetViewFromLookAt(csys_GetView(systems.GetCsysAt(entry)->frame, Doc().GetConstructionGrid()));
    });
  }

 private:
  enum Column { kName, kVisible, kColor };

  static void NoteChange() {
    Doc().SetModified();
    Doc().UpdateAllViews(HintRepaint);
  }

  void AddEntryButton(int id, const QString &name, const std::function<void(int entry)> &run) {
    AddButton(id, name, [this, run] {
      // The current row can outlast the selection, and is -1 when there is no current cell; the
      // test keeps `run` from acting on such a row. With several rows selected, only the current
      // one is used.
      if (!grid.selectedItems().isEmpty()) run(grid.currentRow());
    });
  }

  int GetCount() const override { return systems.GetCount(); }

  std::vector<QTableWidgetItem *> GetRow(int entry) const override {
    const Csys &csys = *systems.GetCsysAt(entry);
    return {NameCell(csys.name), CheckCell(csys.displayed), ColorCell(csys.color)};
  }

  void OnCell(int entry, int column) override {
    Csys &csys = *systems.GetCsysAt(entry);
    // Neither a click on the name nor a cancelled colour reaches NoteChange.
    if (column == kName || (column == kColor && !ChooseColor(csys.color, tr("Color")))) return;
    if (column == kVisible) csys.displayed = !csys.displayed;
    NoteChange();
  }

  void OnRenamed(int entry, const std::string &name) override {
    // The old name returns with the queued Refill.
    if (names_Match(name, "")) return;
    systems.RenameCsys(entry, name);
    NoteChange();
  }

  CCsysMan &systems = Doc().csysMan;
};

const Command kCsysManager{{.id = 33175,
                            .name = "Coordinate System Manager",
                            .prompt = "Show, rename, use and delete coordinate systems",
                            .run = [] { RunManager(CCsysManagerDlg()); }}};

}  // namespace
