/*
 * Keeps a total depth split into a rough and a finish depth while any of the three is edited. An
 * edit goes through After, which runs the rule for that value and then shows the results. The
 * rules end in GiveSteps, which fills in a lacking step from the other band. Where the part tells
 * the depth, total and rough depth are greyed and the finish depth is no longer held to the total.
 */
#include "dialogs/groups/depths.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "cfiles/base/host/usermessage.h"

namespace {

using Band = DepthControl::Band;

constexpr ControlId kPickDepth{1574}, kPickTop{1338}, kRoughStepSlider{1578};
constexpr double kLeastDepth = 1e-6;
constexpr double kLargestTop = 1e11;  // beyond it the block's top means "not set"

// A band without depth lacks nothing: depth 0 with step 0 passes, depth 5 with step 0 does not.
bool LacksStep(const Band &band) { return band.depth >= kLeastDepth && band.perCut < kLeastDepth; }

}  // namespace

Ties<MopCutParams> DepthControl::CutTies() {
  const Tie<Cut> height{[this](const Cut &cut) { top = std::abs(cut.givenZ) <= kLargestTop ? cut.givenZ : 0; },
                        [this](Cut &cut) { cut.givenZ = top; }};
  // Must stay last in the list, since it works on the depths that the earlier ties load. It asks
  // the block for useModelDepth because that member is not tied here. In a drawing no part gives
  // the depths, so the total has to hold again.
  const auto holdAgain = [this](const Cut &cut) {
    if (cut.useModelDepth() && page.scene.isDrawing) OnTotalDepthChanged();
  };
  const Tie<Cut> total{holdAgain, [](Cut &) {}};
  return {{totalCutDepth, &Cut::totalDepth},
          {topEnabled, &Cut::useGivenZ},
          height,
          {rough.depth, &Cut::roughDepth},
          {rough.perCut, &Cut::roughStepdown},
          {finish.depth, &Cut::finishDepth},
          {finish.perCut, &Cut::finishStepdown},
          total};
}

// The order matters: typedDepth takes the total as the rule left it, so a typed total of -3 is
// kept as 0. The controls are refreshed last, to show what the rule changed.
Action DepthControl::After(Rule rule) {
  return [this, rule] {
    (this->*rule)();
    typedDepth = totalCutDepth;
    form.UpdateData(false);
  };
}

Number DepthControl::Depth(int id, double &member, int spinId, Rule rule) {
  // The arrows need no bound, because each rule brings a negative depth back to 0.
  const Arrows spin{spinId, page.scene.LengthStep(), NoBound()};
  return Number(id, member).Spin(spin).TypedInto(typedDepth).OnChange(After(rule));
}

// No rule runs here: a step moves no depth, so typedDepth stays as it is.
Number DepthControl::Step(int id, double &member, int spinId) {
  const Action show = [this] { form.UpdateData(false); };
  return Number(id, member).Spin({spinId, page.scene.LengthStep()}).OnChange(show).AboveZero();
}

void DepthControl::TakeBottom(const Vec3 &picked) {
  const Vec3 bottom = ToLocal(page.scene.frame(), picked);
  // With a top of 10 and a picked height of 4 the total is 6. A pick above the top gives a
  // negative total, which the rule turns into 0.
  totalCutDepth = (topEnabled ? top : page.scene.curveTop(bottom, startsAtIslands)) - bottom.z;
  After (&DepthControl::OnTotalDepthChanged)();
}

Group DepthControl::DescribeTotal(int picture) {
  const auto takeBottom = [this](const Vec3 &picked) { TakeBottom(picked); };
  // Changes the top alone. The total is measured down from it, so the bottom moves along.
  const auto takeTop = [this](const Vec3 &picked) { top = ToLocal(page.scene.frame(), picked).z; };
  return {tr("Cut Depth Control"),
          {{Label(tr("Total Cut Depth:")), Depth(1554, totalCutDepth, 1588, &DepthControl::OnTotalDepthChanged),
            page.HeightButton(kPickDepth, tr("Pick the bottom of the cut"), takeBottom)},
           {Check(1131, tr("Top (T)"), topEnabled).AnyCode(),
            Number(1077, top).Spin(1589, page.scene.LengthStep(), NoBound()),
            page.HeightButton(kPickTop, tr("Pick the top of the cut"), takeTop)}},
          {Picture(1138, picture)}};
}

Group DepthControl::DescribeSplit() {
  return {tr("Rough and Finish Depths"),
          {{Label(tr("Rough Depth:")), Depth(1586, rough.depth, 1587, &DepthControl::OnRoughDepthChanged),
            Slider(1593, rough.depth, totalCutDepth, After(&DepthControl::OnRoughDepthChanged))},
           {Label(tr("Finish Depth:")), Depth(1585, finish.depth, 1584, &DepthControl::OnFinishDepthChanged)},
           {Label(tr("Rough Depth/Cut:")), Step(1575, rough.perCut, 1576),
            Slider(kRoughStepSlider, rough.perCut, rough.depth).AboveZero()},
           {Label(tr("Finish Depth/Cut:")), Step(1577, finish.perCut, 1591),
            Slider(1581, finish.perCut, finish.depth).AboveZero()}}};
}

bool DepthControl::PartTellsDepth() const { return useModelDepth && !page.scene.isDrawing; }

void DepthControl::UpdateControls() {
  Enable(top, topEnabled, Greying::FieldAndSpin);
  Enable(kPickTop, topEnabled);
  // The finish depth is not greyed with these, so its rule has to cope with a depth told by the
  // part.
  Enable(totalCutDepth, !PartTellsDepth(), Greying::FieldAndSpin);
  Enable(rough.depth, !PartTellsDepth(), Greying::FieldAndSpin);
  Enable({kPickDepth, kRoughStepSlider}, !PartTellsDepth());
}

// The page sets useModelDepth before it calls this. When the part takes over, the numbers stay as
// they were.
void DepthControl::OnModelDepthChanged() {
  if (!PartTellsDepth()) OnTotalDepthChanged();
  form.UpdateData(false);
}

void DepthControl::Clear() {
  totalCutDepth = rough.depth = finish.depth = 0;
  form.UpdateData(false);
}

bool DepthControl::ConfirmSteps() const {
  // When the part tells the depth, rough.depth says nothing about how much is roughed, so a rough
  // step is asked for even if that depth is 0.
  const bool lacksRough = LacksStep(rough) || (PartTellsDepth() && rough.perCut < kLeastDepth);
  if (!lacksRough && !LacksStep(finish)) return true;
  appsup_ShowMessage({0, "\"%1\" must be more than 0.", {lacksRough ? "Rough Depth/Cut" : "Finish Depth/Cut"}});
  return false;
}

// What changes belongs to the rough depth, but for a total that is all finish depth.
void DepthControl::OnTotalDepthChanged() {
  // Read before the depths change. With rough 0 and finish 10, a new total of 12 is all finish;
  // with rough 8 and finish 2 it gives rough 10.
  const bool onlyFinishes = rough.depth <= 0 && finish.depth >= kLeastDepth;
  totalCutDepth = std::max(totalCutDepth, 0.0);
  if (onlyFinishes) {
    finish.depth = totalCutDepth;
  } else if (finish.depth > totalCutDepth) {
    // For a finish depth of 2 and a new total of 1, a finish step of 0.5 makes it all finish,
    // while a step of 2 makes it all rough.
    finish.depth = finish.perCut > totalCutDepth ? 0 : totalCutDepth;
  }
  rough.depth = DecimalSum(totalCutDepth, -finish.depth);
  GiveSteps();
}

// What was to be roughed is not finished in deeper steps.
void DepthControl::OnRoughDepthChanged() {
  // The limit of 0 is applied last, so it wins even over a negative total.
  rough.depth = std::max(std::min(rough.depth, totalCutDepth), 0.0);
  const double before = std::exchange(finish.depth, DecimalSum(totalCutDepth, -rough.depth));
  GiveSteps();
  // If the finish depth grows from 2 to 5 with steps of 3 rough and 4 finish, the finish step
  // drops to 3. A rough step of 0 is passed over, or it would wipe out the finish step.
  if (finish.depth > before && rough.perCut >= kLeastDepth) finish.perCut = std::min(finish.perCut, rough.perCut);
}

void DepthControl::OnFinishDepthChanged() {
  finish.depth = std::max(finish.depth, 0.0);
  if (!PartTellsDepth()) {
    finish.depth = std::min(finish.depth, std::max(totalCutDepth, 0.0));
    rough.depth = DecimalSum(totalCutDepth, -finish.depth);
  }
  GiveSteps();
}

// Older operations have no step where they had no depth: it then takes that of the other.
void DepthControl::GiveSteps() {
  // If both steps are lacking they stay so, and ConfirmSteps reports it.
  if (LacksStep(rough)) rough.perCut = finish.perCut;
  if (LacksStep(finish)) finish.perCut = rough.perCut;
}
