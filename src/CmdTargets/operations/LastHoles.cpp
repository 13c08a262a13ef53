#include "CmdTargets/operations/LastHoles.h"

#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"

namespace {

double DepthOf(const MopRecord *drilling) { return drilling->hole->drillDepth; }

// Whether the operation drills to its typed depth. The depth of a countersink follows from its width.
bool DrillsToItsDepth(const MopRecord &op) {
  return op.type == MopType::Drilling && op.hole->drillCycle != ClsCycleSubType::Countersink;
}

// The newest first.
std::vector<const MopRecord *> DrillingsBeforeNew(const PartModel &part) {
  std::vector<const MopRecord *> drillings = part.GetOperationsBefore(nullptr);
  std::erase_if(drillings, [](const MopRecord *op) { return !DrillsToItsDepth(*op); });
  std::ranges::reverse(drillings);
  return drillings;
}

// Whether another drill has made holes of this depth since `last`, and earlier made holes as deep as those of `last`.
// Then the user means the depth, and is going on to deeper holes with the same drills.
bool GoesOnDeeper(const std::vector<const MopRecord *> &drillings, const MopRecord *last, double depth) {
  const auto end = std::ranges::find(drillings, last);
  const auto deeper = std::ranges::find(drillings.begin(), end, depth, DepthOf);
  return deeper != end && std::any_of(deeper, drillings.end(), [&](const MopRecord *op) {
           return op->tool == (*deeper)->tool && DepthOf(op) == DepthOf(last);
         });
}

}  // namespace

void lastholes_DoubtDepth(const MopRecord &record, const PartModel &part) {
  if (!DrillsToItsDepth(record)) return;
  const double depth = DepthOf(&record);
  const LastDrilling proposed = part.setup.sheets.DrillingWith(*record.tool, part.GetUnitMode());
  if (depth != proposed.hole.drillDepth) return;
  const std::vector<const MopRecord *> drillings = DrillingsBeforeNew(part);
  const auto last = std::ranges::find(drillings, record.tool, &MopRecord::tool);
  if (last == drillings.end() || depth <= DepthOf(*last) || GoesOnDeeper(drillings, *last, depth)) return;
  remarks_AddDoubt({0,
                    "The holes will be %1 deep, like the last ones.  The last holes with this tool were only %2 deep.",
                    {text_Format("%.6g", depth), text_Format("%.6g", DepthOf(*last))}});
}
