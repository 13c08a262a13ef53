/*
 * Builds the rows for operations and stock, and picks icons and free names for the trees. The rows
 * are snapshots: they copy text, icon and mark, so a change in the part shows only when they are
 * built again.
 */
#include "ui/browser/rows.h"

#include "CmdTargets/operations/MopMan.h"
#include "classlib/Language.h"
#include "classlib/recordtext.h"

namespace {

QString NameOf(const StockRecord &stock) {
  switch (stock.kind) {
    case StockKind::Box: return NumberedText(62174, "Box Stock");
    case StockKind::PartBox: return NumberedText(62175, "Part Box Stock");
    case StockKind::ToolpathBox: return NumberedText(62177, "Toolpath Box Stock");
    case StockKind::PartOffset: return NumberedText(62176, "Part Offset Stock");
    case StockKind::Regions: return NumberedText(62178, "Regions Stock");
    case StockKind::Cylinder: return NumberedText(62289, "Cylinder Stock");
    case StockKind::PartCylinder: return NumberedText(62290, "Part Cylinder Stock");
    // The other kinds are called by their mesh, unless there is none or it has no name.
    default: return stock.mesh && !stock.mesh->name.empty() ? FromRecordText(stock.mesh->name) : tr("Imported Stock");
  }
}

int IconOfMill(MillToolShape shape) {
  switch (shape) {
    case MillToolShape::Ball: return kIconBallMill;
    case MillToolShape::Flat: return kIconFlatMill;
    case MillToolShape::CornerRadius: return kIconBullMill;
    case MillToolShape::Thread: return kIconThreadMill;
    case MillToolShape::Face: return kIconFaceMill;
    case MillToolShape::Dovetail: return kIconDovetailMill;
    case MillToolShape::Lollipop: return kIconLollipopMill;
    case MillToolShape::UserDefined: return kIconUserMill;
    default: return kIconTaperMill;
  }
}

int IconOfDrill(DrillToolKind kind) {
  switch (kind) {
    case DrillToolKind::Tap: return kIconTap;
    case DrillToolKind::Bore: return kIconBore;
    case DrillToolKind::ReverseBore: return kIconReverseBore;
    case DrillToolKind::CenterDrill: return kIconCenterDrill;
    case DrillToolKind::Reamer: return kIconReamer;
    default: return kIconDrill;
  }
}

}  // namespace

// The row keeps the address of `op` as its thing, and with `kind` it forms the key; so the same
// operation can appear under several kinds without their keys being equal.
TreeRow OperationRow(RowKind kind, MopRecord &op) {
  return {.kind = kind,
          .thing = &op,
          .text = FromRecordText(op.name),
          .icon = mopman_GetCommandId(op.type),
          .mark = mop_GetOutdatedParts(op) != 0 ? IconMark::Outdated : IconMark::None};
}

// `thing` stays null with or without a stock, so the key is the same and the row is known again
// when the stock is replaced.
TreeRow StockRow(const PartModel &part) {
  const StockRecord *stock = part.GetStock();
  if (!stock) return {.kind = RowKind::Stock, .text = NumberedText(62179, "Stock"), .icon = kIconNoStock};
  return {.kind = RowKind::Stock, .text = NameOf(*stock), .icon = stock->current ? kIconStock : kIconCutStock};
}

int IconOfTool(const ToolEntry *tool) {
  if (!tool) return kIconTools;
  // An entry without a mill must have a drill, which is read unchecked.
  return tool->mill ? IconOfMill(tool->mill->shape) : IconOfDrill(tool->drill->kind);
}

std::string FreeName(const std::string &name, std::size_t longest,
                     const std::function<bool(const std::string &)> &taken) {
  std::string tried = name;
  // The digits replace the end of the name where there is no room behind it. With `longest` 5 and
  // DRILL taken, it tries DRIL0 to DRIL9, then DRI10. `longest` must not be less than the number
  // of digits, or the subtraction wraps round.
  for (int counter = 0; taken(tried); ++counter) {
    const std::string digits = std::to_string(counter);
    tried = name.substr(0, longest - digits.size()) + digits;
  }
  return tried;
}
