#include "CmdTargets/operations/DrillFeeds.h"

#include <cmath>

#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

double FeedPerTurn(const MopFeedsSpeeds &feeds) {
  return feeds.spindleSpeed == 0 ? 0 : feeds.cutFeed / std::abs(feeds.spindleSpeed);
}

// Whether a drill may break at this feed. Reamers stand it, and center drills have a tip of their own.
bool BreaksDrill(double feedPerTurn, const ToolEntry &tool, bool metric) {
  constexpr double kMostOfWidth = 0.05;
  const double width = 2 * Tool_Record(tool).radius;
  return tool.drill && tool.drill->kind == DrillToolKind::Drill && feedPerTurn > kMostOfWidth * width &&
         feedPerTurn > (metric ? 0.12 : 0.005);
}

// Whether the feeds were left from a milling, perhaps by way of a wider drill. They are meant if an earlier drilling
// had them before the milling, or kept them after a question about them.
bool AreLeftByMill(const MopFeedsSpeeds &feeds, const PartModel &part) {
  bool isMilled = false;
  for (const MopRecord *op : part.GetOperationsBefore(nullptr)) {
    if (!op->feeds || op->feeds->spindleSpeed != feeds.spindleSpeed || op->feeds->cutFeed != feeds.cutFeed) continue;
    isMilled |= mop_GetCategory(*op) == MopCategory::Milling;
    const bool isDrilled = op->type == MopType::Drilling && op->tool;
    if (isDrilled && (!isMilled || BreaksDrill(FeedPerTurn(feeds), *op->tool, part.IsMetric()))) return false;
    if (isMilled && op->feeds->id == feeds.id) return true;
  }
  return false;
}

}  // namespace

void drillfeeds_Doubt(const MopRecord &drilling, const PartModel &part) {
  if (drilling.type != MopType::Drilling) return;
  const double perTurn = FeedPerTurn(*drilling.feeds);
  if (!BreaksDrill(perTurn, *drilling.tool, part.IsMetric()) || !AreLeftByMill(*drilling.feeds, part)) return;
  remarks_AddDoubt({0,
                    "The drill has the feed of a mill, and goes in by %1 per turn.  That breaks most drills that are "
                    "only %2 thick.  Set the feed of the drill in Load Feeds/Speeds first.",
                    {text_Format("%.2g", perTurn), text_Format("%.4g", 2 * Tool_Record(*drilling.tool).radius)}});
}
