// CMopsView: the tree of the machine's set-up and of the operations in machining order, each with its parts.
#pragma once

#include "ui/browser/CTreeViewDragDrop.h"
#include "ui/browser/OperationBuffer.h"

// The selection of a tree of operations is the document's; a part of an operation stands for the operation.
class OperationTree : public CTreeViewDragDrop {
 protected:
  using CTreeViewDragDrop::CTreeViewDragDrop;

  bool Selects(const TreeRow &row) const override { return row.thing != nullptr; }
  Things GetDocumentSelection() const override;
  void OnSelected() override;
};

class CMopsView : public OperationTree {
 public:
  explicit CMopsView(CLumDoc &document);

  Action showStockTab;

 private:
  TreeRows Describe() override;
  bool OnDoubleClick(const TreeRow &row) override;
  Menu GetContextMenu(const TreeRow &caret) const override;
  bool Rename(const TreeRow &row, const std::string &name) override;
  void OnItemMoved(const TreeRow &row, const TreeRow *after) override;
  void OnDeleteItem(const TreeRow &row) override;
  void OnUpdate(const Update &update) override;
  void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;

  void Delete(const std::vector<MopRecord *> &operations);
  void OnCut();
  void OnCopy();
  void OnPaste();
  void ChooseTool(MopRecord &op);
  void FollowEditedTools();

  OperationBuffer buffer;
  const MopRecord *newest = nullptr;  // comes expanded; only compared
};
