#include "ppg/engine/PostInverseTime.h"

#include <algorithm>
#include <cmath>

#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostFeed.h"

namespace {

using enum PostSlot;

// Whether the feed of a turning move can be written as inverse time. Lines with another feed word than the rotary one
// would show a feed by the minute.
bool IsTimed(PostRun &run) {
  const PostDefinition &d = run.definition;
  const bool hasCodes = !d.FEEDRATE_InverseTime.empty() && !d.FEEDRATE_UnitsPerMinute.empty();
  return hasCodes && run.MotionIs(Linear) && run.file.feed &&
         ppg_Mentions(d.GENERALMOTION_LinearBlock, run[RotationFeedvalue].name);
}

// At least one in the last digit, for 0 would stop the machine.
double TimesInAMinute(const PostRun &run, double travel) {
  const PostDefinition &d = run.definition;
  const double least = std::pow(0.1, d.FEEDRATE_FeedNumOfDecimalPlaces);
  const double times = *run.file.feed / d.FEEDRATE_ScaleFactor / (run.UnitScale() * travel);
  return postmath_RoundToDecimals(std::clamp(times, least, std::max(least, d.FEEDRATE_HighValue)),
                                  d.FEEDRATE_FeedNumOfDecimalPlaces);
}

}  // namespace

void post_WriteTimedMove(PostRun &run, const PostToolAxisMove &move, const std::function<void()> &write) {
  if (!IsTimed(run)) return write();
  if (!std::exchange(run.inverseTime, true))
    post_WriteBlock(run, run.definition.FEEDRATE_InverseTime, PostWriteMode::NumberedWhole);
  const double perMinute = run.Real(RotationFeedvalue);
  post_SetRotaryFeed(run, TimesInAMinute(run, move.travel));
  write();
  post_SetRotaryFeed(run, perMinute);
}

void post_EndInverseTime(PostRun &run) {
  if (!std::exchange(run.inverseTime, false)) return;
  post_WriteBlock(run, run.definition.FEEDRATE_UnitsPerMinute, PostWriteMode::NumberedWhole);
  run.MarkChanged(FeedrateBlk);
  run.MarkChanged(RotationFeedvalue);
}
