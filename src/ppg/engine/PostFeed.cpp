/*
 * Turns the feeds of the CL program into the words that the output shows. A feed goes through
 * Scaled, which handles units and the share of the speed, then through a factor of the definition
 * and rounding, and last through the limits. SetFeedrate derives the main, Z and rotary feeds from
 * one FEDRAT; SetClassFeed fills one slot for a kind of motion. `run.file.fedrat` and
 * `run.file.classFeeds` keep the feeds as programmed, so that post_SetFeedsAgain can work them out
 * anew, while `run.file.feed` holds the result for the output.
 */
#include "ppg/engine/PostFeed.h"

#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"

namespace {

using enum PostSlot;

double RoundFeed(const PostDefinition &d, double feed) {
  return postmath_RoundToDecimals(feed, d.FEEDRATE_NumOfDecimalPlaces);
}

// Other units count as by the minute, and so does an empty text.
bool IsPerTurn(std::string_view units) { return units == "MMPR" || units == "IPR"; }

// The feed in the unit of the lengths. Its own unit word counts: a statement that was put in by hand may name the other
// unit.
double InUnitsOfLengths(const PostRun &run, double feed, std::string_view units) {
  // MMP fits both MMPM and MMPR, as IP does IPM and IPR. In an inch program 254 MMPM becomes 10.
  // Empty units match neither and leave the number as it is.
  if (run.file.unitCode == kPostInchUnit && units.starts_with("MMP")) return feed / kMillimetresPerInch;
  if (run.file.unitCode == kPostMillimetreUnit && units.starts_with("IP")) return feed * kMillimetresPerInch;
  return feed;
}

// The feed as the output has it, before rounding and limits.
double Scaled(const PostRun &run, double feed, std::string_view units) {
  // A feed per turn follows the spindle by itself, so the share is for feeds by the minute: at a
  // share of 0.5, 200 MMPM becomes 100, but 0.2 MMPR stays. A negative feed is the mark of a rapid
  // move and no speed to be reduced.
  const double share = IsPerTurn(units) || feed < 0 ? 1 : run.file.speedShare;
  return run.UnitScale() * share * InUnitsOfLengths(run, feed, units);
}

// Leaves a remark but counts no warning; SetFeedrate does that for the main feed alone.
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
  // Has to be found before the slots are set below, for they still hold the last feeds. Without a
  // modal feed, or before the first one, the feed is due even if the numbers agree.
  const bool changed =
      !run.file.feed || !d.GENERAL_ModalFeedrate || differs(Feedrate, feed) || differs(Zfeedrate, zFeed);
  if (changed) run.MarkChanged(FeedrateBlk);
  run.file.feed = feed;
  run.SetNumber(Feedrate, feed, PpgTabUtil_FeedFormat(d));
  run.SetNumber(Zfeedrate, zFeed, PpgTabUtil_FeedFormat(d));
  return changed;
}

// Starts from the feed before FEEDRATE_ScaleFactor, since the rotary word has a factor and
// decimals of its own. The limits are the same ones.
void SetRotaryFeed(PostRun &run, double feed) {
  const PostDefinition &d = run.definition;
  const double rounded = postmath_RoundToDecimals(d.FEEDRATE_FeedScaleFactor * feed, d.FEEDRATE_FeedNumOfDecimalPlaces);
  post_SetRotaryFeed(run, LimitedWithRemark(run, "Angular Feedrate", rounded));
}

void SetUnitsCode(PostRun &run, std::string_view units) {
  const PostDefinition &d = run.definition;
  run.SetText(FeedrateUnitsCode, IsPerTurn(units) ? d.FEEDRATE_UnitsPerRevolution : d.FEEDRATE_UnitsPerMinute);
}

bool IsRapid(const PostClFeedrate &feedrate) { return bs_IsEqual(feedrate.feed, -1); }

bool SetFeedrate(PostRun &run, const PostClFeedrate &feedrate) {
  const PostDefinition &d = run.definition;
  const double given = Scaled(run, feedrate.feed, feedrate.units);
  const double wanted = RoundFeed(d, d.FEEDRATE_ScaleFactor * given), feed = LimitedWithRemark(run, "Feedrate", wanted);
  if (feed != wanted) run.CountWarning();
  // The -1 of a rapid move isn't a feed that somebody asked for, so the user gets no note about
  // it.
  if (!IsRapid(feedrate)) post_NoteLimit(run, "feed", wanted, feed);
  // Built on the limited feed: if 100 is cut to 80 and the Z factor is 0.5, Z gets 40, not 50. The
  // limits then apply once more, as the factor may lead out of them.
  const double zFeed = LimitedWithRemark(run, "ZFeedrate", RoundFeed(d, feed * d.FEEDRATE_ZScaleFactor));
  SetRotaryFeed(run, given);
  SetUnitsCode(run, feedrate.units);
  return SetFeeds(run, feed, zFeed);
}

void SetClassFeed(PostRun &run, const PostClFeedClass &feedClass) {
  constexpr PostSlot kSlots[] = {PlungeFeed, ApproachFeed, EngageFeed, CutFeed, RetractFeed, DepartFeed, RapidFeed};
  const PostDefinition &d = run.definition;
  const double wanted = RoundFeed(d, d.FEEDRATE_ScaleFactor * Scaled(run, feedClass.feed, feedClass.units));
  // The class must be 1 to 7, for it picks the slot: 1 is PlungeFeed, 7 is RapidFeed. A limit is
  // applied here without a remark or a warning.
  run.SetNumber(kSlots[feedClass.motionClass - 1], post_LimitedFeed(d, wanted), PpgTabUtil_FeedFormat(d));
  SetUnitsCode(run, feedClass.units);
}

}  // namespace

// The limits are left to post_LimitedFeed, but the share of the speed is already in the result.
double post_ScaledFeed(const PostRun &run, double feed, std::string_view units) {
  return RoundFeed(run.definition, run.definition.FEEDRATE_ScaleFactor * Scaled(run, feed, units));
}

double post_LimitedFeed(const PostDefinition &d, double feed) {
  return postmath_Limited(feed, d.FEEDRATE_LowValue, d.FEEDRATE_HighValue);
}

void post_NoteLimit(PostRun &run, const char *what, double wanted, double written, const char *consequence) {
  if (written == wanted) return;
  // The consequence goes right before the full stop, so it must bring its own comma or space.
  run.Note(text_Format("The %s %.10g became %.10g, the limit in the post%s.", what, wanted, written, consequence));
}

bool post_SetFeedrate(PostRun &run, const PostClFeedrate &feedrate) {
  IsRapid(feedrate) ? run.SetMotion(Rapid) : run.ResumeMotion();
  // Kept as programmed, not as scaled. When the share goes from 1 to 0.5 and then to 0.25, a feed
  // of 100 becomes 50 and then 25; from the scaled value it would be 12.5.
  run.file.fedrat = feedrate;
  return SetFeedrate(run, feedrate);
}

bool post_SetFeedsAgain(PostRun &run) {
  // The classes come first because they share the units code with the main feed, whose units must
  // be the ones that remain.
  for (const auto &[motionClass, feed] : run.file.classFeeds) SetClassFeed(run, feed);
  return run.file.fedrat && SetFeedrate(run, *run.file.fedrat);
}

void post_SetRapidFeed(PostRun &run) {
  const PostDefinition &d = run.definition;
  const double feed = RoundFeed(d, d.FEEDRATE_HighValue);
  // Otherwise a later change of speed would bring the old feed back through post_SetFeedsAgain in
  // the middle of rapid motion.
  run.file.fedrat.reset();
  SetFeeds(run, feed, RoundFeed(d, feed * d.FEEDRATE_ZScaleFactor));
}

void post_SetFeedClass(PostRun &run, const PostClFeedClass &feedClass) {
  run.file.classFeeds[feedClass.motionClass] = feedClass;
  SetClassFeed(run, feedClass);
}

void post_SetRotaryFeed(PostRun &run, double feed) {
  run.SetNumber(RotationFeedvalue, feed, PpgTabUtil_RotaryFeedFormat(run.definition));
  // Marked even if the number is the same: two timed moves of equal length each need their feed
  // word.
  run.MarkChanged(RotationFeedvalue);
}

void post_InitRotationFeed(PostRun &run) {
  run.SetNumber(RotationFeedvalue, run.definition.FEEDRATE_LowValue, PpgTabUtil_RotaryFeedFormat(run.definition));
}
