// Set Feeds/Speeds, where they are typed, and Load Feeds/Speeds, where they follow from the cutting data.
#include "CmdTargets/operations/LeftoverFeeds.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "classlib/forms/CDialog.h"
#include "classlib/recordtext.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/CCutPropertySheet.h"
#include "dialogs/pictures/stocks.h"
#include "dialogs/setup/setup.h"

namespace {

constexpr double kLargest = 1e7;

QString FeedUnit() { return Doc().IsMetric() ? tr("mm/min") : tr("in/min"); }

// Callers dereference the database after this, so they have to stop when it returns false. The
// user has been told by then.
bool CheckHasDatabase() {
  if (!Doc().feedsDatabase) appsup_ShowMessage({0, "Cannot load Feeds/Speeds File!"});
  return Doc().feedsDatabase.has_value();
}

// What reaches the machine.
auto Posted(const MopFeedsSpeeds &f) {
  // The speed sheet edits whole revolutions, so 1234.7 comes back from it as 1234. Truncating both
  // sides keeps that from counting as a change. Surface speed, feed per tooth and loaded diameter
  // are left out, so a change in them alone isn't announced.
  return std::tuple(std::trunc(f.spindleSpeed), f.plungeFeed, f.approachFeed, f.engageFeed, f.cutFeed, f.retractFeed,
                    f.departureFeed, f.transferFeed, f.transferAtRapid);
}

// Changed feeds get a new id before the views are told. `before` has to be a copy made ahead of
// the edit.
bool AnnounceIfChanged(const MopFeedsSpeeds &before, MopFeedsSpeeds &feeds) {
  if (Posted(before) == Posted(feeds)) return false;
  feeds.id = NextObjectId();
  Doc().UpdateAllViews(HintFeedsChanged);
  return true;
}

// Edits a copy of the feeds, and OnOK writes it to the caller's record. The spindle speed has an
// integer of its own because the field shows whole revolutions.
class CSetFeedsSpeedsDlg : public CDialog<OperationPage> {
 public:
  explicit CSetFeedsSpeedsDlg(MopFeedsSpeeds &stored)
      : CDialog(tr("Set Feeds/Speeds"), QApplication::activeWindow()),
        record(stored),
        feeds(stored),
        spindleSpeed(static_cast<std::int32_t>(std::clamp(stored.spindleSpeed, -1e9, 1e9))) {
    SetHelpID(1195);
    // A zero here stands for a feed not set yet, and the sheet offers one: a cut feed of 10 gives
    // a plunge feed of 20. OK stores these values too, so it can change the record though nothing
    // was typed.
    if (feeds.plungeFeed == 0) feeds.plungeFeed = 2 * feeds.cutFeed;
    if (feeds.approachFeed == 0) feeds.approachFeed = feeds.engageFeed;
  }

 private:
  static Row FeedRow(const Cell &name, int id, int spinId, double &feed) {
    return {name, Number(id, feed).Spin(spinId, 1, NoBound()), UnitLabel(FeedUnit())};
  }

  Dialog Describe() override {
    const Group speed{
        tr("Spindle"),
        {{Label(tr("Spindle Speed")), Number(1094, spindleSpeed).Spin(1232, 1, NoBound()), UnitLabel(tr("RPM"))}}};
    const Group rates{tr("Feed Rates"),
                      {FeedRow(Label(tr("Plunge (Pf)")), 1196, 1238, feeds.plungeFeed),
                       FeedRow(Label(tr("Approach (Af)")), 1194, 1237, feeds.approachFeed),
                       FeedRow(Label(tr("Engage (Ef)")), 1189, 1236, feeds.engageFeed),
                       FeedRow(Label(tr("Cut (Cf)")), 1046, 1233, feeds.cutFeed),
                       FeedRow(Label(tr("Retract (Rf)")), 1187, 1239, feeds.retractFeed),
                       FeedRow(Label(tr("Departure (Df)")), 1188, 1240, feeds.departureFeed)},
                      {Picture(1169, kFeedsPicture)}};
    // Both options write the same field, 1 for rapid and 0 for the typed feed. UpdateControls
    // greys the number by that value.
    const Group transfer{tr("Transfer (Tf)"),
                         {{Option(1048, tr("Use Rapid"), feeds.transferAtRapid, 1)},
                          FeedRow(Option(1006, tr("Set "), feeds.transferAtRapid, 0), 1185, 1241, feeds.transferFeed)}};
    return {{{speed, rates, transfer}}};
  }

  void UpdateControls() override { EnableWithSpin(feeds.transferFeed, !feeds.transferAtRapid); }

  void OnOK() override {
    // The whole copy goes first, because it still holds the old spindle speed, which the next line
    // replaces.
    record = feeds;
    record.spindleSpeed = spindleSpeed;
  }

  MopFeedsSpeeds &record;
  MopFeedsSpeeds feeds;
  std::int32_t spindleSpeed;
};

// Behind a flat or round tip a tapered mill cuts with more than that. A pointed one has no width.
double WidthForFeed(const ToolEntry &tool, UnitMode units) {
  constexpr PerUnit<double> kAboveTip{0.04, 1};
  const double diameter = 2 * Tool_Record(tool).radius;
  if (!tool.mill || !MTOOL_IsTapered(tool.mill->shape) || diameter == 0) return diameter;
  const double widening = tool.mill->taperTangent * std::max(kAboveTip[units] - tool.mill->tangentHeight, 0.0);
  return std::min(diameter + 2 * widening, 2 * tool.mill->topRadius);
}

// Looks up surface speed and feed per tooth for three chosen keys and works out spindle speed and
// cut feed from them. Changes run one way: diameter or surface speed to spindle speed, then to cut
// feed. A typed spindle speed changes the cut feed but not the surface speed, and a typed cut feed
// changes nothing else.
class CLoadFeedsSpeedsPage : public CPropertyPage {
 public:
  CLoadFeedsSpeedsPage(const CFeedsSpeedsDatabase &cuttingData, const ToolEntry *tool, MopFeedsSpeeds &stored,
                       std::string &lastStockMaterial)
      : CPropertyPage(tr("Load Feeds/Speeds")),
        database(cuttingData),
        currentTool(tool),
        record(stored),
        chosenForPart(lastStockMaterial),
        stockMaterial(PlaceOf(lastStockMaterial, cuttingData.GetStockMaterials())) {
    // Without a tool the page keeps its defaults, a diameter of 1 and two flutes.
    if (!tool) return;
    diameter = toolDiameter = 2 * Tool_Record(*tool).radius;
    widthForFeed = WidthForFeed(*tool, units);
    // Keeps the count within the limits of its field. A tool without mill data stays at two
    // flutes.
    if (tool->mill) flutes = std::clamp(tool->mill->flutes, 1, kMostFlutes);
    toolMaterial = PlaceOf(Tool_Record(*tool).material, database.GetToolMaterials());
    // Comes last, because it looks up an entry with the materials chosen above.
    if (tool->drill) PreferDrilling();
  }

 private:
  // The first for one that the file doesn't have.
  static std::int32_t PlaceOf(const std::string &key, const CFeedsSpeedsDatabase::Keys &keys) {
    const auto found = std::ranges::find(keys, key);
    return found == keys.end() ? 0 : static_cast<std::int32_t>(found - keys.begin());
  }

  static constexpr int kMostFlutes = 100;

  static std::string SpeedUnit() { return Doc().IsMetric() ? "m/min" : "ft/min"; }
  static std::string LengthUnit() { return Doc().IsMetric() ? "mm" : "in"; }

  // The combo stores a position, which is used as an index into `keys`, so the texts have to keep
  // that order.
  Row KeyRow(const QString &label, int id, const CFeedsSpeedsDatabase::Keys &keys, std::int32_t &chosen) {
    QStringList texts;
    for (const std::string &key : keys) texts << FromRecordText(key);
    return {Label(label), Combo(id, Combo::Numbered(texts), chosen).Then([this] { LookUp(); })};
  }

  Dialog Describe() override {
    const Action speedFollows = [this] { ComputeSpindleSpeed(); }, feedFollows = [this] { ComputeCutFeed(); };
    const Action bothFollow = [this] { FollowDiameter(); };
    // Attaches the rule to both events of a number field, so the computed values follow every way
    // of changing it.
    const auto live = [](Number number, const Action &rule) { return number.OnEdit(rule).OnChange(rule); };
    const auto field = [](int id, double &value, int spinId, double step, double largest) {
      return Number(id, value).Spin(spinId, step, BelowZeroTo(0)).Between(0, largest);
    };
    const UnitLabel length(tr(LengthUnit().c_str()));
    const Group data{
        tr("Cutting Data"),
        {KeyRow(tr("Type"), 1091, database.GetTypes(), type),
         KeyRow(tr("Stock Material"), 1090, database.GetStockMaterials(), stockMaterial),
         KeyRow(tr("Tool Material"), 1089, database.GetToolMaterials(), toolMaterial),
         {Label(tr("Surface Speed")), live(field(1093, surfaceSpeed, 1234, 0.1, kLargest), speedFollows),
          UnitLabel(tr(SpeedUnit().c_str()))},
         {Label(tr("Feed/Tooth")), live(field(1095, feedPerTooth, 1235, 0.1, kLargest), feedFollows), length}}};
    const Number fluteCount = Number(1019, flutes).Spin(1018, 1, UpTo(kMostFlutes, FloorAt(1))).Between(1, kMostFlutes);
    const Group tool{tr("Tool"),
                     {{Label(tr("Tool Diameter")), live(field(1014, diameter, 1613, 0.1, 1e6), bothFollow), length},
                      {Label(tr("# of Flutes")), live(fluteCount, feedFollows)}}};
    const Group computed{
        tr("Computed Values"),
        {{Label(tr("Spindle Speed (S)")),
          live(Number(1094, spindleSpeed).Spin(1232, 1, NoBound()).Between(-kLargest, kLargest), feedFollows),
          UnitLabel(tr("RPM"))},
         {Label(tr("Cut Feed (Cf)")), Number(1046, cutFeed).Spin(1233, 1, BelowZeroTo(0)), UnitLabel(FeedUnit())},
         {Button(1470, tr("Copy Computed Values"), [this] { CopyComputedValues(); })}}};
    return {{{data, tool, computed}}};
  }

  void OnInitDialog() override { LookUp(); }

  // The type is a parameter so that PreferDrilling can look at an entry before switching to it.
  // The result is dereferenced, so the three keys must have an entry. PlaceOf helps by turning
  // unknown names into the first position.
  FeedsSpeedsEntry EntryOf(std::int32_t ofType) const {
    return *database.FindEntry(database.GetTypes()[ofType], database.GetStockMaterials()[stockMaterial],
                               database.GetToolMaterials()[toolMaterial]);
  }

  // Users may have added a material for milling alone.
  void PreferDrilling() {
    // If the file has no such type, this gives 0, which `type` already is.
    const std::int32_t drilling = PlaceOf("Drilling", database.GetTypes());
    if (EntryOf(drilling).surfaceSpeed > 0) type = drilling;
  }

  double ListedFeed() const {
    // The widened width of a tapered mill belongs to the tool's own diameter. Once another
    // diameter is typed, that number is used as it stands.
    return feeds_PerTooth(units, EntryOf(type), diameter == toolDiameter ? widthForFeed : diameter);
  }

  // Takes fresh values from the database, replacing a typed surface speed or feed per tooth. With
  // a diameter of zero no speed can be worked out, so spindle speed and cut feed stay as they
  // were.
  void LookUp() {
    surfaceSpeed = feeds_SurfaceSpeed(units, EntryOf(type));
    // Setting both marks the feed as untouched, which FollowDiameter relies on.
    feedPerTooth = listedFeed = ListedFeed();
    if (diameter > 0) spindleSpeed = Revolutions();
    if (diameter > 0) ComputeCutFeed();
    UpdateData(false);
  }

  // A feed that was typed stays.
  void FollowDiameter() {
    // Equal values mean that nobody has typed a feed. If 0.1 was listed and the user typed 0.08,
    // the 0.08 stays through later diameter changes until a key is chosen again.
    if (feedPerTooth == listedFeed) {
      feedPerTooth = listedFeed = ListedFeed();
      ShowTexts({feedPerTooth});
    }
    ComputeSpindleSpeed();
  }

  double Revolutions() const { return feeds_SpindleSpeed(units, surfaceSpeed, diameter); }

  void ComputeSpindleSpeed() {
    // While a field is empty or zero during typing, the last computed values stay on show.
    if (feedPerTooth <= 0 || diameter <= 0) return;
    spindleSpeed = std::min(Revolutions(), kLargest);  // on the way to a diameter the user types a tiny one
    ShowTexts({spindleSpeed});
    // The cut feed depends on the spindle speed just set, so it has to follow.
    ComputeCutFeed();
  }

  void ComputeCutFeed() {
    cutFeed = feeds_CutFeed(units, feedPerTooth, spindleSpeed, flutes);
    ShowTexts({cutFeed});
  }

  // Writes to the caller's record and material at once. Both OK and the copy button use it, so a
  // later Cancel doesn't take back what was copied.
  void StoreComputedValues() {
    record.loadedDiameter = currentTool ? leftoverfeeds_LoadedDiameter(*currentTool, diameter) : diameter;
    record.surfaceSpeed = surfaceSpeed;
    record.feedPerTooth = feedPerTooth;
    record.spindleSpeed = spindleSpeed;
    feeds_SetCutFeed(cutFeed, record);
    chosenForPart = database.GetStockMaterials()[stockMaterial];
  }

  void CopyComputedValues() {
    // Stops when a field holds something that can't be accepted, before anything is stored.
    if (!UpdateData(true)) return;
    StoreComputedValues();
    EditFeedsSpeeds(record, currentTool);
    // The user may have changed these two in the sheet just closed. Without reading them back, OK
    // on this page would store the older numbers over them.
    spindleSpeed = record.spindleSpeed;
    cutFeed = record.cutFeed;
    UpdateData(false);
  }

  void OnOK() override { StoreComputedValues(); }

  const CFeedsSpeedsDatabase &database;
  const ToolEntry *const currentTool;
  // Read once at opening, and used for all lookups and computations of the page.
  const UnitMode units = Doc().GetUnitMode();
  MopFeedsSpeeds &record;
  std::string &chosenForPart;
  std::int32_t type = 0, stockMaterial = 0, toolMaterial = 0, flutes = 2;
  double diameter = 1, surfaceSpeed = 0, feedPerTooth = 0, spindleSpeed = 0, cutFeed = 0;
  // Moves together with `feedPerTooth` until the user types a feed.
  double listedFeed = 0;  // per tooth, for this diameter
  double toolDiameter = 0, widthForFeed = 0;
};

// A part for which none was chosen stands at the first of the list.
std::string MaterialOf(const std::string &chosen) {
  return chosen.empty() ? Doc().feedsDatabase->GetStockMaterials()[0] : chosen;
}

// Counts the operations with feeds of their own, which a change of the defaults doesn't reach.
// Says nothing when there are none.
void TellOfKeptFeeds() {
  const auto count =
      std::ranges::count_if(Doc().GetOperationRing(), [](const auto &op) { return op->feeds.has_value(); });
  if (count == 0) return;
  appsup_ShowMessage({0,
                      "These feeds are for new operations only.  Operations that keep their old feeds: %1.  To set "
                      "feeds for the new material, double click on \"Feeds/Speeds\" below each of these operations.",
                      {std::to_string(count)}});
}

void OnLoadFeedsSpeeds() {
  if (!CheckHasDatabase()) return;
  MopFeedsSpeeds &feeds = Doc().GetDefaults().feeds;
  // Needed for the comparison at the end, since the page writes straight into the defaults.
  const MopFeedsSpeeds before = feeds;
  std::string stockMaterial = Doc().setup.stockMaterial;
  CCutPropertySheet sheet(tr("Feeds/Speeds"));
  sheet.SetHelpID(1194);
  sheet.RemoveApplyButton();
  sheet.MakePage<CLoadFeedsSpeedsPage>(*Doc().feedsDatabase, Doc().currentTool, feeds, stockMaterial);
  sheet.DoModal();
  // Worked out before the setup takes the new material. A part with no material whose user accepts
  // the first of the list counts as the same material here, yet the name is still stored below,
  // because there the plain strings are compared.
  const bool isOtherMaterial = MaterialOf(stockMaterial) != MaterialOf(Doc().setup.stockMaterial);
  if (stockMaterial != Doc().setup.stockMaterial) {
    // `feeds` refers to the document's defaults. Putting the loaded values back after CutMaterial
    // makes them the ones that remain, whatever that call did to the defaults.
    const MopFeedsSpeeds loaded = feeds;
    Doc().setup.CutMaterial(stockMaterial);
    feeds = loaded;
    Doc().SetModified();
  }
  AnnounceIfChanged(before, feeds);  // copied values stay after a Cancel
  if (isOtherMaterial) TellOfKeptFeeds();
}

const Command kSetFeeds{{.id = 32831,
                         .name = "Set Feeds/Speeds",
                         .prompt = "Set spindle speed and feeds for the next operations",
                         .run = [] { EditFeedsSpeeds(Doc().GetDefaults().feeds, Doc().currentTool); }}};
const Command kLoadFeeds{{.id = 32921,
                          .name = "Load Feeds/Speeds",
                          .prompt = "Work out spindle speed and feed from the materials",
                          .run = OnLoadFeedsSpeeds}};

}  // namespace

// True when a value that reaches the machine has changed, and false after a cancel or without a
// database. The outcome of DoModal isn't needed, because the dialog writes to `feeds` in OnOK
// alone. `tool` may be null on the way in, as the load page passes its own pointer along.
bool EditFeedsSpeeds(MopFeedsSpeeds &feeds, const ToolEntry *tool) {
  if (!CheckHasDatabase()) return false;
  const MopFeedsSpeeds before = feeds;
  CSetFeedsSpeedsDlg(feeds).DoModal();
  if (!AnnounceIfChanged(before, feeds)) return false;
  leftoverfeeds_NoteTyped(before, tool, feeds);
  return true;
}
