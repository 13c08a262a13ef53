// The rows that more than one tree has.
#pragma once

#include "ui/browser/TreeModel.h"

class PartModel;
struct MopRecord;
struct ToolEntry;

// Opens the popup of the kinds of stock.
inline constexpr int kStockPopupCommand = 32817;

// With the icon of its command, marked when it is out of date.
TreeRow OperationRow(RowKind kind, MopRecord &op);
// Called by its kind.
TreeRow StockRow(const PartModel &part);
int IconOfTool(const ToolEntry *tool);

// The name, or where that is taken the first of name0, name1... that is free; cut so that it has `longest` characters
// at most.
std::string FreeName(const std::string &name, std::size_t longest,
                     const std::function<bool(const std::string &)> &taken);
