// CGeomView: the tree of the part's surfaces, of its curves with the operations that use them, and of the stock. Its
// selection is the database's, and so the 3D view's.
#pragma once

#include "objects/MObjectList.h"
#include "ui/browser/CTreeViewDragDrop.h"

class CGeomView : public CTreeViewDragDrop {
 public:
  explicit CGeomView(CLumDoc &document);

 private:
  TreeRows Describe() override;
  bool Selects(const TreeRow &row) const override { return row.kind == RowKind::Surface || row.kind == RowKind::Curve; }
  Things GetDocumentSelection() const override;
  void OnSelected() override;
  bool OnDoubleClick(const TreeRow &row) override;
  Menu GetContextMenu(const TreeRow &caret) const override;
  bool Rename(const TreeRow &row, const std::string &name) override;
  bool CanDragItem(const TreeRow &row) const override { return Selects(row); }
  void OnItemMoved(const TreeRow &row, const TreeRow *after) override;
  void OnUpdate(const Update &update) override;

  TreeRows ObjectRows(RowKind kind, const MObjectList &objects, const QString &nameless) const;
  void OnCut();

  // What the user has dragged behind what, or to the top. Only the tree has this order.
  std::vector<std::pair<void *, void *>> moves;
};
