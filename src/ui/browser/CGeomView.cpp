/*
 * Shows the part as a tree: the surfaces, the curves and the stock under one Geometry row, and
 * under each curve the operations that have it as a region. Describe builds the rows anew from the
 * document each time, so the order that the user made by dragging is kept apart, in moves, and
 * replayed over them. The selection goes both ways: GetDocumentSelection reads it from the
 * database, OnSelected writes it there. Commands go to the main frame through Route, except for
 * cutting, which OnCut sorts out first.
 */
#include "ui/browser/CGeomView.h"

#include <unordered_map>

#include "classlib/recordtext.h"
#include "command/base/steps/ObjectEdits.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/frame/menus/mainmenu.h"
#include "ui/browser/rows.h"

namespace {

constexpr int kOpen = 57601, kImportCurves = 32854;

void Route(int id) { CMainFrame::Get().RouteCommand(id); }

// With rows A, B, C, moving A behind C gives B, C, A. When after is null or has no row, the moved
// row goes to the front.
void MoveBehind(void *moved, void *after, TreeRows &rows) {
  const auto from = std::ranges::find(rows, moved, &TreeRow::thing);
  // A deleted object has no row, so its move is passed over; should the object come back, the move
  // counts again.
  if (from == rows.end()) return;
  TreeRow row = std::move(*from);
  rows.erase(from);
  // Looked up only after the erase, which shifts the rows and invalidates iterators behind the
  // gap.
  const auto anchor = std::ranges::find(rows, after, &TreeRow::thing);
  rows.insert(anchor == rows.end() ? rows.begin() : anchor + 1, std::move(row));
}

void AddUsers(const OperationRing &operations, TreeRows &curves) {
  // Finds the row of a region without a search through all curves. The pointers stay good because
  // the loops below add to the children of the rows and never to curves itself.
  std::unordered_map<const Trace *, TreeRow *> rowOf;
  for (TreeRow &row : curves) rowOf[static_cast<MGraphic *>(row.thing)->GetTrace()] = &row;
  for (const Owned<MopRecord> &op : operations) {
    if (!op->regions) continue;
    const TreeRow user = OperationRow(RowKind::User, *op);
    // Copied under each curve it uses, so an operation with three regions appears three times. A
    // region whose curve has no row is passed over.
    for (const Trace *region : op->regions->traces) {
      if (const auto found = rowOf.find(region); found != rowOf.end()) found->second->children.push_back(user);
    }
  }
}

// The delete entry carries kTreeCut, which the constructor binds to OnCut, and there the selected
// row decides what is deleted.
Menu ExportAndDelete(MenuEntry toExport, const char *toDelete) {
  return {"", {std::move(toExport), kSeparator, {kTreeCut, toDelete}}};
}

}  // namespace

CGeomView::CGeomView(CLumDoc &document) : CTreeViewDragDrop(document) {
  // Cutting doesn't go straight to the frame as copying and pasting do, because on a heading it
  // must delete the whole group.
  TakeCommands({kTreeCut}, [this] { OnCut(); });
  TakeCommands({kTreeCopy}, [] { Route(kEditCopy); });
  TakeCommands({kTreePaste}, [] { Route(kEditPaste); });
}

TreeRows CGeomView::Describe() {
  TreeRow surfaces{.kind = RowKind::Surfaces,
                   .text = NumberedText(62180, "Surfaces/Meshes"),
                   .icon = doc.GetSurfaceCount() > 0 ? kIconSurfaces : kIconNoSurfaces,
                   .open = true,
                   .children = ObjectRows(RowKind::Surface, doc.database.GetSurfaces(), NumberedText(62181, "Mesh"))};
  TreeRow curves{.kind = RowKind::Curves,
                 .text = NumberedText(62019, "Curves"),
                 .icon = doc.GetCurveCount() > 0 ? kIconCurves : kIconNoCurves};
  // Filled in a second step, because the heading's own text is also the stem for curves without a
  // name.
  curves.children = ObjectRows(RowKind::Curve, doc.database.GetCurves(), curves.text);
  AddUsers(doc.GetOperationRing(), curves.children);
  TreeRows top{
      {.kind = RowKind::Geometry, .text = NumberedText(62275, "Geometry"), .icon = kIconGeometry, .open = true}};
  // Moved in one by one, since an initializer list would copy the rows with all their children.
  top.front().children.push_back(std::move(surfaces));
  top.front().children.push_back(std::move(curves));
  top.front().children.push_back(StockRow(doc));
  return top;
}

TreeRows CGeomView::ObjectRows(RowKind kind, const MObjectList &objects, const QString &nameless) const {
  TreeRows described;
  described.reserve(objects.GetVisibleCount());
  for (const Owned<MGraphic> &object : objects.GetAll()) {
    if (object->IsDeleted()) continue;
    // This writes to the object itself, so the name stays with it. The number is the place in the
    // whole list, deleted objects included: with the stem "Mesh", the fourth object becomes
    // "Mesh3" even if the first is deleted.
    if (object->name.empty()) object->name = ToRecordText(nameless) + std::to_string(&object - objects.GetAll().data());
    described.push_back({.kind = kind,
                         .thing = object.get(),
                         .text = FromRecordText(object->name),
                         .icon = kind == RowKind::Curve ? kIconCurve : kIconSurface,
                         .renamable = true,
                         .selectable = !object->IsHidden()});
  }
  // Replayed in the order in which they were made, as a later move may rest on an earlier one. The
  // moves of surfaces and curves share one list, and those of the other kind find no row here.
  for (const auto &[moved, after] : moves) MoveBehind(moved, after, described);
  return described;
}

void CGeomView::OnUpdate(const Update &update) {
  CTreeViewDragDrop::OnUpdate(update);
  // The pointers must not outlive the part, or an object of the next one at the same address would
  // be moved by mistake.
  if (update.hint == HintPartClosing) moves.clear();
}

void CGeomView::OnItemMoved(const TreeRow &row, const TreeRow *after) {
  // A row that is dragged twice gets two entries, and the later one settles its place. Null stands
  // for the front.
  moves.emplace_back(row.thing, after ? after->thing : nullptr);
}

CGeomView::Things CGeomView::GetDocumentSelection() const {
  Things things;
  for (const MObjectList *list : {&doc.database.GetSurfaces(), &doc.database.GetCurves()}) {
    for (const MGraphic *object : list->GetSelected()) {
      // Hidden objects have rows that can't be selected, so they are left out here too.
      if (!object->IsHidden()) things.insert(object);
    }
  }
  return things;
}

void CGeomView::OnSelected() {
  // Both kinds are passed on each time, so that one without selected rows is also set, to an empty
  // selection.
  doc.UpdateAllViews(HintSurfaceSelection, doc.database.SelectSurfaces(SelectedThings<MGraphic>(RowKind::Surface)),
                     this);
  doc.UpdateAllViews(HintCurveSelection, doc.database.SelectCurves(SelectedThings<MGraphic>(RowKind::Curve)), this);
}

bool CGeomView::OnDoubleClick(const TreeRow &row) {
  switch (row.kind) {
    case RowKind::Geometry: return false;
    case RowKind::Surfaces: Route(kOpen); return true;
    case RowKind::Curves: Route(kImportCurves); return true;
    case RowKind::Stock: Route(kStockPopupCommand); return true;
    default: return true;
  }
}

Menu CGeomView::GetContextMenu(const TreeRow &) const {
  // Needs at least one selected row. The first one stands for all, once the next test has shown
  // that they are of one kind.
  const TreeRow &first = *Selection().front();
  if (std::ranges::any_of(Selection(), [&](const TreeRow *row) { return row->kind != first.kind; })) return {};
  switch (first.kind) {
    case RowKind::Geometry: return {"", {{32868, "Active Part Information"}}};
    case RowKind::Surfaces: return ExportAndDelete({32866, "Export to Ascii STL"}, "Delete Part Model");
    case RowKind::Curves: return ExportAndDelete({32865, "Export Curves"}, "Delete All Regions");
    case RowKind::Stock: return ExportAndDelete({32994, "Export Simulation Model to STL"}, "Delete Stock Model");
    default: return Selects(first) ? SelectionPopup() : Menu{};
  }
}

bool CGeomView::Rename(const TreeRow &row, const std::string &name) {
  // The cast is unchecked, so the row must be one that ObjectRows made, whose thing is an
  // MGraphic.
  static_cast<MGraphic *>(row.thing)->name = name;
  doc.UpdateAllViews(row.kind == RowKind::Curve ? HintCurvesChanged : HintSurfacesChanged);
  return true;
}

void CGeomView::OnCut() {
  if (IsOnlySelected(RowKind::Stock)) {
    // Putting null in place of the stock is how it is deleted; without a stock no step is started.
    if (doc.GetStock()) Start<ReplaceStockCmd>(nullptr);
  } else if (IsOnlySelected(RowKind::Surfaces) || IsOnlySelected(RowKind::Curves)) {
    Start<DeleteObjectsCmd>(doc.database.GetObjects(IsOnlySelected(RowKind::Curves) ? kAllCurves : kAllSurfaces));
  } else {
    Route(kEditCut);
  }
}
