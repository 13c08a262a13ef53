/*
 * Builds the sheets of facing and pocketing. A pattern page offers a set of cut patterns, each
 * with its own dialog: loading fills the dialogs of all offers, and saving asks only the dialog of
 * the pattern chosen at that moment. The derived pages differ mainly in the offers they fill in,
 * which has to be done before the ties or the description are used. The two sheet functions at the
 * end pick the pages by operation type, add them in order and load them last.
 */
#include "classlib/controls/Embedded.h"
#include "dialogs/groups/tolerances.h"
#include "dialogs/pictures/walls.h"
#include "dialogs/planar/PatternDialogs.h"
#include "dialogs/planar/pages.h"
#include "dialogs/planar/planar.h"
#include "dialogs/roughing/CHRoughAdvParamsDlg.h"
#include "dialogs/roughing/CHRoughEngRetAdv.h"

namespace {

// "Roughing": the choice of a pattern, and below it that pattern's dialog.
class PatternPage : public OperationPage {
 protected:
  // Ties a radio button to a stored pattern code and to the dialog shown for it. The dialog is not
  // owned here: the pointer leads to a member of the derived page.
  struct Offer {
    int id;
    QString label;
    CutPattern code;
    PatternDialog *dialog;
  };

  PatternPage() : OperationPage(tr("Roughing")) {}

  // Filled by the constructors of the derived pages. The pointers lead into the page itself, so a
  // copied page would still point at the dialogs of the first one.
  std::vector<Offer> offers;
  bool stockStays = true;  // no pass of this operation takes it, though the page is called "Roughing"

 private:
  Ties<Cut> CutTies() override {
    // Fills the dialogs of all offers, not just the chosen one, so that switching to another
    // pattern shows the block's values there too.
    const auto load = [this](const Cut &cut) {
      for (const Offer &offer : offers) offer.dialog->LoadFromCutParams(cut);
    };
    // Only the chosen dialog writes, so what was typed under a pattern that the user then left
    // does not reach the block. If the stored pattern is not on offer, no dialog writes.
    const auto save = [this](Cut &cut) {
      if (Chosen()) Chosen()->SaveToCutParams(cut);
    };
    return {{cutPattern, &Cut::pattern}, {load, save}};
  }

  Dialog Describe() override {
    Row options;
    std::vector<Form *> dialogs;
    // The buttons and the dialogs are collected in the same order, that of the offers. An offer
    // added in a constructor needs no change here.
    for (const Offer &offer : offers) {
      options.push_back(Option(offer.id, offer.label, cutPattern, offer.code));
      dialogs.push_back(offer.dialog);
    }
    // The choice is handed over as a function, because cutPattern can change after this
    // description has been built.
    const Group details{{}, {{Embedded(*this, dialogs, [this] { return Chosen(); })}}};
    Group global = tolerances.Describe({});
    if (stockStays) global.rows.push_back({Note(tr("The stock stays on the walls."))});
    return {{{global, {tr("Cut Pattern"), {options}}, details}}};
  }

  // Finds the offer whose code equals cutPattern. Null if there is none: the facing page, for
  // example, offers PartOffset and Linear, so a block with Spiral gives null, and callers must
  // allow for it.
  PatternDialog *Chosen() const {
    const auto found = std::ranges::find(offers, cutPattern, &Offer::code);
    return found == offers.end() ? nullptr : found->dialog;
  }

  PlanarTolerances tolerances{*this};
  CutPattern cutPattern = CutPattern::Linear;
};

class CFaceParamsAdv : public PatternPage {
 public:
  CFaceParamsAdv() {
    // The dialogs are members and already constructed when this body runs, so their addresses can
    // be taken here.
    offers = {{1605, tr("Island Offset Cuts"), CutPattern::PartOffset, &islandOffsetDialog},
              {1606, tr("Linear Cuts"), CutPattern::Linear, &linearDialog}};
  }

 private:
  CIslandOffsetCutsDlg islandOffsetDialog;
  CLinearCutsDlg linearDialog;
};

class CPocketParamsAdvRough : public PatternPage {
 public:
  explicit CPocketParamsAdvRough(bool finishes) {
    // Advanced pocketing has a finishing page and passes true, which drops the note about the
    // walls. Plain pocketing passes false and keeps it.
    stockStays = !finishes;
    offers = {{1605, tr("Offset Cuts"), CutPattern::Offset, &offsetDialog},
              {1606, tr("Linear Cuts"), CutPattern::Linear, &linearDialog},
              {1031, tr("Spiral Cuts"), CutPattern::Spiral, &spiralDialog},
              {1048, tr("Radial Cuts"), CutPattern::Radial, &radialDialog}};
  }

 private:
  COffsetCutsDlg offsetDialog;
  CLinearCutsDlg linearDialog;
  CSpiralCutsDlg spiralDialog;
  CRadialCutsDlg radialDialog;
};

class CPocketParamsAdvFinish : public OperationPage {
 public:
  CPocketParamsAdvFinish() : OperationPage(tr("Finishing")) { tolerances.ofFinishing = stepover.ofFinishing = true; }

 private:
  Ties<Cut> CutTies() override {
    return {{finishAfterRoughing, &Cut::finishAfterRoughing}, {finalLevelOnly, &Cut::finishOnlyAtBottom}};
  }

  Dialog Describe() override {
    const Group global = tolerances.Describe(
        {.tolerance = 1562, .toleranceSpin = {1563, 0.1}, .compensation = 1616, .picture = Picture(kNoId, 341)});
    const auto picture = [this] { return kWallFinishPictures.NumberOf(direction.cutDirection); };
    // Both spins of the step distance share this step: a tolerance of 0.01 gives 0.5. It is worked
    // out when the page is described, so a later edit of the tolerance does not alter it.
    const double step = 50 * tolerances.tolerance;
    const Group steps = stepover.Describe({.title = tr("Step Distance "),
                                           .percent = {1065, 1064, {1140, step}},
                                           .distance = {1066, 1063, {1435, step}},
                                           .scallop = {},
                                           .percentLabel = tr("% Tool Dia."),
                                           .otherwise = std::nullopt,
                                           .greying = Greying::Nothing,
                                           .pictures = {}});
    const Group when{tr("Finishing Cuts"),
                     {{Check(1598, tr("Finish only Final Cut Level"), finalLevelOnly)},
                      {Check(1599, tr("Apply Finishing cuts only after all roughing cuts"), finishAfterRoughing)}}};
    return {{{global, direction.Describe({}, {Picture(1068, picture)}), steps, when}}};
  }

  PlanarTolerances tolerances{*this};
  Direction direction{*this};
  Stepover stepover{*this};
  std::int32_t finishAfterRoughing = 0, finalLevelOnly = 0;
};

class CPocketEngRetAdv : public CChildPropertyPage {
 public:
  // Marks the place in this dialog that is kept for the nested pages. It is public so that code
  // outside the class can find the place.
  static constexpr int kPlaceholder = 1529;

  CPocketEngRetAdv() : CChildPropertyPage(tr("Entry/Exit")) {}

 private:
  // The block stores the reverse of what the check box says: a checked box is saved as ownStarts
  // being off.
  Ties<EntryExit> EntryExitTies() override { return {Opposite(allLevels, &EntryExit::ownStarts)}; }

  Dialog Describe() override {
    const Group levels{{}, {{Check(1489, tr("Apply entry/exit at all cut levels"), allLevels)}}};
    return {.columns = {{{{}, {{Placeholder(kPlaceholder)}}}, levels, links.Describe({})}},
            .clicksReportRefusals = true};
  }

  std::int32_t allLevels = 1;
  CutTransfer links{*this};
};

}  // namespace

// Runs from the sheet's constructor. The class is final, so the virtual call made there ends here.
// LoadPages has to follow the last page added.
void CFaceParamsSheet::BuildPages() {
  pages.Add<CFaceParamsAdv>();
  pages.Add<CFaceCutLevelsAdvPage>();
  pages.AddNested<CHRoughEngRetAdv, CHRoughEngageAdv, CHRoughRetractAdv>();
  pages.Add<CFaceAdvParamsPage>();
  SetHelpID(1342);
  LoadPages();
}

// The finishing pages have the direction, the compensation and the transfer too.
void CPocketParamsSheet::BuildPages() {
  // The base class has set the type before its derived constructor calls this function.
  const bool advanced = type == MopType::AdvancedPocketing;
  pages.Add<CPocketParamsAdvRough>(advanced);
  // The cut levels come second on the plain sheet, but after the finishing and wall entry pages on
  // the advanced one, so the page is added at one of two places.
  if (!advanced) pages.Add<CPocketCutLevelsAdvPage>();
  pages.AddNested<CPocketEngRetAdv, CHRoughEngageAdv, CHRoughRetractAdv>();
  if (advanced) {
    pages.Add<CPocketParamsAdvFinish>();
    AddWallEntryExitPages(pages);
    pages.Add<CPocketCutLevelsAdvPage>();
  }
  pages.Add<CHRoughAdvParamsDlg>();
  SetHelpID(advanced ? 1333 : 1217);
  LoadPages();
}
