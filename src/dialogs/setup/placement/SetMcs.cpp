// Set MCS. The page moves the entry "MCS" of the coordinate systems, and after OK the operation takes that frame.
#include "CmdTargets/part/StockZeros.h"
#include "classlib/recordtext.h"
#include "command/document/operations.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/CCutPropertySheetModeless.h"
#include "dialogs/setup/placement/OriginPage.h"

namespace {

// Returns a reference, so that an assignment changes the document's entry itself.
CoordFrame &McsFrame() { return Doc().csysMan.GetMcs().frame; }

// Each change goes straight into the MCS entry, where the views show it. frameAtEnd decides what
// remains after closing: the frame found at the start or, after OK, the chosen one.
class CPartLocate : public OriginPage {
 public:
  // The operation must already have a frame, as it is read here without a check.
  explicit CPartLocate(MopBlocks &edited)
      : OriginPage(tr("Set Machining Coordinate Sytem")), blocks(edited), axes(edited.mcsFrame.value().axes) {
    WorkIn(*edited.mcsFrame);
  }

 private:
  enum class Alignment : std::int32_t { System, Grid };

  Dialog Describe() override {
    QStringList names;
    for (const Owned<Csys> &each : Doc().csysMan.GetList()) names << FromRecordText(each->name);
    const Action withSystem = [this] { AlignWithSystem(); }, withGrid = [this] { Align(Doc().GetConstructionPlane()); };
    const Group align{tr("Align Axes"),
                      {{Option(1048, tr("With Coordinate System"), alignment, Alignment::System).Then(withSystem),
                        Option(1049, tr("With Construction Grid"), alignment, Alignment::Grid).Then(withGrid)},
                       {Combo(1627, Combo::Numbered(names), system).Then(withSystem)}}};
    Column column = DescribeOrigin();
    column.insert(column.begin(), align);
    return {{column}};
  }

  void UpdateControls() override {
    OriginPage::UpdateControls();
    Enable(system, alignment == Alignment::System);
  }

  void AlignWithSystem() {
    const Csys *chosen = Doc().csysMan.GetCsysAt(system);
    // The MCS entry is the one being moved by this page, so it cannot serve as the system to align
    // with.
    if (chosen && system != Doc().csysMan.GetMcsIndex()) Align(chosen->frame);
  }

  // Takes over the origin as well as the axes: WorkIn drops the origin chosen so far, measures the
  // boxes along the new axes and sets the source back to Pick.
  void Align(const CoordFrame &frame) {
    axes = frame.axes;
    WorkIn(frame);
    UpdateData(false);
    OnOriginChanged();
  }

  void OnInitDialog() override {
    Doc().viewExtras.liveEdit = true;
    OnOriginChanged();
  }

  void OnOriginChanged() override {
    McsFrame() = {origin, axes};
    Doc().UpdateAllViews(HintRepaint);
  }

  void OnOK() override {
    // Compared with the frame stored in the operation, not with the MCS entry, which already has
    // the new one.
    const bool isMoved = !part_IsSameFrame(*blocks.mcsFrame, {origin, axes});
    frameAtEnd = {origin, axes};
    // An untouched frame keeps the places recorded earlier.
    if (!isMoved && IsPicked()) return;
    // Only an origin on the part's box is recorded as a place on the part. For one on the stock's
    // box, typed or picked, both fields become 0.
    blocks.placeOnStock = IsOnPartBox() ? kZeroOfPart : 0;
    blocks.placeOnPart = IsOnPartBox() ? zeros_FindPlaceOnPart(frameAtEnd, Doc()) : 0;
  }

  void Close() override {
    // Without OK this is still the frame from the start, which takes the live changes back.
    McsFrame() = frameAtEnd;
    Doc().viewExtras.liveEdit = false;
    Doc().UpdateAllViews(HintRepaint);
    OriginPage::Close();
  }

  MopBlocks &blocks;
  Matrix3 axes;
  // Must be read at construction, because OnInitDialog already writes to the entry.
  CoordFrame frameAtEnd = McsFrame();
  Alignment alignment = Alignment::System;
  std::int32_t system = Doc().csysMan.GetMcsIndex();
};

// The page keeps a reference to blocks, which therefore must outlive the open sheet.
SheetOutcome OpenSheet(MopType, MopBlocks &blocks, const MopSheetRequest &request) {
  auto *sheet = new CCutPropertySheetModeless(tr("Set MCS"), nullptr, 0, request);
  sheet->SetHelpID(1211);
  sheet->RemoveApplyButton();
  sheet->MakePage<CPartLocate>(blocks);
  sheet->Create();
  return SheetOutcome::Open;
}

const DocumentSheet kSheet{MopType::SetMcs, OpenSheet};
const Command kSetMcs{{.id = 33192, .name = "Set MCS", .prompt = "Machining Machining Coordinate System", .run = [] {
                         Reported(Doc().mopMan.DefineOperation(MopType::SetMcs, OpenSheet));
                       }}};

}  // namespace
