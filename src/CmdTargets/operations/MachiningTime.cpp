/*
 * Estimates the minutes that an operation's toolpath takes at its feeds, and gives 0 if the
 * estimate fails.
 */
#include "CmdTargets/operations/MachiningTime.h"

#include "cfiles/machining/mop.h"
#include "cfiles/toolpath/clsmeasure.h"

double MachiningMinutes(const MopRecord &op, bool metric) {
  // The part doesn't know how fast rapid moves are.
  constexpr double kRapidPerCutFeed = 3;
  const MopFeedsSpeeds &feeds = *op.feeds;
  // At a cut feed of 200, rapid transfers count as 600; otherwise the operation's own transfer
  // feed is used.
  const double transfer = feeds.transferAtRapid ? kRapidPerCutFeed * feeds.cutFeed : feeds.transferFeed;
  const ClsTimeFeeds speeds{
      .cut = feeds.cutFeed, .engage = feeds.engageFeed, .transfer = transfer, .retract = feeds.engageFeed};
  double minutes = 0;
  return cls_EstimateMachiningTime(metric, speeds, *op.toolpath, minutes) == Status::Ok ? minutes : 0;
}
