/*
 * Edits the spacing, elevation and centre of the construction grid in three small pages, one per
 * sheet. Each page binds its controls to fields of its own, and an edit, a spin or a picked point
 * ends in Send, which passes the current fields to the views as a hint. Open keeps a copy of the
 * document's grid before it builds the sheet. OK and Cancel carry no values, just a hint of their
 * own.
 */
#include "dialogs/setup/preferences/grid.h"

#include "cppfiles/frame/handlers.h"
#include "dialogs/CPickPropertySheet.h"
#include "dialogs/OperationPage.h"
#include "dialogs/pictures/stocks.h"

namespace {

constexpr ControlId kPick{1378};

class GridPage : public OperationPage {
 protected:
  using OperationPage::OperationPage;

  virtual void Send() = 0;

  // The action calls the virtual Send, so the rows built in this base class send the hint of the
  // page that they belong to. It captures `this`, so it must not outlive the page.
  Action Sending() {
    return [this] { Send(); };
  }

  // `value` is taken by reference for the control to edit, so pass a field of the page and not a
  // local of Describe. Typing and spinning both send, which is why the views follow at once.
  Row LiveRow(const QString &label, int id, double &value, int spinId) {
    return {Label(label), Number(id, value).Spin(spinId, 0.1, NoBound()).OnEdit(Sending()).OnChange(Sending())};
  }

  // `take` stores the point in the page's fields, and has to run before Send, which reads those
  // fields.
  Row PickRow(TakePoint take) {
    const auto takeAndSend = [this, take](const Vec3 &point) {
      take(point);
      Send();
    };
    return {Button(kPick, tr("Pick"), [this, takeAndSend] { PickPoint(takeAndSend); })};
  }

 private:
  void OnOK() override { Doc().UpdateAllViews(HintGridAccepted); }
  void OnCancel() override { Doc().UpdateAllViews(HintGridCancelled); }
};

class CGridPreferences : public GridPage {
 public:
  CGridPreferences() : GridPage(tr("Set Grid Preferences")) {}

 private:
  Dialog Describe() override {
    const Group sizes{
        tr("Grid"),
        {LiveRow(tr("Grid Spacing (S)"), 1357, spacing, 1363), LiveRow(tr("Grid Extents X (Ex)"), 1360, width, 1361),
         LiveRow(tr("Grid Extents Y (Ey)"), 1362, depth, 1364)},
        {Picture(1169, kGridPicture)}};
    return {{{sizes}}};
  }

  // The page shows whole sizes, but the hint carries extents measured from the centre. A grid with
  // extentX 5 is shown as width 10, and goes out again as 10 / 2 = 5.
  void Send() override { Doc().UpdateAllViews(HintGridSpacing, {spacing, width / 2, depth / 2}); }

  const ConstructionGrid &grid = Doc().GetConstructionGrid();
  double spacing = grid.spacing, width = 2 * grid.extentX, depth = 2 * grid.extentY;
};

class CGridElevation : public GridPage {
 public:
  CGridElevation() : GridPage(tr("Set Grid Elevation")) {}

 private:
  using Source = GridElevation::Source;
  using Level = GridElevation::Level;
  static constexpr ControlId kFromStock{1052}, kFromPart{1050};

  Dialog Describe() override {
    const Group sources{tr("Elevation From"),
                        {{Option(kFromStock, tr("Stock"), elevation.source, Source::Stock).Then(Sending())},
                         {Option(kFromPart, tr("Part"), elevation.source, Source::Part).Then(Sending())},
                         {Option(1403, tr("Set"), elevation.source, Source::Value).Then(Sending())}}};
    const Group faces{tr("Face"),
                      {{Option(1400, tr("Top "), elevation.level, Level::Top).Then(Sending())},
                       {Option(1126, tr("Center"), elevation.level, Level::Middle).Then(Sending())},
                       {Option(1402, tr("Bottom "), elevation.level, Level::Bottom).Then(Sending())}}};
    const Group typed{tr("Elevation"),
                      {LiveRow(tr("Elevation (z)"), 1379, elevation.value, 1380),
                       PickRow([this](const Vec3 &point) { elevation.value = point.z; })}};
    return {{{sources, Beside(faces), typed}}};
  }

  // A typed elevation needs no face, and a face needs stock or a part to refer to. So the number,
  // its spin and the Pick button are enabled for Value, and the face options for the other two
  // sources.
  void UpdateControls() override {
    const bool typed = elevation.source == Source::Value;
    Enable(kFromStock, Doc().GetStock());
    Enable(kFromPart, Doc().GetObjectCount() > 0);
    Enable(elevation.level, !typed);
    EnableWithSpin(elevation.value, typed);
    Enable(kPick, typed);
  }

  void Send() override { Doc().UpdateAllViews(HintGridElevation, elevation); }

  GridElevation elevation{.source = Source::Value};
};

class GridOrigin : public GridPage {
 public:
  GridOrigin() : GridPage(tr("Set Grid Center")) {}

 private:
  Dialog Describe() override {
    const Group point{
        tr("Center"),
        {LiveRow(tr("X"), 1162, centre.x, 1154), LiveRow(tr("Y"), 1163, centre.y, 1149),
         LiveRow(tr("Z"), 1164, centre.z, 1151), PickRow([this](const Vec3 &picked) { centre = picked; })},
        {Picture(1169, kGridPicture)}};
    return {{{point}}};
  }

  void Send() override { Doc().UpdateAllViews(HintGridCentre, centre); }

  Vec3 centre;
};

template <class Page>
void Open(int helpId) {
  // The copy must be taken before the sheet exists, because its page sends changes as soon as the
  // user edits.
  Doc().planeMan.savedGrid = Doc().planeMan.grid;
  CPickPropertySheet *sheet = new CPickPropertySheet(QString());
  sheet->SetHelpID(helpId);
  // The title comes from the page, so the sheet starts with an empty one and gets it here, once
  // MakePage has built the page.
  sheet->setWindowTitle(sheet->MakePage<Page>().Title());
  sheet->Create();
}

const Command kGridPreferences{{.id = 33000, .name = "Grid Preferences", .prompt = "Set Grid Preferences", .run = [] {
                                  Open<CGridPreferences>(1254);
                                }}};

}  // namespace

void OpenGridElevation() { Open<CGridElevation>(1257); }
void OpenGridOrigin() { Open<GridOrigin>(1268); }
