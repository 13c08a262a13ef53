/*
 * Keeps a tree of rows in step with the document and turns mouse and keys into calls of the
 * derived view. An update merely plans a refresh; Refresh then asks Describe for the rows, takes
 * over their looks or replaces them, and follows the document's selection. Events and commands
 * refresh first, so that handlers meet current rows. What must outlast a refresh is kept as a
 * RowKey, because pointers to rows do not. While the updating flag is set, a change of selection
 * is not reported through OnSelected.
 */
#include "ui/browser/CTreeViewDragDrop.h"

#include <QApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>

#include "classlib/look/Look.h"
#include "classlib/look/NameDelegate.h"
#include "classlib/look/icons.h"
#include "classlib/recordtext.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"

namespace {

// They come many times a second, and change no row.
constexpr UpdateHint kPassingHints[] = {HintKeyDown,    HintKeyUp,         HintWheel,       HintSimulationRepaint,
                                        HintToolMarker, HintToolMarkerOff, HintErasePreview};

// What a computation or a sheet's pick works on must stay as it is.
bool MayChangePart() { return !appsup_IsBusy() && !CMainFrame::Get().pickLock; }

}  // namespace

CTreeViewDragDrop::CTreeViewDragDrop(CLumDoc &document) : PartView(document), doc(document) {
  setModel(&rows);
  setItemDelegate(new NameDelegate(this));
  setSelectionMode(ExtendedSelection);
  setEditTriggers(SelectedClicked | EditKeyPressed);
  setHeaderHidden(true);
  setUniformRowHeights(true);
  setIconSize(kRowIconSize);
  setIndentation(Em(1));
  setFrameShape(NoFrame);
  UseQuietSelection(*this);
  rows.onRenamed = [this](RowKey key, const QString &name) { OnRenamed(key, name); };
  // Updates that come in quick succession end in one refresh. A hidden tree skips it and catches
  // up in showEvent.
  refreshSoon.setSingleShot(true);
  connect(&refreshSoon, &QTimer::timeout, this, [this] {
    if (isVisible()) Refresh();
  });
  // Qt's edit with one argument ends in the override below, so its conditions hold for this
  // command too.
  TakeCommands(
      {kTreeRename}, [this] { QTreeView::edit(currentIndex()); }, [this] { return Caret() && Caret()->renamable; });
}

// Following the document.

void CTreeViewDragDrop::OnUpdate(const Update &update) {
  if (std::ranges::count(kPassingHints, update.hint) == 0) refreshSoon.start(0);
}

void CTreeViewDragDrop::showEvent(QShowEvent *event) {
  Refresh();
  QTreeView::showEvent(event);
}

void CTreeViewDragDrop::Refresh() {
  const QScopedValueRollback notByUser(updating, true);
  // This refresh covers the planned one.
  refreshSoon.stop();
  // With the same shape the rows stay in place. Otherwise ReplaceRows has to carry over what was
  // open, selected and scrolled.
  if (TreeRows described = Describe(); rows.HasShapeOf(described)) {
    rows.TakeLooks(std::move(described));
  } else {
    ReplaceRows(std::move(described));
  }
  FollowDocumentSelection();
  viewport()->update();
}

void CTreeViewDragDrop::ReplaceRows(TreeRows described) {
  std::map<RowKey, bool> wasOpen;
  for (const TreeRow *row : rows.All()) {
    if (!row->children.empty()) wasOpen[row->Key()] = isExpanded(rows.IndexOf(row));
  }
  std::set<RowKey> wasSelected;
  // Empties the selection before the rows go, so that no pointer to an old row is left in it.
  for (const TreeRow *row : std::exchange(selection, {})) wasSelected.insert(row->Key());
  const std::optional<RowKey> caret = Caret() ? std::optional(Caret()->Key()) : std::nullopt;
  const int scrolled = verticalScrollBar()->value();

  rows.Replace(std::move(described));
  Rows chosen;
  for (const TreeRow *row : rows.All()) {
    const auto known = wasOpen.find(row->Key());
    // What the user opened or closed wins. A row that is new, or had no children before, follows
    // its description.
    if (known == wasOpen.end() ? row->open : known->second) expand(rows.IndexOf(row));
    if (row->kind != RowKind::User && wasSelected.contains(row->Key())) chosen.push_back(row);
  }
  ShowSelection(chosen);
  if (caret) selectionModel()->setCurrentIndex(rows.IndexOf(rows.Find(*caret)), QItemSelectionModel::NoUpdate);
  // Qt would lay out the rows later. Until then the scroll bar has its old range and could cut the
  // restored value short.
  executeDelayedItemsLayout();
  verticalScrollBar()->setValue(scrolled);
}

// The user's own choice of rows stays for as long as it means what the document has selected.
void CTreeViewDragDrop::FollowDocumentSelection() {
  // Compares things and not rows: if the document has operation A and the user chose A's feeds
  // row, both sets are {A} and the choice stays.
  Things meant, wanted = GetDocumentSelection();
  for (const TreeRow *row : selection) {
    if (Selects(*row)) meant.insert(row->thing);
  }
  if (meant == wanted) return;
  Rows chosen;
  for (const TreeRow *row : rows.All()) {
    // Erasing succeeds once per thing, so the first row in tree order is chosen, which is the
    // operation and not its parts.
    if (Selects(*row) && wanted.erase(row->thing) > 0) chosen.push_back(row);
  }
  ShowSelection(chosen);
  if (chosen.empty()) return;
  selectionModel()->setCurrentIndex(rows.IndexOf(chosen.back()), QItemSelectionModel::NoUpdate);
  scrollTo(currentIndex());
}

// In runs, and from nothing: Qt compares every new range with every old one.
void CTreeViewDragDrop::ShowSelection(const Rows &chosen) {
  QItemSelection runs;
  // Siblings lie side by side in memory, so neighbouring addresses form one run. Rows 3, 4, 5 and
  // 9 of one parent give the runs 3 to 5 and 9.
  for (std::size_t first = 0, last = 0; first < chosen.size(); first = ++last) {
    while (last + 1 < chosen.size() && chosen[last + 1] == chosen[last] + 1) ++last;
    runs.append({rows.IndexOf(chosen[first]), rows.IndexOf(chosen[last])});
  }
  selectionModel()->clearSelection();
  selectionModel()->select(runs, QItemSelectionModel::Select);
}

// The user's actions.

void CTreeViewDragDrop::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) {
  QTreeView::selectionChanged(selected, deselected);
  // Also for changes by the program, so the list of rows matches Qt's selection in either case.
  NoteSelection();
  if (!updating && !appsup_IsBusy()) OnSelected();
}

void CTreeViewDragDrop::NoteSelection() {
  selection.clear();
  for (const QModelIndex &index : selectionModel()->selection().indexes()) selection.push_back(TreeModel::RowAt(index));
  // Qt lists the indexes by range, not from top to bottom. Derived views count on tree order.
  std::ranges::sort(selection, {}, &TreeRow::order);
}

void CTreeViewDragDrop::SelectRow(RowKey key) {
  // Gives a thing that was just added its row. The selection below happens outside the refresh, so
  // it reaches OnSelected like a choice by the user.
  Refresh();
  selectionModel()->setCurrentIndex(rows.IndexOf(rows.Find(key)), QItemSelectionModel::ClearAndSelect);
}

void CTreeViewDragDrop::ForgetSelection() {
  // Clears the caret as well, without telling OnSelected.
  const QScopedValueRollback notByUser(updating, true);
  selectionModel()->clear();
}

void CTreeViewDragDrop::TakeCommands(std::initializer_list<int> ids, const Action &run,
                                     const std::function<bool()> &enabled) {
  const auto onLiveRows = [this, run, enabled] {
    // A command can come while a refresh is still planned. The condition and the action must both
    // see the current rows, so the condition is tested again here.
    Refresh();
    if (!enabled || enabled()) run();
  };
  for (const int id : ids) commands[id] = {.id = id, .enabled = enabled, .run = onLiveRows};
}

const CommandDeclaration *CTreeViewDragDrop::FindCommand(int id) const {
  const auto found = commands.find(id);
  return found == commands.end() ? nullptr : &found->second;
}

bool CTreeViewDragDrop::edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) {
  // With several rows selected no editor opens.
  return MayChangePart() && selection.size() <= 1 && QTreeView::edit(index, trigger, event);
}

// Later, because Qt is still at the editor of the row.
void CTreeViewDragDrop::OnRenamed(RowKey key, const QString &name) {
  // The row may be replaced before this runs, so its key is kept and looked up again. A lost row,
  // a locked part or a refused name ends in a beep.
  QTimer::singleShot(0, this, [this, key, name] {
    Refresh();
    const TreeRow *row = rows.Find(key);
    if (!row || !MayChangePart() || !Rename(*row, ToRecordText(name))) appsup_Beep();
  });
}

bool CTreeViewDragDrop::Admit() {
  // While a computation runs, the rows are left alone and the caller drops its event.
  if (!appsup_IsBusy()) Refresh();
  return !appsup_IsBusy();
}

void CTreeViewDragDrop::keyPressEvent(QKeyEvent *event) {
  if (!Admit()) return;
  // Runs the command with its own condition and question. In an open name editor the key keeps its
  // usual meaning.
  if (event->key() == Qt::Key_Delete && state() != EditingState) return void(CMainFrame::Get().RouteCommand(kTreeCut));
  QTreeView::keyPressEvent(event);
}

void CTreeViewDragDrop::contextMenuEvent(QContextMenuEvent *event) {
  if (!Admit() || !Caret() || selection.empty()) return;
  if (const Menu menu = GetContextMenu(*Caret()); !menu.entries.empty()) {
    CMainFrame::Get().TrackPopup(menu, event->globalPos());
  }
}

void CTreeViewDragDrop::mouseDoubleClickEvent(QMouseEvent *event) {
  if (!Admit() || !MayChangePart() || event->button() != Qt::LeftButton) return;
  const QModelIndex index = indexAt(event->pos());
  // Handled as another press, so quick clicks on the arrow each count. Empty space ends here too,
  // because its rectangle contains no point.
  if (!visualRect(index).contains(event->pos())) return mousePressEvent(event);  // on its arrow
  // No editor opens from this, since DoubleClicked is not among the triggers set in the
  // constructor.
  QTreeView::edit(index, DoubleClicked, event);  // calls off the renaming that the first click may have planned
  if (const TreeRow &row = *TreeModel::RowAt(index); !OnDoubleClick(row)) setExpanded(index, !isExpanded(index));
}

// Dragging is our own: the rows never leave the tree, and it works without a window system.

void CTreeViewDragDrop::mousePressEvent(QMouseEvent *event) {
  drag.reset();
  // Remembers whether Qt saw the press, so that the release is not passed on without one.
  pressed = Admit();
  if (!pressed) return;
  const QModelIndex index = indexAt(event->pos());
  if (event->button() == Qt::LeftButton && visualRect(index).contains(event->pos())) {
    drag = Drag{TreeModel::RowAt(index)->Key(), event->pos(), event->pos()};
  }
  QTreeView::mousePressEvent(event);
}

void CTreeViewDragDrop::mouseMoveEvent(QMouseEvent *event) {
  if (!event->buttons()) return QTreeView::mouseMoveEvent(event);
  // A move with a button down does not go to Qt, which would otherwise select or drag by itself.
  if (!drag) return;
  drag->now = event->pos();
  // The distance is the sum of both directions: 6 across and 5 down make 11, which passes a limit
  // of 10.
  if (!drag->moving && (drag->now - drag->start).manhattanLength() > QApplication::startDragDistance()) {
    const TreeRow *row = rows.Find(drag->row);
    drag->moving = row && MayChangePart() && CanDragItem(*row);
  }
  if (!drag->moving) return;
  // Gives 1 near the lower edge, -1 near the upper one and 0 between, so each move of the mouse
  // there scrolls by one unit.
  const int edge = Em(0.5), beyond = (drag->now.y() > viewport()->height() - edge) - (drag->now.y() < edge);
  verticalScrollBar()->setValue(verticalScrollBar()->value() + beyond);
  // Outside the tree the cursor does not forbid, because a drop there offers to delete.
  const bool refused = rect().contains(drag->now) && !DropTarget(*drag);
  viewport()->setCursor(refused ? Qt::ForbiddenCursor : Qt::ClosedHandCursor);
  viewport()->update();
}

void CTreeViewDragDrop::mouseReleaseEvent(QMouseEvent *event) {
  // The drag is over before Drop can ask its question, so repainting meanwhile draws no line or
  // label.
  const std::optional<Drag> ended = std::exchange(drag, {});
  viewport()->unsetCursor();
  viewport()->update();
  if (!std::exchange(pressed, false) || !Admit()) return;
  if (!ended || !ended->moving) return QTreeView::mouseReleaseEvent(event);
  if (MayChangePart()) Drop(*ended);
}

bool CTreeViewDragDrop::CanDropItem(const TreeRow &dragged, const TreeRow &target) const {
  // Rows move among their siblings. The parent is a target too and means the place before the
  // first of them.
  return &target != &dragged && (target.parent == dragged.parent || &target == dragged.parent);
}

const TreeRow *CTreeViewDragDrop::DropTarget(const Drag &of) const {
  const TreeRow *dragged = rows.Find(of.row), *target = TreeModel::RowAt(indexAt(of.now));
  return dragged && target && rect().contains(of.now) && CanDropItem(*dragged, *target) ? target : nullptr;
}

void CTreeViewDragDrop::Drop(const Drag &dropped) {
  if (const TreeRow *target = DropTarget(dropped)) {
    const TreeRow &dragged = *rows.Find(dropped.row);
    OnItemMoved(dragged, target == dragged.parent ? nullptr : target);
    // By key, because the move may have replaced the row that dragged refers to.
    SelectRow(dropped.row);
  } else if (!rect().contains(dropped.now) && appsup_Ask({0, "Okay to delete?"})) {
    // The rows may have changed while the question was open, so the row is looked up anew.
    Refresh();
    if (const TreeRow *dragged = rows.Find(dropped.row)) OnDeleteItem(*dragged);
  }
}

// While dragging: a line below the row behind which it will land, and its name at the mouse.
void CTreeViewDragDrop::paintEvent(QPaintEvent *event) {
  QTreeView::paintEvent(event);
  const TreeRow *dragged = drag && drag->moving ? rows.Find(drag->row) : nullptr;
  if (!dragged) return;
  QPainter painter(viewport());
  if (const TreeRow *target = DropTarget(*drag)) {
    // For a drop on the parent the line lies below the parent's row, which is where the first
    // child begins.
    const QRect box = visualRect(rows.IndexOf(target));
    painter.fillRect(box.left(), box.bottom() - 1, box.width(), 2, kAccentColor);
  }
  const QRect label(drag->now + QPoint(Em(0.8), 0),
                    QSize(fontMetrics().horizontalAdvance(dragged->text) + Em(1), Em(1.3)));
  DrawPanel(painter, label, kHoverColor, kAccentColor);
  painter.drawText(label, Qt::AlignCenter, dragged->text);
}
