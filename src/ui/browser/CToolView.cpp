/*
 * Lists the document's tools with their users and lets the user edit, rename, cut, copy and paste
 * them. The selection stays in this tree and is not passed to the document. Tools are owned either
 * by the document's list or by the buffer: a cut moves them out of the list, a copy puts a
 * duplicate into the buffer, and a paste moves the buffer's content back. Changes to the list or a
 * name end in an update to the views, which also brings this tree up to date.
 */
#include "ui/browser/CToolView.h"

#include <unordered_map>

#include "cfiles/toolpath/cls.h"
#include "classlib/recordtext.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/setup/setup.h"
#include "ui/browser/rows.h"

namespace {

// For tool rows only; a user's row is made from an operation, so callers check the kind first.
ToolEntry &ToolOf(const TreeRow &row) { return *static_cast<ToolEntry *>(row.thing); }

}  // namespace

CToolView::CToolView(CLumDoc &document) : CTreeViewDragDrop(document) {
  const auto oneTool = [this] { return IsOnlySelected(RowKind::Tool); };
  const auto selected = [this]() -> ToolEntry & { return ToolOf(*Selection().front()); };
  TakeCommands(
      {kTreeEdit}, [=, this] { Edit(selected()); }, oneTool);
  const auto anySelected = [this] { return !Selection().empty(); };
  const auto okay = [this] { return !IsOnlySelected(RowKind::Tools) || appsup_Ask({0, "Okay to delete?"}); };
  TakeCommands(
      {kTreeCut},
      [=, this] {
        if (okay()) OnCut();
      },
      anySelected);
  TakeCommands(
      {kEditCut}, [this] { OnCut(); }, anySelected);
  TakeCommands(
      {kTreeCopy, kEditCopy},
      [=, this] {
        // The copy replaces what was cut or copied before.
        buffer.clear();
        buffer.push_back(Tool_Copy(selected()));
      },
      oneTool);
  TakeCommands(
      {kTreePaste, kEditPaste}, [this] { OnPaste(); }, [this] { return !buffer.empty(); });
  // The folded row becomes current, so the caret does not stay on a user's row that is now hidden.
  connect(this, &QTreeView::collapsed, this, [this](const QModelIndex &index) { setCurrentIndex(index); });
}

TreeRows CToolView::Describe() {
  std::unordered_map<const ToolEntry *, TreeRows> users;
  // Operations without a tool gather under the null key, which no tool row asks for, and so do not
  // appear.
  for (const Owned<MopRecord> &op : doc.GetOperationRing()) users[op->tool].push_back(OperationRow(RowKind::User, *op));
  TreeRows top{{.kind = RowKind::Tools, .text = NumberedText(62111, "Tools"), .icon = kIconTools, .open = true}};
  for (ToolEntry &tool : doc.tools) {
    top.front().children.push_back({.kind = RowKind::Tool,
                                    .thing = &tool,
                                    .text = FromRecordText(Tool_Record(tool).name),
                                    .icon = IconOfTool(&tool),
                                    .renamable = true,
                                    .children = std::move(users[&tool])});
  }
  return top;
}

void CToolView::OnSelected() {
  if (IsOnlySelected(RowKind::Tool)) CMainFrame::Get().SetStatusMessage(Selection().front()->text);
}

bool CToolView::OnDoubleClick(const TreeRow &row) {
  if (row.kind != RowKind::Tool) return false;
  Edit(ToolOf(row));
  return true;
}

void CToolView::Edit(ToolEntry &tool) {
  doc.currentTool = &tool;
  EditTools();
}

Menu CToolView::GetContextMenu(const TreeRow &caret) const {
  const std::size_t count = SelectedThings<ToolEntry>(RowKind::Tool).size();
  // A caret on a user's row, or on the heading while one tool is selected, falls through to the
  // empty menu below.
  if (count > 1 || (count == 0 && caret.kind == RowKind::Tools)) {
    return {"", {{32946, "Information"}, kSeparator, {kTreeCut, "Delete All"}}};
  }
  if (caret.kind != RowKind::Tool) return {};
  return {"",
          {{kTreeEdit, "Edit"},
           {kTreeRename, "Rename"},
           kSeparator,
           {kTreeCut, "Cut"},
           {kTreeCopy, "Copy"},
           {kTreePaste, "Paste"}}};
}

bool CToolView::IsNameTaken(const std::string &name) const {
  // The comparison is exact and includes the tool that is being renamed, so its unchanged name is
  // refused as well.
  return std::ranges::any_of(doc.tools, [&](const ToolEntry &tool) { return Tool_Record(tool).name == name; });
}

bool CToolView::Rename(const TreeRow &row, const std::string &name) {
  if (name.empty() || IsNameTaken(name)) return false;
  ToolEntry &tool = ToolOf(row);
  Tool_Record(tool).name = name;
  // Toolpaths that use the tool get their cutter renewed before the views hear of the change.
  for (const Owned<MopRecord> &op : doc.GetOperationRing()) {
    if (op->tool == &tool && op->toolpath) cls_UpdateCutterFromTool({}, &tool, *op->toolpath);
  }
  doc.UpdateAllViews(HintToolsEdited);
  return true;
}

void CToolView::OnDeleteItem(const TreeRow &row) { Remove({&ToolOf(row)}); }

void CToolView::OnCut() {
  // The heading alone stands for the whole list. Otherwise selected users are passed over.
  if (!IsOnlySelected(RowKind::Tools)) return Remove(SelectedThings<ToolEntry>(RowKind::Tool));
  std::vector<ToolEntry *> all;
  for (ToolEntry &tool : doc.tools) all.push_back(&tool);
  Remove(all);
}

// Everyone lets go of a tool before it is freed.
void CToolView::Remove(const std::vector<ToolEntry *> &tools) {
  std::vector<Owned<ToolEntry>> removed;
  for (ToolEntry *tool : tools) {
    if (doc.IsToolUsed(tool)) continue;
    if (doc.currentTool == tool) doc.currentTool = nullptr;
    // From here on the local list owns the tool, which stays alive until the views have been told.
    removed.push_back(bslist_Remove(tool, doc.tools));
  }
  if (!removed.empty()) {
    doc.UpdateAllViews(HintToolListChanged);
  }
  // Counted before the move below empties the list. If one of three tools is in use, two go to the
  // buffer and the message appears. An empty choice counts as done, and the buffer keeps its
  // content.
  const bool allGone = removed.size() == tools.size();
  if (!removed.empty()) buffer = std::move(removed);
  if (allGone) return;
  appsup_ShowMessage({62033, "Object(s) are used in Machining Operation(s)! Cannot proceed further."});
}

void CToolView::OnPaste() {
  // Behind the tool at the caret, at the front for the heading, and otherwise behind the last
  // tool. Null stands for the front.
  ToolEntry *pasted = IsCaretOn(RowKind::Tool)    ? &ToolOf(*Caret())
                      : IsCaretOn(RowKind::Tools) ? nullptr
                                                  : bslist_GetLast(doc.tools);
  // Takes the content out of the buffer, so a tool can be pasted once per cut or copy.
  for (Owned<ToolEntry> &tool : std::exchange(buffer, {})) {
    std::string &name = Tool_Record(*tool).name;
    // The tool is not in the list yet, so its own name does not block it, while tools pasted just
    // before it do count.
    name = FreeName(name, kToolNameBytes - 1, [this](auto &tried) { return IsNameTaken(tried); });
    // The address is taken before the move leaves the owner empty.
    ToolEntry *next = tool.get();
    if (pasted) {
      bslist_InsertAfter(std::move(tool), *pasted);
    } else {
      bslist_Prepend(std::move(tool), doc.tools);
    }
    // The next tool goes behind this one, which keeps their order: X and Y pasted at the front
    // give X, Y.
    pasted = next;
  }
  doc.UpdateAllViews(HintToolListChanged);
  SelectRow({RowKind::Tool, pasted});
}
