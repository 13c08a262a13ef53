/*
 * Finds objects under a click or inside a region, filters them by type and colour, and changes the
 * selection of the part. A picker's click or region passes through PickAt or PickInside to Take,
 * which selects the objects and then calls the picker's Finish. Changes of the selection run
 * through Tell, so that views hear of them. The file also holds the default selection handler, the
 * menu commands for selecting, and the rules by which view and operations share the keyboard.
 */
#include "command/base/picking/SelectionMan.h"

#include <functional>

#include "command/base/Interaction.h"
#include "command/base/picking/CSelectionsDlg.h"
#include "command/base/steps/ObjectEdits.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"

namespace {

constexpr double kHoleMaxRadiusMm = 6, kHoleMaxRadiusInch = 1;

CSelectionMan &Manager() { return Interaction::Get().selectionMan; }

// Curves before surfaces, and of each those first that are not selected yet.
ObjectList PickEachKind(const PartModel &part, const std::function<ObjectList(ObjectList)> &pick) {
  ObjectList picked;
  for (const ObjectScope scope : {kAllCurves, kAllSurfaces}) {
    // Hidden regions cannot be picked; GetHidden applies the same setting to what is already
    // selected.
    if (scope.kinds == kKindCurve && part.settings.hideRegions) continue;
    ObjectList found = pick(part.database.GetObjects(scope));
    // Stable, so the order of the pick survives within both halves: A, B, C, D with A and C
    // selected become B, D, A, C. In the list for several hits, the first row is thus an object
    // not yet selected, if the first kind has one.
    std::ranges::stable_partition(found, std::not_fn(&MGraphic::IsSelected));
    picked.insert(picked.end(), found.begin(), found.end());
  }
  return picked;
}

// For what was just selected there. The picks of a sheet leave it alone.
void GiveKeyboardToView(const PickHandler &picker) {
  // Pickers of commands and dialogs are of another kind and stop here, so focus stays where it
  // was.
  if (picker.GetKind() != HandlerKind::Selection || CMainFrame::Get().pickLock) return;
  if (picker.figure == PickFigure::Point) Manager().LetOperationsTakeKeyboard(false);
  CLumView::Get().setFocus();
}

// The handler that is in the slot when nothing else runs. A point selection goes on from click to
// click, while a rectangle or polygon serves once.
class SelectionHandler : public ObjectPickHandler {
 public:
  using ObjectPickHandler::ObjectPickHandler;

 private:
  HandlerKind GetKind() const override { return HandlerKind::Selection; }
  bool Recall() override { return Interaction::Get().history.Recall(); }
  void Finish(const ObjectList &) override { Cancel(); }

  void Cancel() override {
    // Interaction fills an empty slot with a point selection anyway, so that one need not be left.
    if (figure != PickFigure::Point) MouseHandler::Cancel();
  }

  void OnAbandoned() override {
    Cancel();
    // A right click recalls only if the setting allows it and nothing is selected; with a
    // selection it does no more than give up the figure.
    if (!Doc().database.HasSelection() && Doc().settings.rightMouseButtonRecall) Recall();
  }

  void OnDeleteKey() override {
    // Selected objects that the user cannot see must not be deleted with the others. This may
    // leave nothing, so the selection is tested afterwards.
    Manager().DeselectHidden();
    if (Doc().database.HasSelection()) Start<DeleteObjectsCmd>(Doc().database.GetObjects(kSelectedObjects));
  }
};

CommandDeclaration Mode(int id, const char *name, const char *prompt, PickFigure figure) {
  return {.id = id, .name = name, .prompt = prompt, .run = [figure] { Interaction::Get().StartSelection(figure); }};
}

// Gives up a figure that is half drawn for a selection. A command that picks goes on.
void AfterChangeByMenu() {
  const PickHandler *picker = Interaction::Get().GetPicker();
  if (picker && picker->GetKind() == HandlerKind::Selection) Interaction::Get().StartSelection();
}

void OnSelectAll() {
  Manager().SelectAll();
  // Allows a later OfferKeyboard to move the focus to the operations; for now it goes to the view.
  Manager().LetOperationsTakeKeyboard(true);
  CLumView::Get().setFocus();  // or Delete, Cut and Copy would still be the browser's
  AfterChangeByMenu();
}

void OnSelectNone() {
  Manager().SelectNone();
  AfterChangeByMenu();
}

const Command kCommands[] = {
    Command(Mode(33031, "Single Select", "Select by clicking; with Ctrl, add or remove", PickFigure::Point)),
    Command(Mode(33030, "Rectangle Select", "Select between two corners that you click", PickFigure::Rectangle)),
    Command(Mode(33029, "Polygon Select", "Select inside a polygon; the right button gives its last corner",
                 PickFigure::Polygon)),
    Command({.id = 33032, .name = "Select All", .prompt = "Select all that passes the masks", .run = OnSelectAll}),
    Command({.id = 33033, .name = "Select None", .prompt = "Deselect everything", .run = OnSelectNone})};

}  // namespace

// The position links an entry to its flag: typeFlags[i] switches kTypes[i], so reordering the
// table changes what each flag means.
const std::array<SelectableType, CSelectionMan::kTypeCount> CSelectionMan::kTypes{{{{62562, "Point"}, kKindPoint},
                                                                                   {{62563, "Line"}, kKindLine},
                                                                                   {{62567, "Polyline"}, kKindCurve},
                                                                                   {{62564, "Arc"}, kKindArc},
                                                                                   {{62565, "Circle"}, kKindCircle},
                                                                                   {{62181, "Mesh"}, kKindSurface}}};

CSelectionMan::CSelectionMan(PartModel &model)
    : holeMaxRadius(model.IsMetric() ? kHoleMaxRadiusMm : kHoleMaxRadiusInch), part(model) {
  // All types can be picked until the user switches some off.
  typeFlags.fill(true);
}

PickFilter CSelectionMan::GetFilter(KindFlags typeMask) const {
  // A caller's own mask replaces the type flags, but the colour filter still applies. With
  // kFilteredTypes, the kinds whose flags are on are joined together.
  if (typeMask != kFilteredTypes) return {typeMask, colorFilter};
  for (int i = 0; i < kTypeCount; ++i) {
    if (typeFlags[i]) typeMask |= kTypes[i].kind;
  }
  return {typeMask, colorFilter};
}

// Three outcomes: no value when the user leaves the list with Escape, an empty list when nothing
// was hit or the list was closed, and otherwise the objects.
std::optional<ObjectList> CSelectionMan::PickAt(const CViewport &camera, WindowPoint pixel, KindFlags typeMask) const {
  const ObjectList candidates = PickEachKind(part, [&](const ObjectList &objects) {
    return QueryByFilter(GetFilter(typeMask), PickByRay(camera, pixel, objects));
  });
  // None or one needs no question; the dialog opens from two candidates on.
  if (candidates.size() < 2) return candidates;
  return CSelectionsDlg(part.database, candidates).Choose(CLumView::Get().mapToGlobal(QPoint(pixel.x, pixel.y)));
}

ObjectList CSelectionMan::PickInside(const CViewport &camera, const Trace &region, KindFlags typeMask) const {
  return PickEachKind(part, [&](ObjectList objects) {
    // Filtered first, so the region test runs just on objects that may be picked.
    return PickInRegion(camera, region, QueryByFilter(GetFilter(typeMask), std::move(objects)));
  });
}

void CSelectionMan::Tell(const ChangeTriple &surfaces, const ChangeTriple &curves) {
  // A kind with nothing added or removed sends no update, so views do not refresh for a click that
  // changes nothing.
  const auto changed = [](const ChangeTriple &change) { return !change.added.empty() || !change.removed.empty(); };
  if (changed(surfaces)) part.UpdateAllViews(HintSurfaceSelection, surfaces);
  if (changed(curves)) part.UpdateAllViews(HintCurveSelection, curves);
}

void CSelectionMan::Select(const ObjectList &objects, SelectionChange change) {
  MDataBase &database = part.database;
  // Both database calls are done before Tell runs, so a view that reacts to the surfaces already
  // finds the curves in their new state.
  if (change == SelectionChange::Toggle) return Tell(database.ToggleSurfaces(objects), database.ToggleCurves(objects));
  Tell(database.SelectSurfaces(objects), database.SelectCurves(objects));
}

void CSelectionMan::Deselect(const ObjectList &objects) {
  Tell(part.database.DeselectSurfaces(objects), part.database.DeselectCurves(objects));
}

void CSelectionMan::ShowPart() {
  part.stockMode.RestoreLayersAndCsys();
  part.UpdateAllViews(HintRepaint);
}

void CSelectionMan::SelectAll(KindFlags typeMask) {
  ShowPart();
  ObjectList objects = QueryByFilter(GetFilter(typeMask), part.database.GetObjects(kAllObjects));
  // What remains is unselected, so the toggle can only add: with A selected out of A, B and C, it
  // adds B and C. Objects selected earlier stay so even if the filter excludes them.
  std::erase_if(objects, std::mem_fn(&MGraphic::IsSelected));
  Select(objects, SelectionChange::Toggle);
}

void CSelectionMan::SelectNone(KindFlags kinds) { Deselect(part.database.GetObjects({kinds, true})); }

ObjectList CSelectionMan::GetHidden() const {
  ObjectList hidden = part.database.GetObjects(kSelectedObjects);
  std::erase_if(hidden, [this](const MGraphic *object) {
    // An object counts as visible, and is dropped from the result, unless it is hidden itself or
    // is a trace while regions are hidden.
    return !object->IsHidden() && !(object->GetTrace() && part.settings.hideRegions);
  });
  return hidden;
}

void CSelectionMan::DeselectHidden() { Deselect(GetHidden()); }

void CSelectionMan::LetOperationsTakeKeyboard(bool let) {
  operationsTakeKeyboard = let;
  // Undoes the NoFocus of OfferKeyboard, whichever value is passed, so a click in the view can
  // take the keyboard again.
  CLumView::Get().setFocusPolicy(Qt::ClickFocus);
}

void CSelectionMan::OfferKeyboard(QWidget &operations) const {
  // If the operations are not visible, the view keeps its focus policy and the keyboard is not
  // moved.
  if (!operationsTakeKeyboard || !operations.isVisible()) return;
  operations.setFocus();
  // Clicks in the view now leave the keyboard with the operations, until LetOperationsTakeKeyboard
  // is called again.
  CLumView::Get().setFocusPolicy(Qt::NoFocus);
}

void ObjectPickHandler::OnPointPicked(const ViewEvent &event) {
  if (const auto picked = Manager().PickAt(event.view.GetCamera(), event.pixel, typeMask)) return Take(event, *picked);
  // Escape in the list leaves the selection alone, but the picker must still hear that its pick
  // has ended.
  Finish({});
}

void ObjectPickHandler::OnRegionPicked(const ViewEvent &event, const Trace &region) {
  Take(event, Manager().PickInside(event.view.GetCamera(), region, typeMask));
}

void ObjectPickHandler::Take(const ViewEvent &event, const ObjectList &picked) {
  const bool toggles = event.control || accumulates;
  // A miss with Ctrl, or while accumulating, changes nothing and does not call Finish, so the
  // picker goes on. A plain miss continues with an empty list as the replacement.
  if (toggles && picked.empty()) return;
  Manager().Select(picked, toggles ? SelectionChange::Toggle : SelectionChange::Replace);
  if (!toggles && !picked.empty()) GiveKeyboardToView(*this);
  // Comes last: the objects are selected by then, and Finish may take this handler out of the
  // slot.
  Finish(picked);
}

std::unique_ptr<PickHandler> MakeSelectionHandler(PickFigure figure) {
  return std::make_unique<SelectionHandler>(figure);
}
