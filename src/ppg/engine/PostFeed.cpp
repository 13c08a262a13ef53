#include "ppg/engine/PostFeed.h"

#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"

namespace {

using enum PostSlot;

double RoundFeed(const PostDefinition &d, double feed) {
  return postmath_RoundToDecimals(feed, d.FEEDRATE_NumOfDecimalPlaces);
}

// The unit word counts, whatever the lengths are in: a statement that was put in by hand may name the other unit.
double InUnitsOfLengths(const PostRun &run, double feed, std::string_view units) {
  if (run.file.unitCode == kPostInchUnit && units.starts_with("MMP")) return feed / kMillimetresPerInch;
  if (run.file.unitCode == kPostMillimetreUnit && units.starts_with("IP")) return feed * kMillimetresPerInch;
  return feed;
}

double LimitedWithRemark(PostRun &run, const char *what, double feed) {
  const double limited = post_LimitedFeed(run.definition, feed);
  if (limited != feed) run.Remark(text_Format("%s Value %f -> %f", what, feed, limited));
  return limited;
}

// Gives whether the feed has to be written.
bool SetFeeds(PostRun &run, double feed, double zFeed) {
  const PostDefinition &d = run.definition;
  const auto differs = [&](PostSlot slot, double value) {
    return postmath_Differ(value, run.Real(slot), d.FEEDRATE_NumOfDecimalPlaces);
  };
  const bool changed =
      !run.file.feed || !d.GENERAL_ModalFeedrate || differs(Feedrate, feed) || differs(Zfeedrate, zFeed);
  if (changed) run.MarkChanged(FeedrateBlk);
  run.file.feed = feed;
  run.SetNumber(Feedrate, feed, PpgTabUtil_FeedFormat(d));
  run.SetNumber(Zfeedrate, zFeed, PpgTabUtil_FeedFormat(d));
  return changed;
}

void SetRotaryFeed(PostRun &run, double feed) {
  const PostDefinition &d = run.definition;
  const double scaled = run.UnitScale() * d.FEEDRATE_FeedScaleFactor * feed;
  const double rounded = postmath_RoundToDecimals(scaled, d.FEEDRATE_FeedNumOfDecimalPlaces);
  run.SetNumber(RotationFeedvalue, LimitedWithRemark(run, "Angular Feedrate", rounded), PpgTabUtil_RotaryFeedFormat(d));
  run.MarkChanged(RotationFeedvalue);
}

void SetUnitsCode(PostRun &run, std::string_view units) {
  const bool perTurn = units == "MMPR" || units == "IPR";
  run.SetText(FeedrateUnitsCode,
              perTurn ? run.definition.FEEDRATE_UnitsPerRevolution : run.definition.FEEDRATE_UnitsPerMinute);
}

}  // namespace

double post_ScaledFeed(const PostRun &run, double feed) {
  return RoundFeed(run.definition, run.UnitScale() * run.definition.FEEDRATE_ScaleFactor * feed);
}

double post_LimitedFeed(const PostDefinition &d, double feed) {
  return postmath_Limited(feed, d.FEEDRATE_LowValue, d.FEEDRATE_HighValue);
}

bool post_SetFeedrate(PostRun &run, const PostClFeedrate &feedrate) {
  const PostDefinition &d = run.definition;
  bs_IsEqual(feedrate.feed, -1) ? run.SetMotion(Rapid) : run.ResumeMotion();
  const double given = InUnitsOfLengths(run, feedrate.feed, feedrate.units);
  const double wanted = post_ScaledFeed(run, given), feed = LimitedWithRemark(run, "Feedrate", wanted);
  if (feed != wanted) run.CountWarning();
  const double zFeed = LimitedWithRemark(run, "ZFeedrate", RoundFeed(d, feed * d.FEEDRATE_ZScaleFactor));
  SetRotaryFeed(run, given);
  SetUnitsCode(run, feedrate.units);
  return SetFeeds(run, feed, zFeed);
}

void post_SetRapidFeed(PostRun &run) {
  const PostDefinition &d = run.definition;
  const double feed = RoundFeed(d, d.FEEDRATE_HighValue);
  SetFeeds(run, feed, RoundFeed(d, feed * d.FEEDRATE_ZScaleFactor));
}

void post_SetFeedClass(PostRun &run, const PostClFeedClass &feedClass) {
  constexpr PostSlot kSlots[] = {PlungeFeed, ApproachFeed, EngageFeed, CutFeed, RetractFeed, DepartFeed, RapidFeed};
  const double feed =
      post_LimitedFeed(run.definition, post_ScaledFeed(run, InUnitsOfLengths(run, feedClass.feed, feedClass.units)));
  run.SetNumber(kSlots[feedClass.motionClass - 1], feed, PpgTabUtil_FeedFormat(run.definition));
  SetUnitsCode(run, feedClass.units);
}

void post_InitRotationFeed(PostRun &run) {
  run.SetNumber(RotationFeedvalue, run.definition.FEEDRATE_LowValue, PpgTabUtil_RotaryFeedFormat(run.definition));
}
