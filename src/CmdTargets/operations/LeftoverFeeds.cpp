#include "CmdTargets/operations/LeftoverFeeds.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

bool HasOwnWidth(const ToolEntry &tool) {
  return tool.mill ? !MTOOL_IsTapered(tool.mill->shape) : tool.drill->kind != DrillToolKind::CenterDrill;
}

// Whether a mill mills, or a drill drills. Drills can also engrave.
bool SuitsItsTool(const MopRecord &op) {
  return op.tool->mill ? mop_GetCategory(op) == MopCategory::Milling : op.type == MopType::Drilling;
}

double SpeedOf(const FeedsSpeedsEntry &entry) { return SpeedToMmPerMin(entry.speedUnit, entry.surfaceSpeed); }

// The feeds that an operation has against those that the list has for its tool.
class Comparison {
 public:
  Comparison(const MopRecord &op, const PartModel &model)
      : part(model),
        feeds(*op.feeds),
        tool(*op.tool),
        width(2 * Tool_Record(tool).radius),
        teeth(tool.mill ? std::max(tool.mill->flutes, 1) : 2),
        listed(FindListed()),
        listedPerTooth(feeds_PerTooth(units, listed, width)) {}

  bool IsLeftByOther() const {
    return feeds.loadedDiameter != 0 &&
           std::abs(feeds.loadedDiameter - leftoverfeeds_LoadedDiameter(tool, width)) > kPointTolerance;
  }

  // In aluminium, wood and plastics wide tools may well turn fast. Many a mill has inserts although its Material says
  // HSS: so the fastest data count. The list's speeds are cut to whole turns.
  bool TurnsTooFast() const {
    constexpr double kFastestInSlowMetal = 130'000;
    const double kMost = tool.mill ? 2.5 : 3;
    const FeedsSpeedsEntry fastest = FastestMilling();
    const bool isTyped =
        feeds.spindleSpeed > feeds_SpindleSpeed(units, feeds.surfaceSpeed, std::abs(feeds.loadedDiameter));
    return !isTyped && SpeedOf(fastest) <= kFastestInSlowMetal &&
           feeds.spindleSpeed > kMost * (SpindleSpeed(tool.mill ? fastest : listed) + 1);
  }

  bool TakesTooMuch() const {
    constexpr double kMost = 4;
    return width < std::abs(feeds.loadedDiameter) - kPointTolerance &&
           feeds.cutFeed > kMost * listedPerTooth * feeds.spindleSpeed * teeth;
  }

  // For thin mills the list has speeds that no spindle reaches. Data for another tool material may be too fast for this
  // one, so they never raise the speed.
  MopFeedsSpeeds OwnFeeds() const {
    constexpr double kUsualSpindle = 8000;
    MopFeedsSpeeds own = feeds;
    own.loadedDiameter = leftoverfeeds_LoadedDiameter(tool, width);
    own.surfaceSpeed = IsSpeedTyped() ? 0 : feeds_SurfaceSpeed(units, listed);
    own.feedPerTooth = listedPerTooth;
    const bool mayRise = !IsSpeedTyped() && FindFor(ToolMaterial()).surfaceSpeed > 0;
    const double most = mayRise ? std::max(feeds.spindleSpeed, kUsualSpindle) : feeds.spindleSpeed;
    own.spindleSpeed = std::min(SpindleSpeed(listed), most);
    feeds_SetCutFeed(std::min(feeds_CutFeed(units, listedPerTooth, own.spindleSpeed, teeth), feeds.cutFeed), own);
    return own;
  }

 private:
  bool IsSpeedTyped() const { return feeds.surfaceSpeed == 0; }

  const std::string &Milling() const { return part.feedsDatabase->GetTypes()[0]; }

  // The list's first tool material stands for one that it doesn't know, as in Load Feeds/Speeds.
  const std::string &ToolMaterial() const {
    const CFeedsSpeedsDatabase::Keys &known = part.feedsDatabase->GetToolMaterials();
    const auto found = std::ranges::find(known, Tool_Record(tool).material);
    return found == known.end() ? known[0] : *found;
  }

  // The data for the tool's material. If the list has none, the first tool material counts that has data for this
  // stock.
  FeedsSpeedsEntry FindListed() const {
    CFeedsSpeedsDatabase::Keys toolMaterials = part.feedsDatabase->GetToolMaterials();
    toolMaterials.insert(toolMaterials.begin(), ToolMaterial());
    for (const std::string &material : toolMaterials) {
      const FeedsSpeedsEntry entry = FindFor(material);
      if (entry.surfaceSpeed > 0) return entry;
    }
    return {};
  }

  // For a drill, data for milling count where a tool material has none for drilling, as in Load Feeds/Speeds.
  FeedsSpeedsEntry FindFor(const std::string &toolMaterial) const {
    const FeedsSpeedsEntry drilling = tool.drill ? Find("Drilling", toolMaterial) : FeedsSpeedsEntry{};
    return drilling.surfaceSpeed > 0 ? drilling : Find(Milling(), toolMaterial);
  }

  // Zeros where the list has none.
  FeedsSpeedsEntry Find(const std::string &type, const std::string &toolMaterial) const {
    return part.feedsDatabase->FindEntry(type, part.setup.stockMaterial, toolMaterial).value_or(FeedsSpeedsEntry{});
  }

  FeedsSpeedsEntry FastestMilling() const {
    std::vector<FeedsSpeedsEntry> data;
    for (const std::string &material : part.feedsDatabase->GetToolMaterials())
      data.push_back(Find(Milling(), material));
    return std::ranges::max(data, {}, SpeedOf);
  }

  double SpindleSpeed(const FeedsSpeedsEntry &entry) const {
    return feeds_SpindleSpeed(units, feeds_SurfaceSpeed(units, entry), width);
  }

  const PartModel &part;
  const UnitMode units = part.GetUnitMode();
  const MopFeedsSpeeds &feeds;
  const ToolEntry &tool;
  const double width;
  const int teeth;
  const FeedsSpeedsEntry listed;
  const double listedPerTooth;
};

// Whether a lower feed was typed for the next operation after `last` got its feeds. Newer feeds have a higher id.
bool IsLoweredSince(const MopFeedsSpeeds &last, const MopFeedsSpeeds &next) {
  return next.cutFeed < last.cutFeed && next.id > last.id;
}

// The operation before the new one, if it has the same tool and the speeds of `own`, so that the new one can go on with
// its feeds. Null if another speed was typed there, another material chosen, or a lower feed typed since.
const MopRecord *LastWithSameTool(const MopRecord &op, const MopFeedsSpeeds &own, const PartModel &part) {
  const MopRecord *last = part.GetOperationBeforeNew();
  const bool isSame = last && last->tool == op.tool && last->feeds &&
                      last->feeds->loadedDiameter == own.loadedDiameter &&
                      last->feeds->surfaceSpeed == own.surfaceSpeed && last->feeds->spindleSpeed == own.spindleSpeed &&
                      !IsLoweredSince(*last->feeds, *op.feeds);
  return isSame ? last : nullptr;
}

void ForgetLoading(MopFeedsSpeeds &feeds) { feeds.loadedDiameter = feeds.surfaceSpeed = 0; }

}  // namespace

double leftoverfeeds_LoadedDiameter(const ToolEntry &tool, double typed) {
  const double diameter = HasOwnWidth(tool) ? 2 * Tool_Record(tool).radius : typed;
  return tool.drill ? -diameter : diameter;
}

void leftoverfeeds_NoteTyped(const MopFeedsSpeeds &before, const ToolEntry *tool, MopFeedsSpeeds &feeds) {
  if (feeds.spindleSpeed != before.spindleSpeed) feeds.surfaceSpeed = 0;
  if (feeds.cutFeed == before.cutFeed || !tool) return;
  const double own = leftoverfeeds_LoadedDiameter(*tool, std::abs(feeds.loadedDiameter));
  if (std::abs(own) < std::abs(feeds.loadedDiameter)) feeds.loadedDiameter = own;
}

std::optional<MopFeedsSpeeds> leftoverfeeds_FindOwn(const MopRecord &op, const PartModel &part) {
  if (!part.feedsDatabase || !op.feeds || !op.tool || !HasOwnWidth(*op.tool) || !SuitsItsTool(op)) return {};
  if (!(op.feeds->spindleSpeed > 0 && op.feeds->cutFeed > 0)) return {};
  const Comparison comparison(op, part);
  if (!comparison.IsLeftByOther() || !(comparison.TurnsTooFast() || comparison.TakesTooMuch())) return {};
  const MopFeedsSpeeds own = comparison.OwnFeeds();
  return own.cutFeed > 0 ? std::optional(own) : std::nullopt;
}

void leftoverfeeds_RecallLoadedDiameter(UnitMode units, MopRecord &op) {
  if (!op.feeds || !op.tool || op.feeds->loadedDiameter != 0 || op.feeds->surfaceSpeed == 0) return;
  const double width = 2 * Tool_Record(*op.tool).radius;
  if (op.feeds->spindleSpeed != feeds_SpindleSpeed(units, op.feeds->surfaceSpeed, width)) return;
  op.feeds->loadedDiameter = leftoverfeeds_LoadedDiameter(*op.tool, width);
}

std::optional<MopFeedsSpeeds> leftoverfeeds_Offer(PartModel &part, MopRecord &op) {
  const std::optional<MopFeedsSpeeds> own = leftoverfeeds_FindOwn(op, part);
  if (!own) return {};
  if (const MopRecord *last = LastWithSameTool(op, *own, part)) return std::exchange(op.feeds, last->feeds);
  const auto text = [](double value) { return text_Format("%.6g", value); };
  const UserText question{
      0,
      "The speed and the feed are still those of another tool: %1 turns and %2 per minute.  For this tool the same "
      "cutting data give %3 and %4.  Use these?",
      {text(op.feeds->spindleSpeed), text(op.feeds->cutFeed), text(own->spindleSpeed), text(own->cutFeed)}};
  if (appsup_Ask(question)) return std::exchange(op.feeds, own);
  ForgetLoading(*op.feeds);
  // The next operation may begin with the feeds of any of them.
  for (const Owned<MopRecord> &other : part.GetOperationRing()) {
    if (other->feeds) ForgetLoading(*other->feeds);
  }
  return {};
}
