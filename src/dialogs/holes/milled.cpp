/*
 * Builds the dialog pages for pocketing a hole and for milling a thread, and adds them to a
 * PageSet in the two functions at the end. Each page keeps its values in plain fields. Ties pair
 * those fields with members of a Cut or EntryExit block, and Describe binds controls to the same
 * fields, so a value passes between block and control by way of the field. UpdateControls greys
 * the inputs that the current choices leave without effect. The second thread page reads the
 * thread type from the first, which must therefore be added before it and outlive it.
 */
#include "dialogs/PageSet.h"
#include "dialogs/groups/leads.h"
#include "dialogs/groups/patterns.h"
#include "dialogs/groups/steps.h"
#include "dialogs/holes/holes.h"
#include "dialogs/pictures/helices.h"

namespace {

class CHolePocketingPage : public OperationPage {
 public:
  CHolePocketingPage() : OperationPage(tr("Cut Parameters")) {}

 private:
  Ties<Cut> CutTies() override {
    return {{tolerance, &Cut::intol}, {holeDepth, &Cut::holeDepth}, {holeDiameter, &Cut::holeDiameter}};
  }

  Dialog Describe() override {
    const Group global{tr("Global Parameters"),
                       {{Label(tr("Tolerance (t)")), Number(1557, tolerance).Spin({1558, 0.1})}},
                       {Picture(1573, 457)}};
    const Group hole{tr("Hole Parameters"),
                     {{Label(tr("Hole Depth (H)")), Number(1071, holeDepth).Spin({1456, 0.1})},
                      {Label(tr("Hole Diameter (D)")), Number(1072, holeDiameter).Spin({1437, 0.1})}}};
    // The picture is given as a function because the direction can change while the page is open.
    // It asks only whether the direction is Climb, so any other value shares the second picture.
    const Group ways = direction.Describe(
        {.mixed = kNoId, .wording = Direction::Wording::Cutting, .others = CutDirection::Conventional},
        {Picture(1569,
                 [this] { return kHolePocketPictures.NumberOf(direction.cutDirection == CutDirection::Climb); })});
    const Group step = stepover.Describe({.percent = {1065, 1064, {1454, 0.1}},
                                          .otherwise = StepoverMode::Scallop,
                                          .greying = Greying::FieldAndSpin,
                                          .pictures = {}});
    return {{{global, hole, ways, step}}};
  }

  double tolerance = 0, holeDepth = 0, holeDiameter = 0;
  Direction direction{*this};
  Stepover stepover{*this};
};

class CHolePocketingCutLevels : public OperationPage {
 public:
  CHolePocketingCutLevels() : OperationPage(tr("Cut Levels")) {}

 private:
  Dialog Describe() override {
    // 1071 and 1072 also number the hole depth and hole diameter on the cut parameters page, so a
    // control number identifies a control only together with its page.
    const Group step = stepdown.Describe({.percent = {1071, 1073, {1454, 0.1}},
                                          .distance = {1070, 1074, {1455, 0.1}},
                                          .count = {1072, 1058, {1456, 1}},
                                          .reservedIsCount = true,
                                          .greying = Greying::FieldAndSpin,
                                          .pictures = {}});
    return {{{WithRows(step, {{Picture(1137, 316).Large()}})}}};
  }

  Stepdown stepdown{*this};
};

class CHolePocketingEngRet : public OperationPage {
 public:
  // The flag is set in the body because links, a member, is fully constructed only by then.
  CHolePocketingEngRet() : OperationPage(tr("Entry/Exit")) { links.storedReversed = true; }

 private:
  // Both the angle and the height are tied, whichever of them is chosen, so the greyed one keeps
  // its value when a block is read and written back.
  Ties<EntryExit> EntryExitTies() override {
    return {{helixDiameter, &EntryExit::helixDiameter},
            {byHeight, &EntryExit::helixByHeight},
            {helixAngle, &EntryExit::helixAngle},
            {helixHeight, &EntryExit::helixHeight},
            {approachDistance, &EntryExit::verticalApproachDistance}};
  }

  Dialog Describe() override {
    // The pitch options stand for 0 and 1, but a block may hold another number. With 2 neither
    // option matches by itself; the AlsoWhile condition is then true and selects Height, which
    // agrees with UpdateControls, where any nonzero byHeight enables the height field.
    const Group helix{tr("Helical Engage"),
                      {{Label(tr("Helix Diameter (d)")), Number(1557, helixDiameter).Spin({1558, 0.1})},
                       {Label(tr("Approach Distance (D)")), Number(1069, approachDistance).Spin({1459, 0.1})},
                       {Heading(tr("Helix Pitch"))},
                       {Option(1054, tr("Angle (A)"), byHeight, 0), Number(1553, helixAngle).Spin({1554, 0.1})},
                       {Option(1055, tr("Height (H)"), byHeight, 1).AlsoWhile([this] { return byHeight; }),
                        Number(1555, helixHeight).Spin({1556, 0.1})}},
                      {Picture(1572, 499)}};
    return {{{helix, links.Describe({})}}};
  }

  void UpdateControls() override {
    EnableWithSpin(helixAngle, !byHeight);
    EnableWithSpin(helixHeight, byHeight);
  }

  double helixDiameter = 0, approachDistance = 0, helixAngle = 0, helixHeight = 0;
  std::int32_t byHeight = 0;
  CutTransfer links{*this};
};

class CThreadParams : public OperationPage {
 public:
  CThreadParams() : OperationPage(tr("Cut Parameters")) {}

  // Public because the entry and exit page reads it to choose its own picture.
  ThreadType threadType = ThreadType::Internal;

 private:
  // Two settings control the steps: finishStepoverMode holds whether there are several, by way of
  // Recoded, and stepoverMode holds how their number is found. They are tied separately, so the
  // mode is kept while multiple steps are off.
  Ties<Cut> CutTies() override {
    return {{threadType, &Cut::threadType},
            {threadHand, &Cut::threadHand},
            {threadDiameter, &Cut::threadDiameter},
            {threadLength, &Cut::threadLength},
            {leadCount, &Cut::leadCount},
            {startAngle, &Cut::threadStartAngle},
            Recoded(multipleSteps, &Cut::finishStepoverMode),
            {totalCutWidth, &Cut::threadWidth},
            {stepMode, &Cut::stepoverMode},
            {cutCount, &Cut::passCount},
            {widthPercent, &Cut::stepoverPercent}};
  }

  Dialog Describe() override {
    // A stored code that is neither Internal nor External counts as External, and below, one that
    // is neither Right nor Left counts as Left, so that one option of each pair is always
    // selected.
    const Group type{tr("Thread Type"),
                     {{Option(1608, tr("Internal"), threadType, ThreadType::Internal)},
                      {Option(1609, tr("External"), threadType, ThreadType::External).AlsoWhile([this] {
                        return threadType != ThreadType::Internal;
                      })}}};
    const Group hand{tr("Thread Hand"),
                     {{Option(1050, tr("Right"), threadHand, ThreadHand::Right)},
                      {Option(1607, tr("Left"), threadHand, ThreadHand::Left).AlsoWhile([this] {
                        return threadHand != ThreadHand::Right;
                      })}}};
    const Group ways = direction.Describe(
        {.mixed = kNoId, .wording = Direction::Wording::Short, .others = CutDirection::Conventional});
    return {{{type, Beside(hand), Beside(ways), ThreadGroup(), StepsGroup()}}};
  }

  Group ThreadGroup() {
    const double step = scene.LengthStep();
    // The choice depends on controls of three different groups, so it reads the fields anew at
    // each call instead of copying them when the page is described.
    const auto picture = [this] {
      return kThreadPictures.NumberOf({threadType, threadHand, direction.cutDirection == CutDirection::Climb});
    };
    // The pitch has no field of its own; the note tells the user how it follows from the two above
    // it. A length of 30 with 10 leads means a pitch of 3.
    return {tr("Thread Parameters "),
            {{Label(tr("Major/Minor Diameter")), Number(1612, threadDiameter).Spin({1613, step})},
             {Label(tr("Thread Length (L)")), Number(1602, threadLength).Spin({1610, step})},
             {Label(tr("Number of Leads")), Number(1604, leadCount).Spin({1606, 1})},
             {Note(tr("Pitch = Thread Length / Number of Leads"))},
             {Label(tr("Start Angle (A)")),
              Number(1619, startAngle).Spin(1618, 1, EachWay(FloorAt(1), UpTo(360, NoBound())))}},
            {Picture(1549, picture)}};
  }

  Group StepsGroup() {
    // A single cut would not be multiple steps, so the spin stops at two in both directions: down
    // from 2 gives 1, which becomes 2, and up from 0 gives 1, which also becomes 2.
    const Bound atLeastTwo = EachWay([](double, double after) { return std::max(after, 2.0); });
    // All of the width in one step would leave nothing to divide, so going up stops short of 100.
    // With the step of 5, 90 goes to 95, then 100 is turned into 99, and from there 104 into 99
    // again.
    const Bound belowAll = EachWay(FloorAt(1), [](double, double after) { return after < 100 ? after : 99; });
    return {tr("Stepover Control "),
            {{Check(1318, tr("Multiple Steps"), multipleSteps)},
             {Label(tr("Total Cut Width (W)")), Number(1624, totalCutWidth).Spin({1625, scene.LengthStep()})},
             {Option(1503, tr("Number of Cuts"), stepMode, StepoverMode::PassCount),
              Number(1621, cutCount).Spin(1620, 1, atLeastTwo)},
             {Option(1051, tr("% Total Width"), stepMode, StepoverMode::PercentOfWidth),
              Number(1626, widthPercent).Spin(1627, 5, belowAll)}},
            {Picture(1556, 487)}};
  }

  // A field needs both the check and its own mode, so the number of cuts and the percentage are
  // never enabled together. The total width depends on the check alone.
  void UpdateControls() override {
    Enable(stepMode, multipleSteps);
    EnableWithSpin(totalCutWidth, multipleSteps);
    EnableWithSpin(cutCount, multipleSteps && stepMode == StepoverMode::PassCount);
    EnableWithSpin(widthPercent, multipleSteps && stepMode == StepoverMode::PercentOfWidth);
  }

  ThreadHand threadHand = ThreadHand::Right;
  Direction direction{*this};
  double threadDiameter = 0, threadLength = 0, startAngle = 0, totalCutWidth = 0, widthPercent = 0;
  std::int32_t leadCount = 0, multipleSteps = 0, cutCount = 0;
  StepoverMode stepMode = StepoverMode::PassCount;
};

// The way out is always the way in.
class CThreadEngRet : public OperationPage {
 public:
  explicit CThreadEngRet(const CThreadParams &first) : OperationPage(tr("Entry/Exit")), thread(first) {}

 private:
  // Ties one check to a pair of codes, for the way in and the way out. `on` is captured by
  // reference and must therefore be a field that lives as long as the tie; the member pointers and
  // `kind` are copied.
  template <class Code>
  static Tie<EntryExit> BothWays(std::int32_t &on, Code EntryExit::*in, Code EntryExit::*out, Code kind) {
    // Reading looks at the way in alone, and writing sets both. A block with None in and an arc
    // out is read as off and written back with None twice; a way in of some other kind is read as
    // on and written back as `kind`.
    return {[&on, in](const EntryExit &block) { on = block.*in != Code::None; },
            [&on, in, out, kind](EntryExit &block) { block.*in = block.*out = on ? kind : Code::None; }};
  }

  Ties<EntryExit> EntryExitTies() override {
    return {BothWays(linearApproach, &EntryExit::approachMode, &EntryExit::departureMode, Approach::Line),
            BothWays(radialEngage, &EntryExit::engageKind, &EntryExit::retractKind, LeadKind::Arc),
            {approachLength, &EntryExit::approachLineLength, &EntryExit::departureLineLength},
            {edgeClearance, &EntryExit::edgeClearance, &EntryExit::departureDistance}};
  }

  Dialog Describe() override {
    const double step = scene.LengthStep();
    const Bound bound = EachWay(BelowZeroTo(step));
    const Group approach{tr("Approach/Departure "),
                         {{Check(1125, tr("Linear "), linearApproach)},
                          {Label(tr("Length")), Number(1639, approachLength).Spin(1476, step, bound)}}};
    const Group engage{tr("Engage/Retract "),
                       {{Check(1066, tr("Radial Engage/Retract"), radialEngage)},
                        {Label(tr("Edge Clearance")), Number(1638, edgeClearance).Spin(1458, step, bound)}}};
    const auto picture = [this] {
      return ThreadLeadPicture({thread.threadType, linearApproach != 0, radialEngage != 0});
    };
    return {{{approach, Beside(engage), {tr("Entry and Exit"), {{Picture(1557, picture).Large()}}}}}};
  }

  // The thread type may have been changed on the other page while this one was hidden, and no
  // control here reports that, so the choices are shown again each time the page comes up.
  void OnSetActive() override { ShowChoices(); }

  void UpdateControls() override {
    EnableWithSpin(approachLength, linearApproach);
    EnableWithSpin(edgeClearance, radialEngage);
  }

  // Held by reference, not as a copy of the type, so that the picture follows later changes on
  // that page.
  const CThreadParams &thread;
  std::int32_t linearApproach = 0, radialEngage = 0;
  double approachLength = 0, edgeClearance = 0;
};

}  // namespace

void AddHolePocketingPages(PageSet &pages) {
  pages.Add<CHolePocketingPage>();
  pages.Add<CHolePocketingCutLevels>();
  pages.Add<CHolePocketingEngRet>();
}

// The inner Add has to run first, since its result, the parameters page, is what the constructor
// of the entry page receives.
void AddThreadMillingPages(PageSet &pages) { pages.Add<CThreadEngRet>(pages.Add<CThreadParams>()); }
