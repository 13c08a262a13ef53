// CStockView: the tree for simulating: the stock, and the operations that cut it, marked once they are simulated.
#pragma once

#include "ui/browser/CMopsView.h"

class CStockView : public OperationTree {
 public:
  explicit CStockView(CLumDoc &document);

 private:
  TreeRows Describe() override;
  Things GetDocumentSelection() const override;
  bool OnDoubleClick(const TreeRow &row) override;
  Menu GetContextMenu(const TreeRow &caret) const override;
  bool CanDragItem(const TreeRow &) const override { return false; }

  void OnSelected() override;
  void ShowUncutStock();
  void OnCut();
};
