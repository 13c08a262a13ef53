/*
 * Builds the tabs of finishing that is led by a centre, by curves or by a toolpath file. Passes
 * about a centre share a base page with start point, direction and stepover, from which the radial
 * and spiral pages take single rows to compose one pattern group. The two curve pages read the
 * block's pattern number as a way of cutting along curves, and the reverse post page edits a file
 * path that is kept in the cut block. AddWithEntryExit puts the operation's page before the entry
 * and exit pages.
 */
#include "cfiles/machining/MopProgramPath.h"
#include "classlib/FileDialog.h"
#include "classlib/controls/Text.h"
#include "dialogs/PageSet.h"
#include "dialogs/finishing/CVFinishEntryExitAdv.h"
#include "dialogs/finishing/finishing.h"
#include "dialogs/groups/patterns.h"
#include "dialogs/groups/steps.h"
#include "dialogs/groups/tolerances.h"
#include "dialogs/pictures/bands.h"
#include "dialogs/pictures/rounds.h"

namespace {

// A stepover that may be a number of cuts; it has no spins.
Stepover::Ids CountedSteps(std::vector<Cell> pictures) {
  // Percent, distance and count are the choices; the scallop and the remaining one are emptied.
  // The result is a plain value, so a caller can still adjust it, as the curve page does with the
  // label of the count.
  return {.percent = Stepover::kPlainPercent,
          .distance = Stepover::kPlainDistance,
          .scallop = {},
          .count = Stepover::kPlainCount,
          .otherwise = std::nullopt,
          .pictures = std::move(pictures)};
}

// Passes about a centre.
class RoundPage : public OperationPage {
 protected:
  RoundPage() : OperationPage(tr("Cut Parameters")) {}

  // The start point shares the field `cutSide` with the curve page, which stores right or left in
  // it.
  Ties<Cut> CutTies() override { return {{startPoint, &Cut::cutSide}}; }

  Row StartRow() {
    return {Option(1049, tr("Inside"), startPoint, CutSide::Inside),
            Option(1048, tr("Outside"), startPoint, CutSide::Outside)};
  }
  // Takes the direction options out of their own group, so that they can stand under a heading
  // inside the pattern group. InOneRow has to come first: it brings the options together in the
  // row that is then picked, and the rest of the group, its title included, is dropped. Mixed has
  // no option here, and `others` names Climb for such codes.
  Row DirectionRow(int climbId) {
    return InOneRow(direction.Describe({.climb = climbId,
                                        .mixed = kNoId,
                                        .wording = Direction::Wording::Short,
                                        .others = CutDirection::Climb}))
        .rows[0];
  }

  Tolerances tolerances{*this};
  CutSide startPoint = CutSide::Inside;
  Direction direction{*this};
  Stepover stepover{*this};
};

class CRadialParamsPage : public RoundPage {
  Dialog Describe() override {
    // Cut pattern, start point and direction are merged into one group because a single picture
    // shows all three. It replaces whatever pictures the zigzag group came with.
    Group pattern =
        WithRows(InOneRow(zigzag.Describe(tr("Cut Pattern"))),
                 {{Heading(tr("Start Point"))}, StartRow(), {Heading(tr("Cut Direction"))}, DirectionRow(1381)});
    pattern.pictures = {Picture(1225, [this] { return PatternPicture(); })};
    return {{{tolerances.Describe(1069), pattern, stepover.Describe(CountedSteps({Picture(1084, 246)}))}}};
  }

  int PatternPicture() const {
    const bool climbs = direction.cutDirection != CutDirection::Conventional;  // mixed rays are ordered so too
    return kRayPictures.NumberOf({.direction = climbs ? CutDirection::Climb : CutDirection::Conventional,
                                  .fromOutside = startPoint == CutSide::Outside,
                                  .oneWay = zigzag.OneWay()});
  }

  Zigzag zigzag{*this};
};

class CSpiralParamsPage : public RoundPage {
  Dialog Describe() override {
    // Any side but Inside counts as outside for the picture, so a code that neither option has
    // still gets one.
    const auto picture = [this] {
      return kSpiralPictures.NumberOf({direction.cutDirection, startPoint != CutSide::Inside});
    };
    const Group pattern{tr("Cut Pattern"),
                        {{Heading(tr("Start Point"))}, StartRow(), {Heading(tr("Cut Direction"))}, DirectionRow(1236)},
                        {Picture(1225, picture)}};
    return {{{tolerances.Describe(1069), pattern, stepover.Describe(CountedSteps({Picture(1084, 251)}))}}};
  }
};

class CCurveParamsDlg : public OperationPage {
 public:
  // The conditions are stored here and asked later, so they follow `cutType` when it is loaded or
  // changed. They hold a pointer to the page, which therefore must stay where it was made; PageSet
  // keeps it on the heap.
  CCurveParamsDlg() : OperationPage(tr("Cut Parameters")) {
    zigzag.OnlyWhile([this] { return HasBand(); });
    stepover.OnlyWhile([this] { return HasBand(); });
  }

 private:
  Ties<Cut> CutTies() override {
    // The block's `pattern` is read and written as a CurveCut here, so its numbers have the
    // meaning of On, Along and Across.
    return {Recoded(cutType, &Cut::pattern),
            {startSide, &Cut::cutSide},
            {bandWidth, &Cut::bandWidth},
            Switch(cutBothSides, &Cut::cutBothSides)};
  }

  Dialog Describe() override {
    const Group type{tr("Cut Type"),
                     {{Option(1048, tr("On"), cutType, CurveCut::On)},
                      {Option(1049, tr("Along"), cutType, CurveCut::Along)},
                      {Option(1050, tr("Across"), cutType, CurveCut::Across)}},
                     {Picture(1244, [this] {
                       return CurvePicture({cutType, zigzag.OneWay(), startSide});
                     })}};
    const Group control{tr("Cut Control"),
                        {{Label(tr("Cutting Band Width")), Number(1068, bandWidth)},
                         {Check(1247, tr("Cut Both Sides"), cutBothSides)}}};
    const Group side{
        tr("Start Side"),
        {{Option(1030, tr("Right"), startSide, CutSide::Right)}, {Option(1029, tr("Left"), startSide, CutSide::Left)}}};
    Stepover::Ids steps = CountedSteps({});
    steps.countLabel = tr("Number of cuts");
    return {{{tolerances.Describe(1069), type, control, Beside(zigzag.Describe(tr("Cut Pattern"))), Beside(side),
              stepover.Describe(steps)}}};
  }

  // A cut on the curve itself has no band, so its width, its sides and the start side are
  // disabled. Zigzag and stepover use the same test through OnlyWhile, which keeps all of them in
  // step.
  void UpdateControls() override { Enable({startSide, bandWidth, cutBothSides}, HasBand()); }
  bool HasBand() const { return cutType != CurveCut::On; }

  Tolerances tolerances{*this};
  CurveCut cutType = CurveCut::On;
  Zigzag zigzag{*this};
  CutSide startSide = CutSide::Right;
  double bandWidth = 0;
  std::int32_t cutBothSides = 0;
  Stepover stepover{*this};
};

class CBetween2CurvesDlg : public OperationPage {
 public:
  CBetween2CurvesDlg() : OperationPage(tr("Cut Parameters")) {}

 private:
  Ties<Cut> CutTies() override { return {Recoded(cutDirection, &Cut::pattern)}; }

  Dialog Describe() override {
    const Group direction{tr("Cut Direction"),
                          {{Option(1049, tr("Along"), cutDirection, CurveCut::Along)},
                           {Option(1050, tr("Across"), cutDirection, CurveCut::Across)}},
                          {Picture(1244, [this] {
                            return kBetweenPictures.NumberOf({cutDirection, zigzag.OneWay()});
                          })}};
    return {{{tolerances.Describe(1069, tolerances.Larger()), zigzag.Describe(tr("Cut Pattern")), Beside(direction),
              stepover.Describe({})}}};
  }

  // On is a choice of the curve page but has no option here. A block that holds it opens as Along,
  // where otherwise neither option would be chosen, and is saved so.
  void OnInitDialog() override {
    if (cutDirection == CurveCut::On) cutDirection = CurveCut::Along;
  }

  Tolerances tolerances{*this};
  CurveCut cutDirection = CurveCut::Along;
  Zigzag zigzag{*this};
  Stepover stepover{*this};
};

class CRevPostParams : public OperationPage {
 public:
  CRevPostParams() : OperationPage(tr("Reverse Post Parameters")) {}

 private:
  static QString PathIn(const Cut &cut) { return QString::fromStdString(mop_GetProgramPath(cut)); }

  // Gives no value when the path fits, which includes one of exactly the longest size. The limit
  // counts bytes of UTF-8 and not characters: an é takes two, so a path can be too long with fewer
  // characters than the limit.
  static std::optional<QString> WhyTooLong(const QString &path) {
    if (path.toStdString().size() <= kMopLongestProgramPath) return std::nullopt;
    return tr("The path of the toolpath file is too long: it may have %1 bytes.").arg(kMopLongestProgramPath);
  }

  // Loading keeps the path twice, and saving writes it only if the two differ. A path that the
  // user left alone thus stays in the block byte for byte, even if it would not survive the
  // conversion to QString and back.
  Ties<Cut> CutTies() override {
    const Tie<Cut> file{[this](const Cut &cut) { toolpathFile = loadedFile = PathIn(cut); },
                        [this](Cut &cut) {
                          // A path that doesn't fit has been refused.
                          if (toolpathFile != loadedFile) (void)mop_SetProgramPath(toolpathFile.toStdString(), cut);
                        }};
    return {{projectToPart, &Cut::projectToPart}, file};
  }

  Dialog Describe() override {
    // The loaded path is accepted whatever its length, since saving won't write it again; only a
    // different one is measured.
    const auto check = [this](const QString &path) { return path == loadedFile ? std::nullopt : WhyTooLong(path); };
    const Group file{
        tr("Toolpath File"),
        {{Text(1371, toolpathFile).Wide().Refusing(check), Button(1176, tr("Browse .."), [this] { Browse(); })},
         {Check(1373, tr("Project Toolpath to Part Geometry"), projectToPart)}}};
    return {{{file, tolerances.Describe(1069)}}};
  }

  // A cancelled dialog leaves the page as it was. A chosen path goes into the member first, and
  // UpdateData(false) then brings it to the text field, which would otherwise go on showing the
  // former one. The block is not touched until the save.
  void Browse() {
    FileDialog dialog(FileDialog::Open,
                      {{tr("GCODE Files (*.nc;*.*)"), {}}, {tr("APT CLS Files (*.cls;*.apt)"), {"cls", "apt"}}});
    const std::optional<std::string> path = dialog.Ask();
    if (!path) return;
    toolpathFile = QString::fromStdString(*path);
    UpdateData(false);
  }

  // `loadedFile` changes only on loading; its difference from `toolpathFile` is what marks an
  // edit.
  QString toolpathFile, loadedFile;
  std::int32_t projectToPart = 0;
  Tolerances tolerances{*this};
};

// The page must be constructible without arguments. Being added first, it is the first tab and
// also the first to save.
template <class Page>
void AddWithEntryExit(PageSet &pages) {
  pages.Add<Page>();
  AddFinishEntryExitPages(pages);
}

}  // namespace

void AddRadialPages(PageSet &pages) { AddWithEntryExit<CRadialParamsPage>(pages); }
void AddSpiralPages(PageSet &pages) { AddWithEntryExit<CSpiralParamsPage>(pages); }
void AddCurvePages(PageSet &pages) { AddWithEntryExit<CCurveParamsDlg>(pages); }
void AddBetweenCurvesPages(PageSet &pages) { AddWithEntryExit<CBetween2CurvesDlg>(pages); }
void AddReversePostPages(PageSet &pages) { AddWithEntryExit<CRevPostParams>(pages); }
