/*
 * Turns a face and a position on a box into a point, and builds the controls with which a page
 * lets the user choose an origin. WorkIn has to come first: it fixes the frame, measures both
 * boxes in it and sets the starting origin. A click on a box option leads to TakeBoxPoint, which
 * finds the point and converts it to the world, while typing and picking set the origin directly.
 * These paths all end in OnOriginChanged, where a derived page can react.
 */
#include "dialogs/setup/placement/OriginPage.h"

#include "cppfiles/frame/handlers.h"

namespace {

constexpr ControlId kFromPart{1351}, kFromStock{1350}, kPick{1343};
constexpr int kFirstFace = 1400, kFirstPosition = 1410;

}  // namespace

// Each share runs from 0 at the minimum to 1 at the maximum: a share of 0.5 between 10 and 30
// gives 20.
Vec3 PointOfBox(const BoundingBox &box, BoxPoint point) {
  return {std::lerp(box.min.x, box.max.x, point.ShareX()), std::lerp(box.min.y, box.max.y, point.ShareY()),
          std::lerp(box.min.z, box.max.z, point.ShareZ())};
}

Group DescribeFaces(const QString &title, const std::array<QString, 3> &names, BoxPoint &point, const Action &then) {
  Group faces{title};
  for (int face = 0; const QString &name : names) {
    // The index doubles as the Face value, so the names must come in the order of that
    // enumeration.
    faces.rows.push_back({Option(kFirstFace + face, name, point.face, static_cast<BoxPoint::Face>(face)).Then(then)});
    ++face;
  }
  return faces;
}

Group DescribePositions(const QString &title, const QString &west, const QString &east, BoxPoint &point,
                        const Action &then) {
  const QString names[] = {tr("North West"), tr("North"), tr("North East"), west, tr("Center"), east,
                           tr("South West"), tr("South"), tr("South East")};
  Group positions{.title = title, .rows = std::vector<Row>(3), .buttonsInColumns = true};
  for (int position = 0; const QString &name : names) {
    // Three names fill a row: position 5, the east one, goes into row 1 as its third button, with
    // id 1415.
    positions.rows[position / 3].push_back(
        Option(kFirstPosition + position, name, point.position, position).Then(then));
    ++position;
  }
  return positions;
}

void OriginPage::WorkIn(const CoordFrame &frame) {
  workingFrame = frame;
  origin = frame.origin;
  source = Source::Pick;
  partBox = Doc().GetPartBox(&frame);
  const StockRecord *stock = Doc().GetStock();
  // An invalid part box is passed on as null instead of as a measured one.
  const BoundingBox *known = bbox_IsValid(partBox) ? &partBox : nullptr;
  // Without a stock, or when its box cannot be computed, the part box stands in.
  if (!stock || stock_GetBox(&frame, known, *stock, stockBox) != Status::Ok) stockBox = partBox;
}

Column OriginPage::DescribeOrigin() {
  const Action fromBox = [this] { TakeBoxPoint(); }, changed = [this] { OnOriginChanged(); };
  const auto coordinate = [&](int id, double &value, int spinId) {
    return Number(id, value).Spin(spinId, 0.1, NoBound()).OnEdit(changed).OnChange(changed);
  };
  const auto takeOrigin = [this](const Vec3 &picked) {
    origin = picked;
    OnOriginChanged();
  };
  const auto picture = [this] {
    return source == Source::Pick ? kPickedOriginPicture : kBoxPointPictures.NumberOf(point);
  };
  const Group sources{tr("Set Origin"),
                      {{Option(kFromStock, tr("Set to Stock Box"), source, Source::StockBox).Then(fromBox)},
                       {Option(kFromPart, tr("Set to Part Box"), source, Source::PartBox).Then(fromBox)},
                       {Option(1345, tr("Pick"), source, Source::Pick)}},
                      {Picture(1169, picture)}};
  const Group typed{
      tr("Origin"),
      {{Label(tr("X")), coordinate(1346, origin.x, 1349), PickButton(kPick, tr("Pick the origin"), takeOrigin)},
       {Label(tr("Y")), coordinate(1347, origin.y, 1335)},
       {Label(tr("Z")), coordinate(1348, origin.z, 1337)}}};
  return {sources, DescribeFaces(tr("Zero Face"), {tr("Highest Z"), tr("Mid Z"), tr("Lowest Z")}, point, fromBox),
          Beside(DescribePositions(tr("Zero Position"), tr("West"), tr("East"), point, fromBox)), typed};
}

void OriginPage::UpdateControls() {
  const bool typed = source == Source::Pick;
  Enable(kFromStock, Doc().GetStock());
  Enable(kFromPart, bbox_IsValid(partBox));
  Enable({point.face, point.position}, !typed);
  for (const double *coordinate : {&origin.x, &origin.y, &origin.z}) EnableWithSpin(*coordinate, typed);
  Enable(kPick, typed);
}

void OriginPage::TakeBoxPoint() {
  // The boxes are measured in the working frame but origin is in the world, hence the conversion.
  origin = ToWorld(workingFrame, PointOfBox(source == Source::StockBox ? stockBox : partBox, point));
  // Shows the new origin in the coordinate fields before the derived page reacts to it.
  UpdateData(false);
  OnOriginChanged();
}
