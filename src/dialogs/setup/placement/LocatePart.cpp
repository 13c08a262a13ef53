// Locate Part Within Stock: one of the two is moved until their boxes meet at the chosen point.
#include "CmdTargets/part/refusals.h"
#include "cfiles/base/geometry/bs.h"
#include "command/base/steps/ObjectEdits.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/CPickPropertySheet.h"
#include "dialogs/setup/placement/OriginPage.h"

namespace {

// Shifts are differences of computed points, so a remainder within the point tolerance counts as
// no move.
bool IsNoMove(const Vec3 &vector) { return Length(vector) <= kPointTolerance; }

// Moving the part puts its operations out of date. When it is back where it was, they are as good as before.
class OperationStamps {
 public:
  // Saves the ids the operations have at this moment; 0 stands for an operation without regions.
  OperationStamps() {
    for (const Owned<MopRecord> &op : Doc().GetOperationRing()) {
      stamps.push_back({op.get(), op->id, op->regions ? op->regions->id : 0});
    }
  }

  void Restore() const {
    for (const auto &[op, id, regionsId] : stamps) {
      // An operation may have been deleted since the stamps were taken. Its pointer is looked up
      // in the document before it is dereferenced.
      if (!Doc().HasOperation(op)) continue;
      op->id = id;
      if (op->regions) op->regions->id = regionsId;
    }
    Doc().UpdateAllViews(HintOperationChanged, nullptr);
  }

 private:
  struct Stamp {
    MopRecord *op;
    ObjectId id, regionsId;
  };

  std::vector<Stamp> stamps;
};

// The preview moves the real part or the real stock. partShift and stockShift say how far each now
// stands from where TakeReferences found it, and shifting to zero takes the preview back.
class CLocatePartInStockDlg : public OperationPage {
 public:
  CLocatePartInStockDlg() : OperationPage(tr("Locate Part Within Stock")) {}

 private:
  enum class Mover : std::int32_t { Stock, Part };

  Dialog Describe() override {
    const Action preview = [this] { Preview(); };
    const Group movers{tr("Object to Move"),
                       {{Option(1048, tr("Move Stock"), mover, Mover::Stock).Then(preview)},
                        {Option(1049, tr("Move Part"), mover, Mover::Part).Then(preview)}},
                       {Picture(1169, [this] { return kAlignmentPictures.NumberOf(point); })}};
    return {{{movers, DescribeFaces(tr("Z Alignment"), {tr("Top"), tr("Centers"), tr("Bottom")}, point, preview),
              Beside(DescribePositions(tr("XY Alignment"), tr("Mid-West"), tr("Mid-East"), point, preview))}}};
  }

  void OnInitDialog() override {
    Doc().stockMode.RestoreLayersAndCsys();  // the Stock tab may be hiding the part
    Doc().settings.hideStock = true;
    Doc().viewExtras.locatePartOpen = true;
    TakeReferences();
    Doc().UpdateAllViews(HintRepaint);
  }

  // From here the shifts count, and to here Cancel returns.
  void TakeReferences() {
    partBox = Doc().GetPartBox();
    partShift = stockShift = {};
    // This is no empty list: the default constructor runs again and reads the current ids.
    stamps = {};
    changeStamp = Doc().database.GetChangeStamp();
    if (const StockRecord *stock = Doc().GetStock()) {
      // The box of the mesh goes before that of the record, since ShiftStock moves the mesh.
      stockBox = stock->mesh ? stock->mesh->box : stock->box;
      stockId = stock->id;
    }
  }

  // While the sheet is minimised the user may have done anything.
  bool IsSameStock() const { return Doc().GetStock() && Doc().GetStock()->id == stockId; }

  // Computes the whole shift from the reference boxes, so repeated clicks do not add up. With the
  // chosen point at x 15 in the stock and x 5 in the part, toStock is 10: the part goes by +10, or
  // the stock by -10.
  void Preview() {
    if (!IsAnythingMoved()) TakeReferences();  // Undo may have changed both since
    const Vec3 toStock = PointOfBox(stockBox, point) - PointOfBox(partBox, point);
    // The object that is not chosen gets a zero shift, which takes back its preview after the user
    // has switched from one mover to the other.
    ShiftPart(mover == Mover::Part ? toStock : Vec3{});
    ShiftStock(mover == Mover::Stock ? -toStock : Vec3{});
    TellSheet();
    Doc().UpdateAllViews(HintPlacementChanged);
  }

  bool IsAnythingMoved() const { return !IsNoMove(partShift) || !IsNoMove(stockShift); }
  void TellSheet() const {
    if (auto *sheet = dynamic_cast<CPickPropertySheet *>(Widget()->window())) sheet->SetPreviewing(IsAnythingMoved());
  }

  // Takes the total shift from the reference place and moves by the difference only. A part that
  // stands at 10 and is asked for 4 moves by -6.
  void ShiftPart(const Vec3 &shift) {
    if (IsNoMove(shift - partShift)) return;
    // A stamp other than the one noted after the last move here means that something else has
    // changed the geometry. The empty stamp then stays empty until TakeReferences.
    if (changeStamp != Doc().database.GetChangeStamp()) changeStamp.reset();
    // The part is about to leave its reference place, so this is the last moment at which the ids
    // are those from before the move.
    if (partShift == Vec3{}) stamps = {};
    Doc().database.TransformObjects(kAllObjects, MoveBy{shift - partShift});
    // A remainder within the tolerance becomes an exact zero, because the comparisons with Vec3{}
    // here are exact.
    partShift = IsNoMove(shift) ? Vec3{} : shift;
    // Notes the stamp left by this very move, or the next call would take it for a change by
    // somebody else.
    if (changeStamp) changeStamp = Doc().database.GetChangeStamp();
    // The old ids return only if the part is back and nothing else has touched the geometry.
    // Otherwise the operations stay out of date.
    if (changeStamp && partShift == Vec3{}) stamps.Restore();
  }

  void ShiftStock(const Vec3 &shift) {
    // The shift belongs to the stock with the noted id; a stock that has replaced it is left
    // alone.
    if (IsNoMove(shift - stockShift) || !IsSameStock()) return;
    stock_MoveMesh(*Doc().GetStock(), shift - stockShift);
    stockShift = shift;
  }

  // The previews go, and what they have shown is done for good.
  void OnOK() override {
    // Copied first, because taking the previews back sets both members to zero.
    const Vec3 ofStock = stockShift, ofPart = partShift;
    // Both objects must be back in place before the commands start, or the shift would be applied
    // twice.
    ShiftStock({});
    ShiftPart({});
    TellSheet();
    if (!IsNoMove(ofStock) && IsSameStock()) Start<MoveStockCmd>(ofStock);
    if (!IsNoMove(ofPart)) Start<MoveObjectsCmd>(Doc().database.GetObjects(kAllObjects), MoveBy{ofPart});
    // What the page finds from here on is the new reference, so a later Close has no shift to take
    // back and the result stays.
    TakeReferences();
    Doc().UpdateAllViews(HintPlacementChanged);
  }

  void Close() override {
    // Asked before the shifts are taken back, since afterwards the answer would be no.
    const bool moved = IsAnythingMoved();
    ShiftPart({});
    ShiftStock({});
    // Hides the part again only if it was hidden when the page was made and the stock mode is
    // still on.
    if (!partWasVisible && Doc().stockMode.IsOn()) Doc().stockMode.HideLayersAndCsys();
    Doc().settings.hideStock = savedHideStock;
    Doc().viewExtras.locatePartOpen = false;
    Doc().UpdateAllViews(moved ? HintPlacementChanged : HintRepaint);
    OperationPage::Close();
  }

  Mover mover = Mover::Stock;
  // Position 4 is the center: the nine are counted from 0, row by row from the north west.
  BoxPoint point{.position = 4};
  // Read while the page is constructed, before OnInitDialog changes both, so that Close can
  // restore them.
  const bool savedHideStock = Doc().settings.hideStock, partWasVisible = Doc().stockMode.IsPartVisible();
  BoundingBox partBox, stockBox;
  Vec3 partShift, stockShift;
  ObjectId stockId = 0;
  OperationStamps stamps;
  std::optional<ObjectId> changeStamp;  // of the geometry; none once somebody else has changed that
};

// Refuses before anything is changed. The stock must be known to exist before its kind is read.
Status LocatePartInStock() {
  if (Doc().GetObjectCount() == 0) return Refuse(kNoPart);
  if (!Doc().GetStock()) return Refuse(kNoStock);
  if (Doc().GetStock()->kind == StockKind::PartOffset) {
    return Refuse({0, "An offset stock follows the part, so neither can be moved within the other."});
  }
  Doc().SetCurrentOperation(nullptr);
  Doc().simulation.Rewind();
  auto *sheet = new CPickPropertySheet(tr("Locate Part Within Stock"));
  sheet->SetHelpID(1259);
  sheet->MakePage<CLocatePartInStockDlg>();
  sheet->Create();
  return Status::Ok;
}

const Command kLocatePart{
    {.id = 33041, .name = "Locate Part Within Stock", .prompt = "Locate Part Within Stock", .run = [] {
       Reported(LocatePartInStock());
     }}};

}  // namespace
