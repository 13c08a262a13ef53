/*
 * Builds the pages on which drilling, tapping, boring and reverse boring are set up: cut
 * parameters, then engage and retract, then sorting of the holes. The cut parameter pages share a
 * base that ties and lays out depth and dwell, and each derived page adds its cycles and their
 * fields. Ties move values between members and the stored parameters, Describe binds controls to
 * those members, and UpdateControls enables the fields that the current choices use. The functions
 * at the end put the three pages together for each operation.
 */
#include <algorithm>

#include "cfiles/machining/MopDefaults.h"
#include "dialogs/PageSet.h"
#include "dialogs/holes/holes.h"
#include "dialogs/pictures/cycles.h"

namespace {

using Cycle = ClsCycleSubType;

// What the four "Cut Parameters" pages have: a list of cycles, the depth and the dwell.
class CyclePage : public OperationPage {
 protected:
  // The control ids of the dwell group that differ from page to page; the others are fixed in
  // WithDwell.
  struct DwellIds {
    int off, timeSpin, revolutionsSpin;
  };

  explicit CyclePage(MopType operation) : OperationPage(tr("Cut Parameters")), type(operation) {}

  // Each derived HoleTies passes its own ties through here, so that depth, dwell and operation
  // type are tied on every cycle page.
  Ties<Hole> WithCommonTies(Ties<Hole> ties) {
    // The last tie reads nothing on loading and writes the page's operation on saving, so the
    // stored cycleType follows the page even if the block held another.
    ties.insert(ties.end(), {{drillDepth, &Hole::drillDepth},
                             {dwellMode, &Hole::dwellMode},
                             {dwellTime, &Hole::dwellTime},
                             {dwellRevolutions, &Hole::dwellRevolutions},
                             {[](const Hole &) {}, [this](Hole &hole) { hole.cycleType = type; }}});
    return ties;
  }

  // A code that is not in the list becomes its first.
  Row TypeRow(const QString &label, int id, const std::vector<Combo::Item> &cycles, CodeMember variant) {
    // The replacement goes into the member itself, so it also decides greying and picture, and
    // saving writes it. The list must not be empty, as front() needs an element, and its order
    // matters, since the first entry is the fallback.
    if (std::ranges::count(cycles, variant.Get(), &Combo::Item::code) == 0) variant.Set(cycles.front().code);
    return {Label(label), Combo(id, cycles, variant)};
  }

  Row DepthRow(int spinId) { return {Label(tr("Drill Depth")), Number(1293, drillDepth).Spin({spinId, 0.1})}; }

  Dialog WithDwell(const Group &cycle, DwellIds ids) {
    const Group dwell{tr("Dwell"),
                      {{Option(ids.off, tr("Off"), dwellMode, DwellMode::Off)},
                       {Option(1294, tr("Time"), dwellMode, DwellMode::Time),
                        Number(1291, dwellTime).Spin({ids.timeSpin, 0.1}), UnitLabel(tr("sec"))},
                       {Option(1295, tr("Rev."), dwellMode, DwellMode::Revolutions),
                        Number(1281, dwellRevolutions).Spin({ids.revolutionsSpin, 1}), UnitLabel(tr("rpm"))}}};
    return {{{cycle, dwell}}};
  }

  void UpdateControls() override {
    // Each test names the codes that rule the field out, so an unknown dwell code leaves both time
    // and revolutions editable, while Off greys both.
    Enable(dwellTime, dwellMode != DwellMode::Off && dwellMode != DwellMode::Revolutions);
    Enable(dwellRevolutions, dwellMode != DwellMode::Off && dwellMode != DwellMode::Time);
  }

  double drillDepth = 0;

 private:
  const MopType type;
  DwellMode dwellMode = DwellMode::Off;
  double dwellTime = 0;
  std::int32_t dwellRevolutions = 0;
};

class CDrillParams : public CyclePage {
 public:
  CDrillParams() : CyclePage(MopType::Drilling) {}

 private:
  Ties<Hole> HoleTies() override {
    return WithCommonTies({{drillType, &Hole::drillCycle},
                           {counterSinkDiameter, &Hole::countersinkDiameter},
                           {stepIncrement, &Hole::stepIncrement},
                           {addToolTip, &Hole::addToolTip}});
  }

  Dialog Describe() override {
    const std::vector<Combo::Item> types{{NumberedText(62204, "Standard Drill "), Cycle::Drill},
                                         {NumberedText(62201, "Deep Drill "), Cycle::Deep},
                                         {NumberedText(62203, "Countersink Drill"), Cycle::Countersink},
                                         {NumberedText(62202, "Breakchip Drill "), Cycle::BreakChip},
                                         {NumberedText(62312, "User Defined Drill1"), Cycle::DrillUser1},
                                         {NumberedText(62313, "User Defined Drill2"), Cycle::DrillUser2}};
    const auto picture = [this] {
      // Codes from DrillUser1 upwards borrow the standard drill's picture, so the table needs no
      // entries for them.
      return kDrillPictures.NumberOf(drillType >= Cycle::DrillUser1 ? Cycle::Drill : drillType);
    };
    const Group cycle{tr("Cycle"),
                      {TypeRow(tr("Drill Types"), 1599, types, drillType),
                       DepthRow(1589),
                       {Label(tr("Step Increment")), Number(1286, stepIncrement).Spin({1593, 0.1})},
                       {Label(tr("Counter Sink Dia.")), Number(1283, counterSinkDiameter).Spin({1592, 0.1})},
                       {Check(1318, tr("Add Tool tip to Drill Depth"), addToolTip)}},
                      {Picture(1298, picture)}};
    return WithDwell(cycle, {1297, 1590, 1591});
  }

  void UpdateControls() override {
    // The base call keeps the dwell fields in step; without it this override would leave them as
    // they were.
    CyclePage::UpdateControls();
    // A countersink is given by its diameter in place of a depth. Deep drilling, chip breaking and
    // both user cycles take a depth and an increment, and standard drilling a depth alone.
    Enable(drillDepth, drillType != Cycle::Countersink);
    Enable(counterSinkDiameter, drillType == Cycle::Countersink);
    Enable(stepIncrement, drillType != Cycle::Drill && drillType != Cycle::Countersink);
  }

  Cycle drillType = Cycle::Drill;
  double counterSinkDiameter = 1, stepIncrement = 1;
  std::int32_t addToolTip = 0;
};

// The tap variant and the hand of the thread are separate stored fields, so every variant combines
// with either hand. No field here depends on the cycle, so the base's UpdateControls is enough.
class CTapParams : public CyclePage {
 public:
  CTapParams() : CyclePage(MopType::Tapping) {}

 private:
  Ties<Hole> HoleTies() override {
    return WithCommonTies({{tapType, &Hole::tapOption}, {tapDirection, &Hole::tapCycle}});
  }

  Dialog Describe() override {
    const std::vector<Combo::Item> types{{NumberedText(62608, "Tap"), kStandardTap},
                                         {NumberedText(62609, "Tap1"), ClsTapVariant::User1},
                                         {NumberedText(62610, "Tap2"), ClsTapVariant::User2}};
    const Group cycle{tr("Cycle"),
                      {TypeRow(tr("Tap Types"), 1018, types, tapType),
                       DepthRow(1588),
                       {Option(1048, tr("Right Hand Tapping"), tapDirection, Cycle::RightHand)},
                       {Option(1049, tr("Left Hand Tapping"), tapDirection, Cycle::LeftHand)}},
                      {Picture(kNoId, 315)}};
    return WithDwell(cycle, {1308, 1589, 1590});
  }

  ClsTapVariant tapType = kStandardTap;
  Cycle tapDirection = Cycle::RightHand;
};

// The spindle may stop at an angle, so that the edge comes out clear of the wall.
class BorePage : public CyclePage {
 protected:
  using CyclePage::CyclePage;

  // Boring and reverse boring store the same fields; they differ in their cycles, some control ids
  // and the rules for greying.
  Ties<Hole> HoleTies() override {
    return WithCommonTies({{boreType, &Hole::boreCycle},
                           {toolOrientation, &Hole::toolOrientation},
                           {orientationAngle, &Hole::orientationAngle}});
  }

  Group CycleGroup(const QString &label, const std::vector<Combo::Item> &types, int depthSpin, int picture) {
    return {tr("Cycle"),
            {TypeRow(label, 1018, types, boreType),
             DepthRow(depthSpin),
             {Check(1300, tr("Tool Orientation"), toolOrientation), Number(1302, orientationAngle).Spin({1574, 0.1}),
              UnitLabel(tr("deg"))}},
            {Picture(kNoId, picture)}};
  }

  // None is in neither list of bores, so if it is still here when TypeRow runs, it becomes Drag
  // for boring and Back for reverse boring.
  Cycle boreType = Cycle::None;
  std::int32_t toolOrientation = 0;
  double orientationAngle = 0;
};

class CBoreParams : public BorePage {
 public:
  CBoreParams() : BorePage(MopType::Boring) {}

 private:
  Dialog Describe() override {
    const std::vector<Combo::Item> types{{NumberedText(62207, "Drag Bore"), Cycle::Drag},
                                         {NumberedText(62208, "Nodrag Bore"), Cycle::NoDrag},
                                         {NumberedText(62209, "Manual Bore"), Cycle::Manual},
                                         {NumberedText(62314, "User Defined Bore1"), Cycle::BoreUser1},
                                         {NumberedText(62315, "User Defined Bore2"), Cycle::BoreUser2}};
    return WithDwell(CycleGroup(tr("Bore Types"), types, 1590, 299), {1308, 1589, 1591});
  }

  void UpdateControls() override {
    CyclePage::UpdateControls();
    // Drag and Manual grey out both the box and the angle. For the other cycles the angle can be
    // edited whatever the box says.
    Enable({toolOrientation, orientationAngle}, boreType != Cycle::Drag && boreType != Cycle::Manual);
  }
};

class CRBoreParams : public BorePage {
 public:
  CRBoreParams() : BorePage(MopType::ReverseBoring) {}

 private:
  Dialog Describe() override {
    const std::vector<Combo::Item> types{{NumberedText(62210, "Reverse Bore"), Cycle::Back},
                                         {NumberedText(62316, "User Defined RBore1"), Cycle::BackUser1},
                                         {NumberedText(62317, "User Defined RBore2"), Cycle::BackUser2}};
    return WithDwell(CycleGroup(tr("Reverse Bore Types"), types, 1588, 312), {1308, 1589, 1590});
  }

  void UpdateControls() override {
    CyclePage::UpdateControls();
    // Here the cycle plays no part: the box stays available and the angle follows it.
    Enable(orientationAngle, toolOrientation);
  }
};

// One class serves all four operations; the type it is given only selects the picture. Its values
// are tied to the auxiliary hole parameters instead of the hole block that the other pages use.
class CDrillEngRetDlg : public OperationPage {
 public:
  explicit CDrillEngRetDlg(MopType operation) : OperationPage(tr("Engage/Retract")), cycleType(operation) {}

 private:
  using Aux = MopHoleAuxParams;

  Ties<Aux> HoleAuxTies() override {
    return {
        {approachDistance, &Aux::approachDistance}, {transfer, &Aux::retractMode}, {skimDistance, &Aux::skimDistance}};
  }

  Dialog Describe() override {
    const Group approach{tr("Engage/Retract "),
                         {{Label(tr("Approach Dist")), Number(1296, approachDistance).Spin({1459, 0.1})}}};
    // Any code but Skim is marked as the clearance plane, in agreement with Skims(), which drives
    // the picture and the distance field.
    const auto notSkim = [this] { return !Skims(); };
    const Group links{tr("Cut Transfer"),
                      {{Option(1051, tr("Clearance Plane"), transfer, HoleRetract::ClearancePlane).AlsoWhile(notSkim)},
                       {Option(1073, tr("Skim"), transfer, HoleRetract::Skim)},
                       {Label(tr("Distance")), Number(1290, skimDistance).Spin({1583, 0.1})}},
                      {Picture(1295, [this] {
                        return kHoleTransferPictures.NumberOf({cycleType, Skims()});
                      })}};
    return {{{approach, links}}};
  }

  void UpdateControls() override { Enable(skimDistance, Skims()); }
  bool Skims() const { return transfer == HoleRetract::Skim; }

  const MopType cycleType;
  double approachDistance = 0, skimDistance = 0;
  HoleRetract transfer = HoleRetract::Skim;
};

// Sorting is optional: its switch governs the angle, the secondary direction and the pattern,
// while removal of duplicates can be chosen without it.
class CRegionSortParams : public OperationPage {
 public:
  CRegionSortParams() : OperationPage(tr("Hole Sort")) {}

 private:
  Ties<Hole> HoleTies() override {
    return {{sortPoints, &Hole::sortHoles},
            {removeDuplicates, &Hole::skipDuplicateHoles},
            {startAngle, &Hole::sortAngle},
            {highToLow, &Hole::highToLow},
            {oneWay, &Hole::sortOneWay}};
  }

  Dialog Describe() override {
    const auto picture = [this] {
      // With sorting off, default options are used, so leftover settings for order and pattern
      // don't affect the picture. oneWay is compared with 1 just as the options do, so a code of 2
      // gives ZigZag in both.
      return kSortPictures.NumberOf(sortPoints ? SortOptions{true, highToLow != 0, oneWay == 1} : SortOptions{});
    };
    const Group holes{
        tr("Hole Points"),
        {{Check(1318, tr("Sort Points?"), sortPoints)}, {Check(1319, tr("Remove Duplicate Points"), removeDuplicates)}},
        {Picture(1632, picture)}};
    // Keeps the spun angle from 0 to 360; from 0, the step of 90 reaches 90, 180, 270 and 360.
    const Bound withinTurn = EachWay(BelowZeroTo(0), UpTo(360, NoBound()));
    const Group primary{tr("Primary Sort Direction (P)"),
                        {{Label(tr("Start Angle (A)")), Number(1562, startAngle).Spin(1618, 90, withinTurn)}}};
    const Group secondary{tr("Secondary Sort Direction (S)"),
                          {{Option(1050, tr("Low to High"), highToLow, 0),
                            Option(1561, tr("High to Low"), highToLow, 1).AlsoWhile([this] { return highToLow; })}}};
    const Group pattern{tr("Cut Pattern"),
                        {{Option(1027, tr("Zig"), oneWay, 1),
                          Option(1028, tr("ZigZag"), oneWay, 0).AlsoWhile([this] { return oneWay != 1; })}}};
    return {{{holes, primary, secondary, Beside(pattern)}}};
  }

  void UpdateControls() override {
    // The spin is switched together with its field, so that it can't change the angle while
    // sorting is off.
    EnableWithSpin(startAngle, sortPoints);
    Enable({highToLow, oneWay}, sortPoints);
  }

  std::int32_t sortPoints = 0, removeDuplicates = 1, highToLow = 0, oneWay = 0;
  double startAngle = 0;
};

// The type must be the one that Page passes to its own base, otherwise the engage page would show
// pictures of another operation. The calls also fix the order in which the pages are added.
template <class Page>
void AddCyclePages(PageSet &pages, MopType type) {
  pages.Add<Page>();
  pages.Add<CDrillEngRetDlg>(type);
  pages.Add<CRegionSortParams>();
}

}  // namespace

void AddDrillingPages(PageSet &pages) { AddCyclePages<CDrillParams>(pages, MopType::Drilling); }
void AddTappingPages(PageSet &pages) { AddCyclePages<CTapParams>(pages, MopType::Tapping); }
void AddBoringPages(PageSet &pages) { AddCyclePages<CBoreParams>(pages, MopType::Boring); }
void AddReverseBoringPages(PageSet &pages) { AddCyclePages<CRBoreParams>(pages, MopType::ReverseBoring); }
