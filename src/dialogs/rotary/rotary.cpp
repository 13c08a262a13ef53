/*
 * Supplies the pages for turning the table and for finishing and engraving on the rotary axis. The
 * table page keeps a working copy of the rotation, passes it to the scene for preview at each
 * change and reports at the end whether it was kept. The finishing and engraving pages tie their
 * members to the cut parameters, and the finishing pages show values taken from the part where the
 * block has none. The page classes are local, so callers reach them through the three functions at
 * the end.
 */
#include "dialogs/rotary/rotary.h"

#include <cfloat>

#include "dialogs/PageSet.h"
#include "dialogs/groups/passes.h"
#include "dialogs/groups/patterns.h"
#include "dialogs/groups/steps.h"
#include "dialogs/groups/tolerances.h"
#include "dialogs/pictures/rotary.h"

namespace {

// Every change is shown in the view at once.
class CFourthAxisRotate : public OperationPage {
 public:
  CFourthAxisRotate() : OperationPage(tr("Rotate Table")) {}

 private:
  // Copies the whole block in both directions instead of single fields, so values without a
  // control here are carried along, and the preview gets a complete block.
  Ties<MopRotateParams> RotationTies() override {
    return {{[this](const MopRotateParams &rotation) { live = rotation; },
             [this](MopRotateParams &rotation) { rotation = live; }}};
  }

  Dialog Describe() override {
    const Action preview = [this] { Preview(); };
    // Any direction other than 0 marks the clockwise button, so a stored 2 would show as clockwise
    // too.
    const auto clockwise = [this] { return live.direction; };
    const Group turn{tr("Table Rotation"),
                     {{Label(tr("Table Rotation Angle:")),
                       Number(1054, live.angle).Spin(1148, 5, NoBound()).OnEdit(preview).OnChange(preview)},
                      {Option(1395, tr("Counter Clockwise"), live.direction, 0).Then(preview)},
                      {Option(1396, tr("Clockwise"), live.direction, 1).AlsoWhile(clockwise).Then(preview)}},
                     {Picture(kNoId, 390)}};
    return {{{turn}}};
  }

  // Shows the loaded rotation as the page opens, before the user has changed anything.
  void OnInitDialog() override { Preview(); }
  // OK and Cancel both end the preview, and the flag tells the scene whether the rotation is to
  // stay.
  void OnOK() override { EndPreview(true); }
  void OnCancel() override { EndPreview(false); }

  // The scene may come without this function, in which case the page works without a preview. The
  // same holds for the one that ends it.
  void Preview() const {
    if (scene.previewRotation) scene.previewRotation(live);
  }
  void EndPreview(bool kept) const {
    if (scene.endRotationPreview) scene.endRotationPreview(kept);
  }

  MopRotateParams live;
};

class C4thAxisParallelFinishParams : public OperationPage {
 public:
  C4thAxisParallelFinishParams() : OperationPage(tr("Cut Parameters")) {}

 private:
  // The order of the passes is stored in the field that profiling uses for the cut side: Bottom
  // means low to high, Top means high to low.
  static constexpr CutSide kLowToHigh = CutSide::Bottom, kHighToLow = CutSide::Top;

  // The limits run along the rotary axis, so the part's extent is read in X or in Y. The largest
  // double, negative for the low limit, marks a limit that is not set. For a part from X 0 to X
  // 120 turning about X, the page then shows 0 and 120.
  Ties<Cut> CutTies() override {
    const BoundingBox part = scene.PartOrOrigin();
    const int axis = scene.rotaryAboutX ? 0 : 1;
    return {OnceChanged<Cut>(lowLimit, &Cut::lowLimit, -DBL_MAX, part.min[axis]),
            OnceChanged<Cut>(highLimit, &Cut::highLimit, DBL_MAX, part.max[axis]),
            {startAngle, &Cut::startAngle},
            {endAngle, &Cut::endAngle},
            Recoded(cutAxis, &Cut::pattern),
            {cutOrder, &Cut::cutSide}};
  }

  Dialog Describe() override {
    // Every side but Bottom counts as high to low. A block that still holds Right, say, gets the
    // second button and the matching picture.
    const auto downwards = [this] { return cutOrder != kLowToHigh; };
    const Group direction{tr("Cut Direction"),
                          {{Option(1048, tr("Across Axis"), cutAxis, RotaryCut::AcrossAxis)},
                           {Option(1049, tr("Along Axis"), cutAxis, RotaryCut::AlongAxis)}}};
    const Group order{tr("Cut Order"),
                      {{Option(1029, tr("Low to High"), cutOrder, kLowToHigh)},
                       {Option(1030, tr("High To Low"), cutOrder, kHighToLow).AlsoWhile(downwards)}}};
    // Copies the local function and zigzag's owner pointer into the lambda, because the picture is
    // asked for after Describe has returned.
    const auto picture = [=, this] { return kRotaryPassPictures.NumberOf({cutAxis, downwards(), zigzag.OneWay()}); };
    const Group limits{
        tr("Cut Containment"),
        {{Label(tr("Low Value (L)")), Number(1421, lowLimit).Spin(1334, scene.LengthStep(), NoBound())},
         {Label(tr("High Value (H)")), Number(1422, highLimit).Spin(1336, scene.LengthStep(), NoBound())},
         {Label(tr("Start Angle (S)")), Number(1423, startAngle).Spin(1335, 1, NoBound())},
         {Label(tr("End Angle (E)")), Number(1424, endAngle).Spin(1337, 1, NoBound())}},
        {Picture(1068, picture)}};
    return {
        {{tolerances.Describe(kNoId), direction, Beside(zigzag.Describe(tr("Cut Pattern"))), Beside(order), limits}}};
  }

  // Brings codes this page does not offer back to ones it does, so that a button is marked in each
  // group: any other pattern becomes AlongAxis, and a cut pattern beyond kZig becomes kZigZag. The
  // members are tied, so saving stores the corrected values.
  void OnInitDialog() override {
    if (cutAxis != RotaryCut::AcrossAxis) cutAxis = RotaryCut::AlongAxis;
    if (zigzag.cutPattern > Zigzag::kZig) zigzag.cutPattern = Zigzag::kZigZag;
  }

  Tolerances tolerances{*this};
  RotaryCut cutAxis = RotaryCut::AlongAxis;
  Zigzag zigzag{*this};
  CutSide cutOrder = kLowToHigh;
  double lowLimit = 0, highLimit = 0, startAngle = 0, endAngle = 0;
};

// Top and bottom are distances from the finished surface.
class C4AxisParallelStepControl : public OperationPage {
 public:
  C4AxisParallelStepControl() : OperationPage(tr("Step Control")) {}

 private:
  // A top or bottom that is not set, marked by the largest double or its negative, starts from the
  // height of the part: a quarter for the top and an eighth for the bottom. A part 40 high gives
  // 10 and 5.
  Ties<Cut> CutTies() override {
    const double height = bbox_Size(scene.PartOrOrigin()).z;
    return {Switch(topOn, &Cut::useGivenZ),
            UnlessNotSet<Cut>(topValue, &Cut::givenZ, DBL_MAX, height / 4),
            {bottomOn, &Cut::useBottomZ},
            UnlessNotSet<Cut>(bottomValue, &Cut::bottomZ, -DBL_MAX, height / 8)};
  }

  Dialog Describe() override {
    // One bound shared by the spins of the step over, the bottom and the step down. The top spin
    // has a different one.
    const Bound positive = DownWhilePositive();
    const Group across = stepover.Describe({.percent = {1065, 1064, {1334, 1, positive}},
                                            .distance = {1066, 1063, {1435, 0.1, positive}},
                                            .scallop = {},
                                            .otherwise = std::nullopt});
    const Group levels{
        tr("Cut Levels"),
        {{Check(1131, tr("Top (T)"), topOn), Number(1436, topValue).Spin(1135, 0.1, BelowZeroTo(0))},
         {Check(1132, tr("Bottom (B)"), bottomOn).AnyCode(), Number(1434, bottomValue).Spin(1136, 0.1, positive)}},
        {Picture(1085, 428)}};
    const Group down = stepdown.Describe({.percent = {1632, 1069, {1335, 0.1, positive}},
                                          .distance = {1067, 1070, {1437, 0.1, positive}},
                                          .pictures = {}});
    return {{{across, levels, down}}};
  }

  // Each value is greyed together with its spin while its box is unchecked, hence EnableWithSpin
  // and not Enable.
  void UpdateControls() override {
    EnableWithSpin(topValue, topOn);
    EnableWithSpin(bottomValue, bottomOn);
  }

  Stepover stepover{*this};
  std::int32_t topOn = 0, bottomOn = 0;
  double topValue = 0, bottomValue = 0;
  Stepdown stepdown{*this};
};

class C4AxisEngrave : public OperationPage {
 public:
  C4AxisEngrave() : OperationPage(tr("Cut Levels")) {}

 private:
  // The page shows a single tolerance, which is tied to both intol and outtol.
  Ties<Cut> CutTies() override {
    return {{global.tolerance, &Cut::intol, &Cut::outtol}, {projectCurves, &Cut::projectToPart}};
  }

  Dialog Describe() override {
    const Group first = WithRows(global.Describe(scene.metric),
                                 {{Check(1373, tr("Project Curve(s) to Model"), projectCurves).AnyCode()}});
    return {{{first, passes.Describe(tr("R Depth (Rr)"), tr("R Depth (Rf)"), 429)}}};
  }

  // Unlike passes, this group is not constructed with the page, so the page has to pass the call
  // on and supply the units.
  void OnInitDialog() override { global.OnInitDialog(scene.metric); }

  EngravingTolerance global;
  std::int32_t projectCurves = 0;
  CountedPasses passes{*this};
};

}  // namespace

void AddRotateTablePages(PageSet &pages) { pages.Add<CFourthAxisRotate>(); }

// The cut parameters come before the step control.
void AddFourthAxisFinishingPages(PageSet &pages) {
  pages.Add<C4thAxisParallelFinishParams>();
  pages.Add<C4AxisParallelStepControl>();
}

void AddFourthAxisEngravingPages(PageSet &pages) { pages.Add<C4AxisEngrave>(); }
