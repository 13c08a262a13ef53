/*
 * Builds the sheets of plain and advanced profiling. Both start from a common page with
 * tolerances, direction and start side. The plain page adds a total width and one step, while the
 * advanced sheet has a page of its own that divides the total into a rough and a finish width. On
 * that page each edit runs through one function that makes the widths add up again and redraws the
 * controls. The sheet function at the end chooses between the two sets of pages.
 */
#include <algorithm>

#include "dialogs/groups/patterns.h"
#include "dialogs/groups/tolerances.h"
#include "dialogs/pictures/walls.h"
#include "dialogs/planar/pages.h"
#include "dialogs/planar/planar.h"
#include "dialogs/roughing/CHRoughAdvParamsDlg.h"

namespace {

// What both "Cut Parameters" pages have. Their spins step by the tolerance at the start.
class ProfilePage : public OperationPage {
 protected:
  ProfilePage() : OperationPage(tr("Cut Parameters")) {}

  // CProfileParams puts its own ties after these, while the advanced page uses them as they are.
  Ties<Cut> CutTies() override {
    return {{side, &Cut::cutSide}, {detectSideFromModel, &Cut::sideFromModel}, {cornerCleanup, &Cut::cleanup}};
  }

  // Returns a column, so that a page can show it alone or append groups to it. The ids and the
  // bound of the stock spin are parameters because the two pages differ in them.
  Column CommonGroups(const Direction::Ids &ids, const Bound &stockBound) {
    const double step = tolerances.tolerance;
    const Group global = tolerances.Describe({.tolerance = 1562,
                                              .toleranceSpin = {1563, step},
                                              .stockSpin = {1464, step, stockBound},
                                              .compensation = 1616,
                                              .picture = Picture(1617, 341)});
    // A function, so that the picture follows later changes of the direction or the side.
    const auto picture = [this] { return kProfilePictures.NumberOf({direction.cutDirection, side}); };
    const Group ways = WithRows(direction.Describe(ids, {Picture(1068, picture)}),
                                {{Check(1319, tr("Corner Cleanup"), cornerCleanup)}});
    const Group start{tr("Cut Start Side "),
                      {{Option(1030, tr("Right"), side, CutSide::Right), Option(1029, tr("Left"), side, CutSide::Left)},
                       {Check(1318, tr("Determine using 3D Model"), detectSideFromModel).AnyCode()}}};
    return {global, ways, start};
  }

  PlanarTolerances tolerances{*this};

 private:
  // The side is greyed only if it is taken from the model and the scene is not a drawing. In a
  // drawing it stays open to the user even with the box checked.
  void UpdateControls() override { Enable(side, !detectSideFromModel || scene.isDrawing); }

  Direction direction{*this};
  CutSide side = CutSide::Right;
  std::int32_t detectSideFromModel = 0, cornerCleanup = 0;
};

class CProfileParams : public ProfilePage {
  Ties<Cut> CutTies() override {
    Ties<Cut> ties = ProfilePage::CutTies();
    ties.insert(ties.end(), {{totalCutWidth, &Cut::totalCutWidth}, {stepPerCut, &Cut::cutStep}});
    return ties;
  }

  Dialog Describe() override {
    const double step = 10 * tolerances.tolerance;
    // Gives a missing step a start value once a total is entered: total 5 with step 0 makes the
    // step 5, one cut over the whole width, while a step of 2 is kept. A negative total gives 0.
    // The negated test also catches a step that is not a number.
    const Action giveStep = [this] {
      if (!(stepPerCut > 0)) stepPerCut = std::max(totalCutWidth, 0.0);
      UpdateData(false);
    };
    // UpdateData(false) writes the members to the controls, which brings the slider in line with a
    // step changed in the field.
    const Action show = [this] { UpdateData(false); };
    Column column = CommonGroups({}, NoBound());
    column.push_back(
        {tr("Stepover Control"),
         {{Label(tr("Total Cut Width:")), Number(1554, totalCutWidth).Spin(1588, step, NoBound()).OnChange(giveStep)},
          {Label(tr("Step/Cut:")), Number(1577, stepPerCut).Spin({1591, step}).OnChange(show).AboveZero()},
          {Slider(1581, stepPerCut, totalCutWidth).AboveZero()}},
         {Picture(1138, 571)}});
    return {{column}};
  }

  double totalCutWidth = 0, stepPerCut = 0;
};

// Has no widths of its own, as these are on the step page. Unlike the plain page, it gives the
// stock spin a floor at the tolerance.
class CProfileParamsAdvPage : public ProfilePage {
  Dialog Describe() override { return {{CommonGroups({1236, 1070, 1072}, EachWay(FloorAt(tolerances.tolerance)))}}; }
};

// The total width is the rough width and the finish width; each is cut in steps of its own. The field in which it is
// stored is that of plain profiles, from which new operations of both kinds start.
class CProfileParamsStepover : public OperationPage {
 public:
  CProfileParamsStepover() : OperationPage(tr("Step Control")) {}

 private:
  // Also the smallest total that the arrow down can reach, and the amount that it takes from the
  // finish width.
  static constexpr double kWidthStep = 0.1;

  // Used for loading and for the test on saving. That test is an exact comparison, so both sides
  // have to be worked out in the same way. The kOnCurves mark is passed through and not replaced
  // by a sum.
  static double TotalOf(const Cut &cut) {
    return cut.totalCutWidth == kOnCurves ? kOnCurves : DecimalSum(cut.roughWidth, cut.finishWidth);
  }

  // The total is stored only once the user has changed it, or the next plain profile would cut as wide. Its tie comes
  // first, because it compares with the widths before.
  Ties<Cut> CutTies() override {
    // With widths 2 and 0.5 in the block, 2.5 is loaded, and an untouched page finds 2.5 again and
    // stores no total. If the user makes it 3, the page's rough width becomes 2.5, and 3 differs
    // from the block's 2.5, so it is stored. Had the new widths been written first, their sum
    // would already be 3 and the change would go unnoticed.
    return {{[this](const Cut &cut) { totalCutWidth = TotalOf(cut); },
             [this](Cut &cut) {
               if (totalCutWidth != TotalOf(cut)) cut.totalCutWidth = totalCutWidth;
             }},
            {roughWidth, &Cut::roughWidth},
            {finishWidth, &Cut::finishWidth},
            {roughStepPerCut, &Cut::roughStep},
            {finishStepPerCut, &Cut::finishStep},
            {finalLevelOnly, &Cut::finishOnlyAtBottom},
            {finishAfterRoughing, &Cut::finishAfterRoughing}};
  }

  Dialog Describe() override {
    // The first argument is the width to keep, the second takes the rest. An edited total uses
    // byFinish: with finish 1, going from 5 to 6 moves the rough width from 4 to 5. An edited
    // rough width, typed or set by the slider, uses byRough.
    const Action byFinish = [this] { ShareOut(finishWidth, roughWidth); },
                 byRough = [this] { ShareOut(roughWidth, finishWidth); };
    // This bound does more than limit the value: on the way down it also changes the finish width.
    const Bound ofTotal = [this](double before, double after) { return StepTotal(before, after); };
    const Group widths{tr("Cut Stepover Control"),
                       {{Label(tr("Total Cut Width:")), Width(1554, totalCutWidth, 1588, ofTotal, byFinish)},
                        {Label(tr("Rough Width:")), Width(1586, roughWidth, 1587, NoBound(), byRough)},
                        {Label(tr("Finish Width:")), Width(1585, finishWidth, 1584, NoBound(), byFinish)},
                        {Slider(1593, roughWidth, totalCutWidth, byRough)}},
                       {Picture(1138, 570)}};
    const Group steps{tr("Steps"),
                      {StepRow(tr("Rough Step/Cut:"), {1575, 1576, 1578}, roughStepPerCut, roughWidth),
                       StepRow(tr("Finish Step/Cut:"), {1577, 1591, 1581}, finishStepPerCut, finishWidth)}};
    const Group when{tr("Finishing Cuts"),
                     {{Check(1598, tr("Apply Finish Cuts only on Final Cut Level"), finalLevelOnly)},
                      {Check(1599, tr("Apply Finishing cuts only after all roughing cuts"), finishAfterRoughing)}}};
    return {{{widths, steps, when}}};
  }

  static Number Width(int id, double &member, int spinId, Bound bound, Action rule) {
    return Number(id, member).Spin(spinId, kWidthStep, std::move(bound)).OnChange(std::move(rule)).TakenWhileTyped();
  }

  struct StepIds {
    int field, spin, slider;
  };

  // The slider and the field work on the same step. The width is passed by reference to the
  // member, as the range of the slider depends on it.
  Row StepRow(const QString &label, StepIds ids, double &step, const double &width) {
    const Action show = [this] { UpdateData(false); };
    return {Label(label), Width(ids.field, step, ids.spin, EachWay(FloorAt(kWidthStep)), show).AboveZero(),
            Slider(ids.slider, step, width).AboveZero()};
  }

  // The arrow down takes from the finish width first; the arrow up adds to the rough width.
  double StepTotal(double before, double after) {
    // The finish width is left alone, so the byFinish that follows gives the whole increase to the
    // rough width.
    if (after > before) return after;
    // A step down to zero or below ends at 0.1 and leaves the finish width as it is.
    if (!(after > 0)) return kWidthStep;
    // From total 5 with finish 1, one step down gives 4.9 and 0.9, and byFinish then finds the
    // rough width still at 4. Once the finish width is 0, further steps come off the rough width.
    finishWidth = std::max(DecimalSum(finishWidth, -kWidthStep), 0.0);
    return after;
  }

  // Both arguments must be members of this page, since UpdateData shows the members afterwards.
  void ShareOut(double &kept, double &rest) {
    // Has to come first: std::clamp is undefined if its upper limit lies below the lower one.
    totalCutWidth = std::max(totalCutWidth, 0.0);
    // With a total of 5, a typed 7 becomes 5 and leaves 0 for the other width, and a typed -1
    // becomes 0 and leaves 5.
    kept = std::clamp(kept, 0.0, totalCutWidth);
    rest = DecimalSum(totalCutWidth, -kept);
    UpdateData(false);
  }

  double totalCutWidth = 0, roughWidth = 0, finishWidth = 0, roughStepPerCut = 0, finishStepPerCut = 0;
  std::int32_t finalLevelOnly = 0, finishAfterRoughing = 0;
};

}  // namespace

// The two kinds differ in order as well as in pages: the advanced sheet has entry and exit before
// the cut levels, the plain one after them. The page of advanced parameters closes both.
void CProfileParamsSheet::BuildPages() {
  if (type == MopType::AdvancedProfiling) {
    pages.Add<CProfileParamsAdvPage>();
    pages.Add<CProfileParamsStepover>();
    AddWallEntryExitPages(pages);
    pages.Add<CProfileCutLevelsAdvPage>();
    SetHelpID(1326);
  } else {
    pages.Add<CProfileParams>();
    pages.Add<CProfileCutLevelsAdvPage>();
    AddWallEntryExitPages(pages);
    SetHelpID(1231);
  }
  pages.Add<CHRoughAdvParamsDlg>();
  LoadPages();
}
