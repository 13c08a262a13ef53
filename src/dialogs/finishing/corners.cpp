/*
 * Builds the tabs for tracing corners and for remachining valleys. A trace has a page for its
 * direction and one that can split the cuts into flat and steep stretches; there the split switch
 * and the output choice decide which controls are live and which picture is shown. The valley page
 * holds its direction in an enum of its own and translates it to the common one for the picture.
 * Both sheets end with the entry and exit pages.
 */
#include "dialogs/PageSet.h"
#include "dialogs/finishing/CVFinishEntryExitAdv.h"
#include "dialogs/finishing/finishing.h"
#include "dialogs/groups/patterns.h"
#include "dialogs/groups/steps.h"
#include "dialogs/groups/tolerances.h"
#include "dialogs/pictures/surfaces.h"

namespace {

class CPencilTraceParamsDlg : public OperationPage {
 public:
  CPencilTraceParamsDlg() : OperationPage(tr("Cut Parameters")) {}

 private:
  Dialog Describe() override {
    // Describe gives the group a title of its own, so this one is set afterwards. The picture is
    // looked up through a function, which lets it follow the chosen direction.
    Group ways =
        direction.Describe({.mixed = kNoId, .wording = Direction::Wording::Short},
                           {Picture(1074, [this] { return kWallDirectionPictures.NumberOf(direction.cutDirection); })});
    ways.title = tr("Cuts Direction ");
    return {{{tolerances.Describe(1071, tolerances.Larger()), ways}}};
  }

  Tolerances tolerances{*this};
  Direction direction{*this};
};

// How the traced corners are split into flat and steep stretches.
class CPencilTraceAdvParamsDlg : public OperationPage {
 public:
  CPencilTraceAdvParamsDlg() : OperationPage(tr("Advanced Parameters")) {}

 private:
  // The upper limits of the two angles below, and also the values that stand in for a stored 0.
  static constexpr double kUpright = 90, kStraight = 180;

  // An arrow acts only while the value is short of its limit.
  static Bound WhileWithin(double limit) {
    // Only the value before the step is compared. With a limit of 90, 89 goes up to 90 and 90
    // stays, but 89.5 becomes 90.5. Downwards, 2 becomes 1 and 1 stays.
    return [limit](double before, double after) {
      return (after > before ? before < limit : before > 1) ? after : before;
    };
  }

  Ties<Cut> CutTies() override {
    // The split length has two fields in the block but one on the page: the flat one is read and
    // both are written. A block with 3 for flat and 5 for steep therefore holds 3 in both after a
    // save. The split angle lies in `steepAngle`, the field that the hill page uses for its
    // steepness.
    return {{splitCuts, &Cut::splitCuts},
            {splitAngle, &Cut::steepAngle},
            {splitLimitLength, &Cut::flatLimitLength, &Cut::steepLimitLength},
            {cutOutput, &Cut::cutOutput},
            {steepDirection, &Cut::steepOption},
            {steepLimitAngle, &Cut::steepLimitAngle},
            {maxIncludedAngle, &Cut::maxIncludedAngle}};
  }

  Dialog Describe() override {
    const Group direction{tr("Steep Cuts Direction "),
                          {{Option(1073, tr("Ascending"), steepDirection, SteepOption::Ascending)},
                           {Option(1072, tr("Descending"), steepDirection, SteepOption::Descending)}},
                          {Picture(1075, [this] { return kSteepCutPictures.NumberOf(steepDirection); })}};
    const Group limits{
        tr("Limits"),
        {{Label(tr("Limiting Steep Angle:")), Number(1522, steepLimitAngle).Spin(1523, 1, WhileWithin(kUpright))},
         {Label(tr("Maximum Included Angle:")), Number(1525, maxIncludedAngle).Spin(1524, 1, WhileWithin(kStraight))}}};
    return {{{SlopeGroup(), direction, limits}}};
  }

  Group SlopeGroup() {
    const auto picture = [this] {
      // Without a split the output choice has no effect, so the lookup gets no value, although
      // `cutOutput` keeps its setting for when the split is switched on again.
      return kPencilPictures.NumberOf(splitCuts ? std::optional(cutOutput) : std::nullopt);
    };
    return {tr("Slope Control "),
            {{Check(1318, tr("Split Cuts at Angle (A)"), splitCuts).AnyCode()},
             {Label(tr("Cuts Split Angle (A):")), Number(1492, splitAngle).Spin(1491, 1, NoBound())},
             {Label(tr("Cut Split Limiting Length:")), Number(1493, splitLimitLength).Spin({1494, 0.1})},
             {Option(1048, tr("Output Flat && Steep Cuts"), cutOutput, PencilOutput::All)},
             {Option(1049, tr("Output Flat Cuts Only"), cutOutput, PencilOutput::Flat)},
             {Option(1050, tr("Ouptut Steep Cuts Only"), cutOutput, PencilOutput::Steep)}},
            {Picture(1076, picture)}};
  }

  // An angle of 0 opens as its widest limit, 90 or 180, and is stored as that number on the next
  // save.
  void OnInitDialog() override {
    if (steepLimitAngle == 0) steepLimitAngle = kUpright;
    if (maxIncludedAngle == 0) maxIncludedAngle = kStraight;
  }

  // With the split off, all four controls named here are disabled. With it on, the steep direction
  // still needs an output that includes steep cuts, so Flat disables it alone. The two limiting
  // angles don't depend on the split and stay live.
  void UpdateControls() override {
    Enable({splitAngle, splitLimitLength, cutOutput}, splitCuts);
    Enable(steepDirection, splitCuts && (cutOutput == PencilOutput::All || cutOutput == PencilOutput::Steep));
  }

  std::int32_t splitCuts = 0;
  double splitAngle = 0, splitLimitLength = 0, steepLimitAngle = 0, maxIncludedAngle = 0;
  PencilOutput cutOutput = PencilOutput::All;
  SteepOption steepDirection = SteepOption::Ascending;
};

class CValleyCleanupDlg : public OperationPage {
 public:
  CValleyCleanupDlg() : OperationPage(tr("Valley Remachining Parameters")) {}

 private:
  // Valleys store the two directions the other way round.
  enum class ValleyDirection { Conventional = 0, Climb = 1 };

  // The stored number is taken as a ValleyDirection, so 1 means climb here. Going through the
  // common CutDirection would turn the meaning round.
  Ties<Cut> CutTies() override {
    return {{referenceToolDiameter, &Cut::refToolDiameter}, Recoded(cutDirection, &Cut::cutDirection)};
  }

  Dialog Describe() override {
    const Group reference{tr("Ref. Tool Cut Parameters"),
                          {{Label(tr("Ref. Tool  Diameter(D)")), Number(107, referenceToolDiameter)}},
                          {Picture(kNoId, 204)}};
    // The extra condition lets Climb appear chosen for codes that neither option has: a stored 2
    // counts as climb, in the option as in the picture.
    const Group direction{
        tr("Cut Direction"),
        {{Option(1069, tr("Climb"), cutDirection, ValleyDirection::Climb).AlsoWhile([this] { return Climbs(); })},
         {Option(1070, tr("Conventional"), cutDirection, ValleyDirection::Conventional)}},
        {Picture(1197, [this] { return DirectionPicture(); })}};
    // Leaves percent and distance as the only ways to give the step; the scallop and the remaining
    // choice are emptied explicitly.
    const Group step = stepover.Describe({.percent = Stepover::kPlainPercent,
                                          .distance = Stepover::kPlainDistance,
                                          .scallop = {},
                                          .otherwise = std::nullopt,
                                          .pictures = {}});
    return {{{tolerances.Describe(1072), reference, direction, zigzag.Describe(tr("Cut Pattern")), Beside(step)}}};
  }

  // As any other code does.
  bool Climbs() const { return cutDirection != ValleyDirection::Conventional; }
  // The pictures are keyed by the common direction, so the valley's value is passed on by its
  // meaning and not by its number.
  int DirectionPicture() const {
    return kWallDirectionPictures.NumberOf(Climbs() ? CutDirection::Climb : CutDirection::Conventional);
  }

  Tolerances tolerances{*this};
  double referenceToolDiameter = 0;
  // Starts as 0, which is Conventional, until the block is loaded.
  ValleyDirection cutDirection{};
  Zigzag zigzag{*this};
  Stepover stepover{*this};
};

}  // namespace

void AddPencilPages(PageSet &pages) {
  pages.Add<CPencilTraceParamsDlg>();
  pages.Add<CPencilTraceAdvParamsDlg>();
  AddFinishEntryExitPages(pages);
}

void AddValleyPages(PageSet &pages) {
  pages.Add<CValleyCleanupDlg>();
  AddFinishEntryExitPages(pages);
}
