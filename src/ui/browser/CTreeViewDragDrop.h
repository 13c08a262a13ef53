// CTreeViewDragDrop: what the four trees of the browser share: selecting, renaming, dragging, the commands Cut, Copy
// and Paste, and keeping still during a computation.
//
// A tree only describes its rows as the document has them now (TreeModel.h), and changes the document, never a row.
// After a hint the base asks for the rows again, when the tree is next seen, and keeps what is expanded, the caret and
// the place. It also asks before the user's every action, so no row that an action gets points to something freed.
#pragma once

#include <QTimer>
#include <QTreeView>
#include <map>
#include <optional>
#include <set>
#include <unordered_set>

#include "CmdTargets/part/PartView.h"
#include "classlib/commands/Command.h"
#include "classlib/commands/menus.h"
#include "ui/browser/TreeModel.h"

class CLumDoc;

inline constexpr int kTreeCut = 57635, kTreeCopy = 57634, kTreePaste = 57637, kTreeRename = 32970, kTreeEdit = 32971,
                     kTreeDelete = 32972;
// Those of the Edit menu, with their keys.
inline constexpr int kEditCut = 33022, kEditCopy = 107, kEditPaste = 33023;

class CTreeViewDragDrop : public QTreeView, public CommandPane, protected PartView {
 public:
  ~CTreeViewDragDrop() override { setModel(nullptr); }

  // Brings rows and selection up to date now.
  void Refresh();
  const CommandDeclaration *FindCommand(int id) const override;

 protected:
  using Rows = std::vector<const TreeRow *>;
  using Things = std::unordered_set<const void *>;

  explicit CTreeViewDragDrop(CLumDoc &document);

  virtual TreeRows Describe() = 0;

  // The selection. A row stands for its thing in the document's selection when `Selects` says so.
  virtual bool Selects(const TreeRow &) const { return false; }
  virtual Things GetDocumentSelection() const { return {}; }
  virtual void OnSelected() {}  // by the user

  // False leaves it to the tree, which expands or collapses the row.
  virtual bool OnDoubleClick(const TreeRow &row) = 0;
  // Without entries there is none.
  virtual Menu GetContextMenu(const TreeRow &caret) const = 0;
  // In code page 1252. False refuses it, with a beep.
  virtual bool Rename(const TreeRow &, const std::string & /*name*/) { return false; }

  // Dragging. By default one row of the second level goes behind a sibling, or onto its parent to be the first.
  virtual bool CanDragItem(const TreeRow &row) const { return selection.size() == 1 && row.Level() == 1; }
  virtual bool CanDropItem(const TreeRow &dragged, const TreeRow &target) const;
  virtual void OnItemMoved(const TreeRow &, const TreeRow * /*after*/) {}
  // It was dropped outside the tree, and the user has said Yes.
  virtual void OnDeleteItem(const TreeRow &) {}

  // Takes these commands while it has the focus. The Delete key is kTreeCut.
  void TakeCommands(std::initializer_list<int> ids, const Action &run, const std::function<bool()> &enabled = {});

  // Null for none. The rows stay good until the next Refresh.
  const TreeRow *Caret() const { return TreeModel::RowAt(currentIndex()); }
  bool IsCaretOn(RowKind kind) const { return Caret() && Caret()->kind == kind; }
  // From the top.
  const Rows &Selection() const { return selection; }
  bool IsOnlySelected(RowKind kind) const { return selection.size() == 1 && selection.front()->kind == kind; }
  template <class Thing>
  std::vector<Thing *> SelectedThings(RowKind kind) const {
    std::vector<Thing *> things;
    for (const TreeRow *row : selection) {
      if (row->kind == kind) things.push_back(static_cast<Thing *>(row->thing));
    }
    return things;
  }
  // As a click on it would, after a Refresh.
  void SelectRow(RowKey key);
  // Without telling the document.
  void ForgetSelection();

  void OnUpdate(const Update &update) override;
  void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;

  CLumDoc &doc;

 private:
  struct Drag {
    RowKey row;
    QPoint start, now;
    bool moving = false;
  };

  void ReplaceRows(TreeRows described);
  void FollowDocumentSelection();
  void ShowSelection(const Rows &chosen);
  void NoteSelection();
  void OnRenamed(RowKey key, const QString &name);
  void Drop(const Drag &dropped);
  const TreeRow *DropTarget(const Drag &of) const;
  bool Admit();

  bool edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) override;
  void showEvent(QShowEvent *event) override;
  void paintEvent(QPaintEvent *event) override;
  void keyPressEvent(QKeyEvent *event) override;
  void mousePressEvent(QMouseEvent *event) override;
  void mouseMoveEvent(QMouseEvent *event) override;
  void mouseReleaseEvent(QMouseEvent *event) override;
  void mouseDoubleClickEvent(QMouseEvent *event) override;
  void contextMenuEvent(QContextMenuEvent *event) override;

  TreeModel rows;
  Rows selection;
  std::map<int, CommandDeclaration> commands;
  std::optional<Drag> drag;  // from the press on a row to the release
  QTimer refreshSoon;
  bool updating = false, pressed = false;
};
