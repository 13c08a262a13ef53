/*
 * Builds the parameter sheets for remachining and for engraving, each with a page of its own
 * followed by shared ones. The two pages tie their members to the cut parameters, describe their
 * controls and enable them by the current choices. Both store their main choice in the pattern
 * field, recoded, since neither has a cutting pattern to keep there. Each BuildPages adds the
 * pages and sets the help number before it loads them.
 */
#include "dialogs/finishing/CVFinishEntryExitAdv.h"
#include "dialogs/groups/patterns.h"
#include "dialogs/groups/steps.h"
#include "dialogs/groups/tolerances.h"
#include "dialogs/planar/pages.h"
#include "dialogs/planar/planar.h"
#include "dialogs/roughing/CHRoughAdvParamsDlg.h"
#include "dialogs/roughing/CHRoughEngRetAdv.h"

namespace {

// Describes what an earlier operation left: its kind, its side if it was a profile, and its tool
// diameter.
class CRemachineParamsPage : public OperationPage {
 public:
  CRemachineParamsPage() : OperationPage(tr("Cut Parameters")) {}

 private:
  Ties<Cut> CutTies() override {
    return {
        Recoded(referenceKind, &Cut::pattern), {side, &Cut::cutSide}, {referenceToolDiameter, &Cut::refToolDiameter}};
  }

  Dialog Describe() override {
    const Group global = tolerances.Describe({.title = tr("Global Parameters"),
                                              .stockSpin = {1464, tolerances.tolerance, NoBound()},
                                              .picture = Picture(1069, 205)});
    return {{{global, ReferenceGroup(), InOneRow(direction.Describe({1049, 1048, 1383})),
              stepover.Describe({.scallop = {}})}}};
  }

  Group ReferenceGroup() {
    // Lets Left stand for each side but Right, so a stored value such as Inside still shows as one
    // of the two options.
    const auto notRight = [this] { return side != CutSide::Right; };
    return {tr("Reference Operation Parameters"),
            {{Heading(tr("Reference Operation "))},
             {Option(1050, tr("Part Offset (Facing)"), referenceKind, ReferenceKind::PartOffset)},
             {Option(1493, tr("Stock Offset (Pocketing)"), referenceKind, ReferenceKind::StockOffset)},
             {Option(1494, tr("Profiling"), referenceKind, ReferenceKind::Profiling),
              Option(1030, tr("Right"), side, CutSide::Right),
              Option(1029, tr("Left"), side, CutSide::Left).AlsoWhile(notRight)},
             {Heading(tr("Reference Tool Diameter "))},
             {Label(tr("Diameter (D)")), Number(107, referenceToolDiameter)}},
            {Picture(1492, 456)}};
  }

  // The side means something only for a profiling reference; for the others its options are
  // greyed.
  void UpdateControls() override { Enable(side, referenceKind == ReferenceKind::Profiling); }

  PlanarTolerances tolerances{*this};
  ReferenceKind referenceKind = ReferenceKind::PartOffset;
  CutSide side = CutSide::Right;
  double referenceToolDiameter = 0;
  Direction direction{*this};
  Stepover stepover{*this};
};

// Engraves on the curves or up to them. In the second case the side and V-cutting count, and the
// page suggests a side until the user has chosen one.
class CEngraveCutLevelsAdvPage : public OperationPage {
 public:
  explicit CEngraveCutLevelsAdvPage(bool isNewOperation) : OperationPage(tr("Cut Levels")), isNew(isNewOperation) {}

 private:
  // Of a closed curve that runs counter-clockwise.
  static constexpr CutSide kInside = CutSide::Left, kOutside = CutSide::Right;

  Ties<Cut> CutTies() override {
    return {{global.tolerance, &Cut::intol},
            Recoded(cutControl, &Cut::pattern),
            {side, &Cut::cutSide},
            {vCutting, &Cut::vCutting}};
  }

  Dialog Describe() override {
    // Once a side is clicked, the V-cutting box stops changing it.
    const Action keepSide = [this] { keepsSide = true; };
    const Group control{tr("Cut Control "),
                        {{Option(1048, tr("On Condition"), cutControl, EngraveControl::OnCurves).Then([this] {
                           // Clears the depth only if a new operation opened with V-cut letters
                           // and no depth was typed; a typed depth stays.
                           if (opensOnLetters && !depths.typedDepth) depths.Clear();
                         })},
                         {Option(1049, tr("To Condition"), cutControl, EngraveControl::ToCurves)},
                         {Option(1050, NumberedText(62091, "Inside"), side, kInside).Then(keepSide),
                          Option(1629, NumberedText(62092, "Outside"), side, kOutside).Then(keepSide)},
                         {Check(1318, tr("V-Cutting"), vCutting).Then([this] {
                           // Ticking suggests the inside and clearing the outside, as long as no
                           // side has been kept. After a switch from On Condition in a fresh
                           // sheet, a tick gives Left.
                           if (!keepsSide) side = vCutting ? kInside : kOutside;
                         })}},
                        {Picture(1618, [this] { return Carves() ? 573 : 574; })}};
    return {{{global.Describe(scene.metric), control, depths.DescribeTotal(572), depths.DescribeSplit()}}};
  }

  // Both flags record the state in which the page opens, so they are set once here and not in
  // UpdateControls, which follows later changes.
  void OnInitDialog() override {
    global.OnInitDialog(scene.metric);
    // An operation that already cuts to the curves brings a chosen side, which the V-cutting box
    // must not overwrite.
    keepsSide = Carves();
    opensOnLetters = isNew && Carves() && vCutting;
  }
  bool Confirms() override { return depths.ConfirmSteps(); }

  // Runs on the current choice: on the curves, side and V-cutting are greyed and the depths do not
  // start at islands.
  void UpdateControls() override {
    Enable({side, vCutting}, Carves());
    depths.startsAtIslands = Carves();
  }
  // The one test for cutting up to the curves; picture, enabling and depth start all go by it.
  bool Carves() const { return cutControl != EngraveControl::OnCurves; }

  EngravingTolerance global;
  EngraveControl cutControl = EngraveControl::OnCurves;
  CutSide side = kInside;
  std::int32_t vCutting = 0;
  DepthControl depths{*this};
  const bool isNew;
  bool keepsSide = false;       // the user has chosen it: in this sheet, or for the letters before
  bool opensOnLetters = false;  // their depth is none for a line round them
};

}  // namespace

void CRemachineParamsSheet::BuildPages() {
  pages.Add<CRemachineParamsPage>();
  pages.Add<CPocketCutLevelsAdvPage>();
  // The first type is the page that holds the other two.
  pages.AddNested<CHRoughEngRetAdv, CHRoughEngageAdv, CHRoughRetractAdv>();
  pages.Add<CHRoughAdvParamsDlg>();
  SetHelpID(1310);
  LoadPages();
}

void CEngraveParamsSheet::BuildPages() {
  // With no operation being edited the page counts as new, which opensOnLetters depends on.
  pages.Add<CEngraveCutLevelsAdvPage>(!EditedOperation());
  AddFinishEntryExitPages(pages, OtherLeads::Kept);
  SetHelpID(1340);
  LoadPages();
}
