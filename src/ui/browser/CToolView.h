// CToolView: the tree of the part's tools, each with the operations that use it. A tool in use is never removed.
#pragma once

#include "cfiles/toolpath/tools/Tool.h"
#include "ui/browser/CTreeViewDragDrop.h"

class CToolView : public CTreeViewDragDrop {
 public:
  explicit CToolView(CLumDoc &document);

 private:
  TreeRows Describe() override;
  void OnSelected() override;
  bool OnDoubleClick(const TreeRow &row) override;
  Menu GetContextMenu(const TreeRow &caret) const override;
  bool Rename(const TreeRow &row, const std::string &name) override;
  bool CanDropItem(const TreeRow &, const TreeRow &) const override { return false; }
  void OnDeleteItem(const TreeRow &row) override;

  void Edit(ToolEntry &tool);
  void OnCut();
  void OnPaste();
  // Those that could go stay in the buffer.
  void Remove(const std::vector<ToolEntry *> &tools);
  bool IsNameTaken(const std::string &name) const;

  std::vector<Owned<ToolEntry>> buffer;
};
