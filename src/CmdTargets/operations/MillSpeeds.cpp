/*
 * Decides whether a milling still has the speed and feed that the same cutting data gave for
 * another operation's tool, and offers to replace them. The surface speed kept in its feeds tells
 * which database entry was loaded. The speed must be more than twice what the fastest entry gives
 * for this tool, and a milling in the ring must show where the numbers came from. Yes overwrites
 * the feeds in place; No clears the remembered surface speeds.
 */
#include "CmdTargets/operations/MillSpeeds.h"

#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

double SpeedOf(const FeedsSpeedsEntry &entry) { return SpeedToMmPerMin(entry.speedUnit, entry.surfaceSpeed); }

// Those for milling that there are; one for each tool material.
std::vector<FeedsSpeedsEntry> CuttingDataFor(const PartModel &part) {
  const CFeedsSpeedsDatabase &database = *part.feedsDatabase;
  std::vector<FeedsSpeedsEntry> data;
  for (const std::string &toolMaterial : database.GetToolMaterials()) {
    const auto entry = database.FindEntry(database.GetTypes()[0], part.setup.stockMaterial, toolMaterial);
    // An entry without a usable speed is dropped, so a surface speed of 0 in the feeds finds no
    // match in millspeeds_Offer.
    if (entry && SpeedOf(*entry) > 0) data.push_back(*entry);
  }
  return data;
}

// In aluminium, wood and plastics wide tools may well turn fast.
bool IsSlowMetal(const std::vector<FeedsSpeedsEntry> &data) {
  // In mm per minute, so 130 m per minute. One tool material with faster data is enough to rule
  // the stock out.
  constexpr double kFastest = 130'000;
  return std::ranges::all_of(data, [](const FeedsSpeedsEntry &entry) { return SpeedOf(entry) <= kFastest; });
}

double SpindleSpeedFor(const MopRecord &op, const FeedsSpeedsEntry &entry, UnitMode units) {
  return feeds_SpindleSpeed(units, feeds_SurfaceSpeed(units, entry), 2 * Tool_Record(*op.tool).radius);
}

// Many a mill has inserts although its Material says HSS: so the fastest data count.
bool IsTooFast(const MopRecord &op, const std::vector<FeedsSpeedsEntry> &data, UnitMode units) {
  // If the fastest entry gives 3000 turns for this tool, 6000 still passes and 6001 is too fast.
  return op.feeds->spindleSpeed > 2 * SpindleSpeedFor(op, std::ranges::max(data, {}, SpeedOf), units);
}

// One that is too fast itself was asked about, or was meant to be.
bool IsLeftByOther(const MopFeedsSpeeds &feeds, const std::vector<FeedsSpeedsEntry> &data,
                   const FeedsSpeedsEntry &loaded, const PartModel &part) {
  bool isLeft = false;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (mop_GetCategory(*op) != MopCategory::Milling || !op->tool || !op->feeds) continue;
    // Returns at once, even if a match was found earlier in the ring; that is why a match merely
    // sets a flag and the loop goes on.
    if (IsTooFast(*op, data, part.GetUnitMode())) return false;
    isLeft |= op->feeds->spindleSpeed == feeds.spindleSpeed && op->feeds->cutFeed == feeds.cutFeed &&
              feeds.spindleSpeed == SpindleSpeedFor(*op, loaded, part.GetUnitMode());
  }
  return isLeft;
}

MopFeedsSpeeds FeedsFor(const MopRecord &milling, const FeedsSpeedsEntry &entry, UnitMode units) {
  const MillToolRecord &tool = *milling.tool->mill;
  MopFeedsSpeeds feeds = *milling.feeds;
  feeds.spindleSpeed = SpindleSpeedFor(milling, entry, units);
  const double perTooth = feeds_PerTooth(units, entry, 2 * tool.radius);
  const double cutFeed = feeds_CutFeed(units, perTooth, feeds.spindleSpeed, std::max(tool.flutes, 1));
  // The feed is never raised: with 400 computed and 250 present, it stays 250.
  feeds_SetCutFeed(std::min(cutFeed, feeds.cutFeed), feeds);
  return feeds;
}

// Else this operation would be asked about again when it is deleted and made anew.
void ForgetSurfaceSpeeds(PartModel &part) {
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (op->feeds) op->feeds->surfaceSpeed = 0;
  }
}

}  // namespace

void millspeeds_Offer(PartModel &part, MopRecord &milling) {
  const bool isMilled = mop_GetCategory(milling) == MopCategory::Milling && milling.tool->mill;  // drills engrave, too
  if (!part.feedsDatabase || !isMilled) return;
  const UnitMode units = part.GetUnitMode();
  const std::vector<FeedsSpeedsEntry> data = CuttingDataFor(part);
  MopFeedsSpeeds &feeds = *milling.feeds;
  const auto loaded = std::ranges::find(
      data, feeds.surfaceSpeed, [&](const FeedsSpeedsEntry &entry) { return feeds_SurfaceSpeed(units, entry); });
  // The first test also covers empty data, which std::ranges::max in IsTooFast must not be given.
  if (loaded == data.end() || !IsSlowMetal(data) || !IsTooFast(milling, data, units)) return;
  const MopFeedsSpeeds own = FeedsFor(milling, *loaded, units);
  if (own.cutFeed == 0 || !IsLeftByOther(feeds, data, *loaded, part)) return;
  const auto text = [](double value) { return text_Format("%.6g", value); };
  const UserText question{0,
                          "The speed and the feed are still those of another tool: %1 turns, %2 a minute.  For this "
                          "one the same cutting data give %3 and %4.  Take these?",
                          {text(feeds.spindleSpeed), text(feeds.cutFeed), text(own.spindleSpeed), text(own.cutFeed)}};
  if (appsup_Ask(question)) {
    feeds = own;
  } else {
    ForgetSurfaceSpeeds(part);
    // Cleared by itself as well, because the new milling need not be in the ring yet.
    feeds.surfaceSpeed = 0;
  }
}
