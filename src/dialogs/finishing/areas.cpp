/*
 * Builds the tabs of the finishing operations that cover areas: a lower Z limit, a page for hills
 * chosen by steepness, and two pages that share their pattern and stepover through a common base.
 * A page ties its own fields to the cut block, while its tolerance, pattern and stepover members
 * are constructed with the page and describe their own groups. The functions at the end fix the
 * order of the tabs, which is also the order in which the pages load and save.
 */
#include <cfloat>

#include "dialogs/PageSet.h"
#include "dialogs/finishing/CVFinishEntryExitAdv.h"
#include "dialogs/finishing/finishing.h"
#include "dialogs/roughing/CHRoughAdvParamsDlg.h"
#include "dialogs/roughing/CPlungeRoughParams.h"

namespace {

// The arrows step by 1 and have a bound for each way, 0 at the lower end and 90 at the upper.
Arrows SlopeSpin(int id) { return {id, 1, EachWay(BelowZeroTo(0), UpTo(90, NoBound()))}; }

class CFinishZLevels : public OperationPage {
 public:
  CFinishZLevels() : OperationPage(tr("Z Containment")) {}

 private:
  // A stored -DBL_MAX means that no bottom is set; the page then offers the lowest Z of the part,
  // say -25, or 0 without a valid part box. The scene can be read here but not in the constructor,
  // because PageSet assigns it after the page is made.
  Ties<Cut> CutTies() override {
    return {{bottomEnabled, &Cut::useBottomZ},
            UnlessNotSet<Cut>(bottom, &Cut::bottomZ, -DBL_MAX, scene.PartOrOrigin().min.z)};
  }

  Dialog Describe() override {
    // With the check off, the step is undone by returning the value before it. The switch is read
    // at each step, so the bound follows the check without a new description of the page.
    const Bound whileEnabled = [this](double before, double after) { return bottomEnabled ? after : before; };
    const Group limit{tr("Z Containment "),
                      {{Check(1132, tr("Do not cut below Z value (B)"), bottomEnabled).AnyCode(),
                        Number(1079, bottom).Spin(1136, scene.LengthStep(), whileEnabled)},
                       {Picture(1138, 222).Large()}}};
    return {.columns = {{limit}}, .clicksReportRefusals = true};
  }

  void UpdateControls() override { Enable(bottom, bottomEnabled); }

  std::int32_t bottomEnabled = 0;
  double bottom = 0;
};

class CHillParamsDlg : public OperationPage {
 public:
  CHillParamsDlg() : OperationPage(tr("Cut Parameters")) {}

 private:
  Ties<Cut> CutTies() override {
    return {{previousCutAngle, &Cut::cutAngle}, {steepAngle, &Cut::steepAngle}, {hillPattern, &Cut::steepOption}};
  }

  Dialog Describe() override {
    const Group region{tr("Region Control"),
                       {{Label(tr("Steepness Angle (A)")), Number(1196, steepAngle).Spin(SlopeSpin(1474))},
                        {Label(tr("Previous Cut Angle")), Number(1054, previousCutAngle).Spin(1475, 1, NoBound())},
                        {Option(1048, tr("Cut cross direction Only"), hillPattern, SteepOption::CrossOnly)},
                        {Option(1049, tr("Cut both directions"), hillPattern, SteepOption::BothDirections)}},
                       {Picture(1076, 234)}};
    // The start row and the direction group further on come from the same `lines` member, so they
    // share its state although they stand in different groups.
    const Group start = InOneColumn({tr("Start Side"), {lines.StartRow()}});
    const Group step =
        stepover.Describe({.percent = {1065, 1064, PercentSpin(1454)}, .pictures = {Picture(1088, 206)}});
    return {
        {{tolerances.Describe(1072, tolerances.Larger()), region, start, Beside(lines.DescribeDirection({})), step}}};
  }

  Tolerances tolerances{*this};
  double previousCutAngle = 0, steepAngle = 0;
  SteepOption hillPattern = SteepOption::CrossOnly;
  ParallelLines lines{*this};
  Stepover stepover{*this};
};

// Neither page offers the offsets of the part: they become those of the area.
class AreaPage : public OperationPage {
 protected:
  AreaPage() : OperationPage(tr("Cut Parameters")) {}

  // Changes only the page's copy, so the block keeps its code until the sheet is saved. Without
  // it, no option would match a stored PartOffset.
  void OnInitDialog() override {
    if (pattern.cutPattern == CutPattern::PartOffset) pattern.cutPattern = CutPattern::Offset;
  }

  Tolerances tolerances{*this};
  AreaPattern pattern{*this};
  Stepover stepover{*this};
};

class CPlateauParamsDlg : public AreaPage {
  Ties<Cut> CutTies() override { return {{flatAngle, &Cut::flatAngle}}; }

  Dialog Describe() override {
    const Group region{tr("Region Control "),
                       {{Note(tr("Machine Regions Flatter than"))},
                        {Label(tr("Angle (A)")), Number(1467, flatAngle).Spin(SlopeSpin(1149))}},
                       {Picture(1076, 235)}};
    const Group patterns =
        pattern.DescribePattern({{Option(1030, tr("Offset"), pattern.cutPattern, CutPattern::Offset)}});
    // The arrows of the linear angle have 0 as their lower bound here and 1 on the pocket page.
    return {
        .columns = {{tolerances.Describe(1069, tolerances.Larger()), region, patterns, pattern.DescribeDirection(),
                     pattern.DescribeOffset(tr("Offset Start Point")), pattern.DescribeLinear(EachWay(BelowZeroTo(0))),
                     stepover.Describe({.percent = {1065, 1064, PercentSpin(1454)}})}},
        .smallPictures = true};
  }

  double flatAngle = 0;
};

class C3AXPocketParamsPage : public AreaPage {
 public:
  // Set at construction, before the pattern is loaded or described. Describe adds the 3-D option
  // itself, so the flag and that option have to agree.
  C3AXPocketParamsPage() { pattern.offers3D = true; }

 private:
  Dialog Describe() override {
    const Group patterns =
        pattern.DescribePattern({{Option(1030, tr("2-D Offset"), pattern.cutPattern, CutPattern::Offset)},
                                 {Option(1029, tr("3-D Offset"), pattern.cutPattern, CutPattern::Offset3D)}});
    return {{{tolerances.Describe(1069, tolerances.Larger()), patterns, pattern.DescribeDirection(),
              pattern.DescribeOffset(tr("Pocket Start Point")), pattern.DescribeLinear(EachWay(BelowZeroTo(1))),
              stepover.Describe({.percent = {1065, 1064, {1454, 0.1}}})}}};
  }
};

}  // namespace

// The first tab is a roughing page that this sheet reuses, so a change to that page shows up here
// too.
void AddParallelFinishingPages(PageSet &pages) {
  pages.Add<CPlungeRoughParams>();
  pages.Add<CFinishZLevels>();
  AddFinishEntryExitPages(pages);
}

void AddParallelHillPages(PageSet &pages) {
  pages.Add<CHillParamsDlg>();
  AddFinishEntryExitPages(pages);
}

void AddPlateauPages(PageSet &pages) {
  pages.Add<CPlateauParamsDlg>();
  AddFinishEntryExitPages(pages);
}

// The advanced roughing page comes last. Where it carries a shared field that an earlier tab has
// changed as well, its own change is the one that counts.
void AddPocketFinishingPages(PageSet &pages) {
  pages.Add<C3AXPocketParamsPage>();
  AddFinishEntryExitPages(pages);
  pages.Add<CHRoughAdvParamsDlg>();
}
