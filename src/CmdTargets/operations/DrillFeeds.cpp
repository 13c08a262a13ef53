#include "CmdTargets/operations/DrillFeeds.h"

#include <cmath>

#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

double FeedPerTurn(const MopFeedsSpeeds &feeds) {
  return feeds.spindleSpeed == 0 ? 0 : feeds.cutFeed / std::abs(feeds.spindleSpeed);
}

bool BreaksThinDrills(double feedPerTurn, double width, bool metric) {
  constexpr double kMostOfWidth = 0.05;
  return feedPerTurn > kMostOfWidth * width && feedPerTurn > (metric ? 0.12 : 0.005);
}

bool AreLeftByMill(const MopFeedsSpeeds &feeds, const std::vector<const MopRecord *> &earlier) {
  for (const MopRecord *op : earlier) {
    if (!op->feeds) continue;
    if (mop_GetCategory(*op) == MopCategory::Milling && op->feeds->id == feeds.id) return true;
    const bool isAlike = op->feeds->spindleSpeed == feeds.spindleSpeed && op->feeds->cutFeed == feeds.cutFeed;
    if (op->type == MopType::Drilling && isAlike) return false;
  }
  return false;
}

}  // namespace

void drillfeeds_Doubt(const MopRecord &drilling, const PartModel &part) {
  if (drilling.type != MopType::Drilling) return;
  const double perTurn = FeedPerTurn(*drilling.feeds), width = 2 * Tool_Record(*drilling.tool).radius;
  if (!BreaksThinDrills(perTurn, width, part.IsMetric())) return;
  if (!AreLeftByMill(*drilling.feeds, part.GetOperationsBefore(nullptr))) return;
  remarks_AddDoubt({0,
                    "The drill has the feed of a mill, and goes in by %1 a turn.  That breaks most drills as thin as "
                    "%2.  Set its feed in Load Feeds/Speeds first.",
                    {text_Format("%.2g", perTurn), text_Format("%.4g", width)}});
}
