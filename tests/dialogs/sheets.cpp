/*
 * Opens dialogs by name and lets each run to its end, so that a caller gets one button id whether
 * the dialog is modal or not. Runners take their values from the blocks and, where there is
 * something to keep, write them back once the dialog is accepted. Modal ones simply return from
 * their own loop. Modeless ones need a frame that exists before they open, and its nested event
 * loop then holds the caller until the dialog has finished.
 */
#include "dialogs/sheets.h"

#include <QApplication>
#include <stdexcept>

#include "classlib/steps.h"
#include "dialogs/CCutPropertySheetModeless.h"
#include "dialogs/OperationSheets.h"
#include "dialogs/SheetFrame.h"
#include "dialogs/pictures/catalog.h"
#include "dialogs/roughing/CHRoughAdvParamsDlg.h"
#include "dialogs/roughing/CHRoughEngRetAdv.h"
#include "dialogs/settings/CPartingPlaneDlg.h"
#include "dialogs/settings/ReduceToolpathDlg.h"
#include "dialogs/settings/settings.h"
#include "dialogs/spare/spare.h"

namespace {

// The main window of a modeless sheet. It has no view, so whoever works in the sheet ends the picks.
class StandInFrame : public SheetFrame {
 public:
  // Lets the user work in the sheet that is open until it ends, and gives OK or Cancel.
  int Wait() {
    // The sheet must already be open and in front, because it is looked up here and not passed in.
    QDialog &sheet = FrontDialog();
    QEventLoop loop;
    // The filter swallows the deferred deletion of the sheet, so it outlives its closing and the
    // reference stays good until the explicit delete below. Without it that delete could hit a
    // sheet that is gone.
    sheet.installEventFilter(this);
    connect(&sheet, &QDialog::finished, &loop, &QEventLoop::exit);
    // The loop exits with the code of the finished signal; whatever isn't kIdOk counts as Cancel.
    const int result = loop.exec() == kIdOk ? kIdOk : kIdCancel;
    // Events posted while the sheet was ending are delivered before the sheet is destroyed and the
    // caller looks at the requests.
    QApplication::processEvents();
    delete &sheet;
    return result;
  }

  std::vector<MopSheetMessage> requests;

 private:
  // The user may still look at a sheet that he has closed.
  bool eventFilter(QObject *, QEvent *event) override { return event->type() == QEvent::DeferredDelete; }
  std::unique_ptr<PointPicker> MakePointPicker(CPickPropertySheet &) override {
    return std::make_unique<PointPicker>();
  }
  void OnMopSheetRequest(MopSheetMessage message, const MopSheetRequest &) override { requests.push_back(message); }
};

// The result of Wait is ignored, since only the request tells Generate from Save. No request at
// all means that the sheet was cancelled.
int WaitForRequest(StandInFrame &frame) {
  frame.Wait();
  if (frame.requests.size() > 1) throw std::runtime_error("the sheet sent more than one request");
  if (frame.requests.empty()) return kIdCancel;
  return frame.requests[0] == WM_MOP_GENERATE ? kIdOk : kIdApply;
}

KnownSheet Operation(MopType type) {
  const auto run = [type](Blocks &blocks, const SheetScene &scene) {
    // The frame has to exist before the sheet opens, because a modeless one reports to it. For a
    // modal sheet it is merely there.
    StandInFrame frame;
    // Generate and Save come from a sheet that has already ended. Open means that it is still on
    // the screen, so its answer has to be waited for.
    switch (RunOperationSheet(type, blocks, scene)) {
      case SheetOutcome::Generate: return kIdOk;
      case SheetOutcome::Save: return kIdApply;
      case SheetOutcome::Open: return WaitForRequest(frame);
      default: return kIdCancel;
    }
  };
  return {type, run};
}

// The page with pages of its own, behind another as in the sheets that use it.
int EntryExit(Blocks &blocks, const SheetScene &scene) {
  CCutPropertySheet sheet(tr("Entry/Exit"));
  sheet.generateMode = true;
  PageSet pages(sheet, scene);
  pages.Add<CHRoughAdvParamsDlg>();
  pages.AddNested<CHRoughEngRetAdv, CHRoughEngageAdv, CHRoughRetractAdv>();
  // Loading comes after all pages are added, so that the nested ones get their values too. Saving
  // below is done for Apply as well as for OK.
  pages.LoadFrom(blocks);
  const int outcome = sheet.DoModal();
  if (outcome == kIdOk || outcome == kIdApply) pages.SaveTo(blocks);
  return outcome;
}

// The opener is a template argument, so each one yields a plain function with the signature that
// KnownSheet::run takes.
template <void (*kOpen)(MachineRecord &, MachineChanged)>
int Machine(Blocks &blocks, const SheetScene &) {
  StandInFrame frame;
  // The record is edited through the reference, and nobody here needs to hear of a change, so the
  // callback is empty.
  kOpen(blocks.machine, {[](bool) {}});
  return frame.Wait();
}

int Clearance(Blocks &blocks, const SheetScene &scene) {
  // The clearance is dereferenced without a test, so the blocks must hold one. The top of the part
  // goes along as the height, 25 for kSamplePart.
  const ClearanceEdit edit = EditClearance(&*blocks.clearance, &blocks.rotaryClearance, scene.part.max.z);
  return edit == ClearanceEdit::Cancelled ? kIdCancel : kIdOk;
}

int Properties(Blocks &blocks, const SheetScene &) {
  // The path and the time are fixed samples to fill the dialog.
  OperationProperties texts{blocks.name, blocks.partNumber, blocks.comment, "/home/mill/pocket.nc",
                            "12/24/26 09:30:00"};
  if (!EditOperationProperties(texts)) return kIdCancel;
  // Only these three texts are copied back; the path and the time are dropped. On Cancel the
  // function has returned before this, so the blocks keep their old texts.
  std::tie(blocks.name, blocks.partNumber, blocks.comment) = std::tie(texts.name, texts.programNumber, texts.comments);
  return kIdOk;
}

// The tolerance is kept in the cut block's first.
int ReduceToolpath(Blocks &blocks, const SheetScene &) {
  ReduceToolpathDlg dialog;
  dialog.reductionTolerance = blocks.cut().intol;
  const int outcome = dialog.DoModal();
  if (outcome == kIdOk) blocks.cut().intol = dialog.reductionTolerance;
  return outcome;
}

// The stock is 5 higher than the part; the system "Side" has its Z along X. The offsets and the height that were
// accepted are kept in the cut block's tolerances and stock.
int DefineBounds(Blocks &blocks, const SheetScene &scene) {
  // Makes a function that gives a world box as a given frame sees it. Two opposite corners are
  // enough while the frame's axes run along the world's. For kSamplePart in "Side", the corner 0,
  // 0, 0 becomes 0, 0, -10 and 100, 100, 25 becomes 100, 25, 90.
  const auto boxIn = [](BoundingBox world) {
    return [world](const CoordFrame &frame) {
      BoundingBox box;
      for (const Vec3 &corner : {world.min, world.max}) bbox_AddPoint(box, ToLocal(frame, corner));
      return box;
    };
  };
  // The capture is a reference to the cut block itself, so accepted bounds land in the caller's
  // blocks.
  const auto keep = [&cut = blocks.cut()](const Bounds &bounds) {
    std::tie(cut.intol, cut.outtol, cut.stock) = std::tie(bounds.xOffset, bounds.yOffset, bounds.zValue);
  };
  StandInFrame frame;
  // The callbacks refer to the blocks and to locals of this function. That holds because Wait
  // doesn't return before the sheet has ended.
  CPartingPlaneDlg::OpenSheet(tr("Define Bounds"),
                              {.metric = scene.metric,
                               .systems = {{"Side", {{10, 0, 0}, {kAxisY, kAxisZ, kAxisX}}}, {"MCS"}, {"WCS"}},
                               .mcsIndex = 1,
                               .partBox = boxIn(scene.part),
                               .stockBox = boxIn({scene.part.min, scene.part.max + 5 * kAxisZ}),
                               .setMcs = [&](const CoordFrame &mcs) { blocks.mcs = mcs; },
                               .applyBounds = keep,
                               .abort = [] {}});
  return frame.Wait();
}

// These pages are only shown. Nothing is loaded into them or saved from them, so the blocks go
// unused.
int SparePages(Blocks &, const SheetScene &) {
  CPropertySheet sheet("Spare Pages");
  sheet.MakePage<CContourEngageRetract>();
  sheet.MakePage<CEngraveCutLevels>();
  sheet.MakePage<CFinishEngRet>();
  sheet.MakePage<C4thAxisParallelFinishCutLevels>();
  return sheet.DoModal();
}

// One tab of pictures, at most 15 in five columns, with the number of each as its label.
class Gallery : public OperationPage {
 public:
  static constexpr std::size_t kColumns = 5, kSize = 15;

  // The first number becomes the tab's title, so first must be less than the size of the list. The
  // end is capped for the last page: with 32 numbers the pages start at 0, 15 and 30, and the last
  // holds two.
  Gallery(std::vector<int> all, std::size_t first)
      : OperationPage(QString::number(all[first])),
        numbers(all.begin() + first, all.begin() + std::min(first + kSize, all.size())) {}

 private:
  Dialog Describe() override {
    Dialog dialog{std::vector<Column>(kColumns)};
    for (std::size_t i = 0; i < numbers.size(); ++i) {
      // The pictures are dealt out row by row. Index 6 goes to column 6 % 5 = 1, as the second
      // entry there.
      dialog.columns[i % kColumns].push_back({QString::number(numbers[i]), {{Picture(numbers[i], numbers[i])}}});
    }
    return dialog;
  }

  std::vector<int> numbers;
};

int Pictures(Blocks &, const SheetScene &) {
  CPropertySheet sheet("Pictures");
  const std::vector<int> numbers = MachiningPictureNumbers();
  // Steps by the page size, so no picture is left out or shown twice. Without numbers the sheet
  // gets no page.
  for (std::size_t first = 0; first < numbers.size(); first += Gallery::kSize) sheet.MakePage<Gallery>(numbers, first);
  return sheet.DoModal();
}

}  // namespace

const std::map<std::string, KnownSheet> &KnownSheets() {
  using enum MopType;
  // Built at the first call and kept, so references to the entries stay good. A key needn't be
  // spelled like its enumerator: "Between2CurvesMachining" runs Between2Curves. None stands where
  // no operation's defaults are needed, while "EntryExit" starts from those of HorizontalRoughing.
  static const std::map<std::string, KnownSheet> sheets{
      {"HorizontalRoughing", Operation(HorizontalRoughing)},
      {"HorizontalReRoughing", Operation(HorizontalReRoughing)},
      {"PlungeRoughing", Operation(PlungeRoughing)},
      {"PlungeReRoughing", Operation(PlungeReRoughing)},
      {"ParallelFinishing", Operation(ParallelFinishing)},
      {"ParallelHillMachining", Operation(ParallelHillMachining)},
      {"HorizontalFinishing", Operation(HorizontalFinishing)},
      {"HorizontalHillMachining", Operation(HorizontalHillMachining)},
      {"PlateauMachining", Operation(PlateauMachining)},
      {"PocketFinishing", Operation(PocketFinishing)},
      {"PencilTracing", Operation(PencilTracing)},
      {"ValleyReMachining", Operation(ValleyReMachining)},
      {"SpiralMachining", Operation(SpiralMachining)},
      {"RadialMachining", Operation(RadialMachining)},
      {"CurveMachining", Operation(CurveMachining)},
      {"Between2CurvesMachining", Operation(Between2Curves)},
      {"ReversePostMilling", Operation(ReversePostMilling)},
      {"Facing", Operation(Facing)},
      {"Pocketing", Operation(Pocketing)},
      {"AdvancedPocketing", Operation(AdvancedPocketing)},
      {"Profiling", Operation(Profiling)},
      {"AdvancedProfiling", Operation(AdvancedProfiling)},
      {"ReMachining", Operation(ReMachining)},
      {"Engraving", Operation(Engraving)},
      {"HolePocketing", Operation(HolePocketing)},
      {"ThreadMilling", Operation(ThreadMilling)},
      {"Drilling", Operation(Drilling)},
      {"Tapping", Operation(Tapping)},
      {"Boring", Operation(Boring)},
      {"ReverseBoring", Operation(ReverseBoring)},
      {"RotateTable", Operation(RotateTable)},
      {"FourthAxisParallelFinishing", Operation(FourthAxisFinishing)},
      {"FourthAxisEngraving", Operation(FourthAxisEngraving)},
      {"MachineSetup", {None, Machine<OpenMachineSetup>}},
      {"TableRotationParams", {None, Machine<OpenTableRotationParams>}},
      {"ClearanceControl", {None, Clearance}},
      {"OperationProperties", {None, Properties}},
      {"ReduceToolpath", {None, ReduceToolpath}},
      {"DefineBounds", {None, DefineBounds}},
      {"SparePages", {None, SparePages}},
      {"EntryExit", {HorizontalRoughing, EntryExit}},
      {"Pictures", {None, Pictures}}};
  return sheets;
}
