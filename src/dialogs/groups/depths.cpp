#include "dialogs/groups/depths.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr ControlId kPickDepth{1574}, kPickTop{1338}, kRoughStepSlider{1578};
constexpr double kLeastDepth = 1e-6;
constexpr double kLargestTop = 1e11;  // beyond it the block's top means "not set"

}  // namespace

void DepthBand::LowerStep() {
  if (depth >= kLeastDepth) perCut = std::min(perCut, depth);
}

void DepthBand::FitStep() {
  if (perCut < kLeastDepth) perCut = std::max(depth, 0.0);
  LowerStep();
}

Ties<MopCutParams> DepthControl::CutTies() {
  const Tie<Cut> height{[this](const Cut &cut) { top = std::abs(cut.givenZ) <= kLargestTop ? cut.givenZ : 0; },
                        [this](Cut &cut) { cut.givenZ = top; }};
  return {{totalCutDepth, &Cut::totalDepth},    {topEnabled, &Cut::useGivenZ},       height,
          {rough.depth, &Cut::roughDepth},      {rough.perCut, &Cut::roughStepdown}, {finish.depth, &Cut::finishDepth},
          {finish.perCut, &Cut::finishStepdown}};
}

Action DepthControl::After(Rule rule) {
  return [this, rule] {
    (this->*rule)();
    FinalDepthClamp();
  };
}

Number DepthControl::Depth(int id, double &member, int spinId, Rule rule) {
  return Number(id, member).Spin(spinId, page.scene.LengthStep(), NoBound()).OnChange(After(rule));
}

Group DepthControl::DescribeTotal(int picture) {
  const auto takeBottom = [this](const Vec3 &point) {
    totalCutDepth = top - point.z;
    After (&DepthControl::OnTotalDepthChanged)();
  };
  return {tr("Cut Depth Control"),
          {{Label(tr("Total Cut Depth:")), Depth(1554, totalCutDepth, 1588, &DepthControl::OnTotalDepthChanged),
            page.PickButton(kPickDepth, tr("Pick the bottom of the cut"), takeBottom)},
           {Check(1131, tr("Top (T)"), topEnabled).AnyCode(),
            Number(1077, top).Spin(1589, page.scene.LengthStep(), NoBound()),
            page.PickButton(kPickTop, tr("Pick the top of the cut"), [this](const Vec3 &point) { top = point.z; })}},
          {Picture(1138, picture)}};
}

Group DepthControl::DescribeSplit() {
  constexpr Rule kRoughStep = &DepthControl::OnRoughDepthPerCutChanged,
                 kFinishStep = &DepthControl::OnFinishDepthPerCutChanged;
  return {tr("Rough and Finish Depths"),
          {{Label(tr("Rough Depth:")), Depth(1586, rough.depth, 1587, &DepthControl::OnRoughDepthChanged),
            Slider(1593, rough.depth, totalCutDepth, After(&DepthControl::OnRoughDepthChanged))},
           {Label(tr("Finish Depth:")), Depth(1585, finish.depth, 1584, &DepthControl::OnFinishDepthChanged)},
           {Label(tr("Rough Depth/Cut:")), Depth(1575, rough.perCut, 1576, kRoughStep),
            Slider(kRoughStepSlider, rough.perCut, rough.depth, After(kRoughStep))},
           {Label(tr("Finish Depth/Cut:")), Depth(1577, finish.perCut, 1591, kFinishStep),
            Slider(1581, finish.perCut, finish.depth, After(kFinishStep))}}};
}

void DepthControl::UpdateControls() {
  Enable(top, topEnabled, Greying::FieldAndSpin);
  Enable(kPickTop, topEnabled);
  Enable(totalCutDepth, !useModelDepth, Greying::FieldAndSpin);
  Enable(rough.depth, !useModelDepth, Greying::FieldAndSpin);
  Enable({kPickDepth, kRoughStepSlider}, !useModelDepth);
}

void DepthControl::FinalDepthClamp() {
  if (useModelDepth) {
    rough.depth = std::max(rough.depth, rough.perCut);
    if (finish.depth > 0) finish.depth = std::max(finish.depth, finish.perCut);
  } else {
    rough.LowerStep();
    finish.LowerStep();
  }
  form.UpdateData(false);
}

void DepthControl::OnModelDepthChanged() {
  if (!useModelDepth) OnTotalDepthChanged();
  FinalDepthClamp();
}

// What changes belongs to the rough depth, but for a total that is all finish depth.
void DepthControl::OnTotalDepthChanged() {
  const bool onlyFinishes = rough.depth <= 0 && finish.depth >= kLeastDepth;
  totalCutDepth = std::max(totalCutDepth, 0.0);
  if (onlyFinishes) {
    finish.depth = totalCutDepth;
  } else if (finish.depth > totalCutDepth) {
    finish.depth = finish.perCut > totalCutDepth ? 0 : totalCutDepth;
  }
  rough.depth = DecimalSum(totalCutDepth, -finish.depth);
  GiveSteps();
}

void DepthControl::OnRoughDepthChanged() {
  rough.depth = std::max(std::min(rough.depth, totalCutDepth), 0.0);
  finish.depth = DecimalSum(totalCutDepth, -rough.depth);
  GiveSteps();
  if (rough.perCut >= kLeastDepth) finish.perCut = std::min(finish.perCut, rough.perCut);
}

void DepthControl::OnFinishDepthChanged() {
  finish.depth = std::max(finish.depth, 0.0);
  if (!useModelDepth) {
    finish.depth = std::min(finish.depth, std::max(totalCutDepth, 0.0));
    rough.depth = DecimalSum(totalCutDepth, -finish.depth);
  }
  GiveSteps();
}

void DepthControl::OnRoughDepthPerCutChanged() {
  if (!useModelDepth) rough.FitStep();
}

// Older operations have no step where they had no depth: it then takes that of the other.
void DepthControl::GiveSteps() {
  const auto give = [](const DepthBand &other, DepthBand &band) {
    if (band.depth < kLeastDepth) return;
    if (band.perCut < kLeastDepth) band.perCut = other.perCut;
    band.FitStep();
  };
  give(finish, rough);
  give(rough, finish);
}
