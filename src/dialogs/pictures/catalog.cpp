/*
 * Collects the picture families and single pictures in one map from number to drawing function,
 * and gives out drawings by number. The map is built on the first request and then kept. A Drawing
 * holds only its number and finds its function when it paints, through a Sketch on the painter it
 * is given. The icon at the end is painted directly, without the map.
 */
#include "dialogs/pictures/catalog.h"

#include <map>

#include "classlib/look/Look.h"
#include "dialogs/pictures/Sketch.h"
#include "dialogs/pictures/bands.h"
#include "dialogs/pictures/cycles.h"
#include "dialogs/pictures/edits.h"
#include "dialogs/pictures/entries.h"
#include "dialogs/pictures/helices.h"
#include "dialogs/pictures/leads.h"
#include "dialogs/pictures/measures.h"
#include "dialogs/pictures/patterns.h"
#include "dialogs/pictures/preferences.h"
#include "dialogs/pictures/rotary.h"
#include "dialogs/pictures/rounds.h"
#include "dialogs/pictures/stocks.h"
#include "dialogs/pictures/surfaces.h"
#include "dialogs/pictures/walls.h"

namespace {

using Catalog = std::map<int, std::function<void(Sketch &)>>;

void Add(Catalog &catalog, int number, std::function<void(Sketch &)> draw) {
  // emplace keeps the first entry when a number is taken, so a clash would hide a picture; qFatal
  // ends the program instead, on the first use of the catalog.
  if (!catalog.emplace(number, std::move(draw)).second) qFatal("Two pictures have the number %d", number);
}

void Add(Catalog &catalog, const Singles &singles) {
  for (const Single &single : singles) Add(catalog, single.number, single.draw);
}

template <class Options>
void Add(Catalog &catalog, const Family<Options> &family) {
  for (const auto &member : family.members) {
    // The function refers to the family and its member and copies neither, so a family must
    // outlive the catalog and its members must not change.
    Add(catalog, member.number, [&family, &member](Sketch &sketch) { family.draw(sketch, member.options); });
  }
}

Catalog CatalogOf(const auto &...families) {
  Catalog catalog;
  (Add(catalog, families), ...);
  return catalog;
}

const Catalog &Pictures() {
  // A static inside the function is built on the first call, when the tables from other source
  // files have been initialised, provided that no global initialiser calls it. A new family can be
  // found by number only once it is listed here.
  static const Catalog catalog = CatalogOf(
      kCurvePictures, kBetweenPictures, kCyclePictures, kDrillPictures, kHoleTransferPictures, kSortPictures,
      kMaterialEntryPictures, kAirEntryPictures, kTransferPictures, kHelixPictures, kHolePocketPictures,
      kThreadPictures, kThreadLeadPictures, kLeadPictures, kWallLeadPictures, kMeasurePictures, kLevelOrderPictures,
      kPatternPictures, kParallelPictures, kConnectionPictures, kRotaryPictures, kRotaryPassPictures,
      kRoundStepPictures, kRayPictures, kSpiralPictures, kPocketRayPictures, kPocketSpiralPictures, kSurfacePictures,
      kWallDirectionPictures, kPencilPictures, kSteepCutPictures, kWallPictures, kWallFinishPictures, kProfilePictures,
      kStockPictures, kBoxPointPictures, kAlignmentPictures, kTolerancePictures, kAllEdgesPictures,
      kSmoothShadingPictures, kToolCentrePictures, kEditPictures, kFittedGridPictures, kAbsoluteZPictures);
  return catalog;
}

}  // namespace

Drawing MachiningPicture(int number) {
  // An unknown number gives an empty Drawing, which must be tested before it is called. This check
  // also keeps `at` below from throwing.
  if (!Pictures().contains(number)) return {};
  return [number](QPainter &painter) {
    Sketch sketch(painter);
    Pictures().at(number)(sketch);
  };
}

std::vector<int> MachiningPictureNumbers() {
  std::vector<int> numbers;
  // The map is sorted, so the numbers come out in ascending order.
  for (const auto &entry : Pictures()) numbers.push_back(entry.first);
  return numbers;
}

void DrawPickIcon(QPainter &painter) {
  constexpr QPointF kPoint{9, 9};
  painter.setPen(QPen(kAccentColor, 1.4));
  // No brush is set yet, so the ring is filled with whatever brush the painter brings; a new
  // painter has none.
  painter.drawEllipse(kPoint, 3.8, 3.8);
  painter.setPen(QPen(Qt::white, 1, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.setBrush(kTextColor);
  painter.drawPolygon(QPolygonF{{8.2, 8.2}, {20.5, 13}, {16, 15}, {20, 19}, {18.5, 20.5}, {14.6, 16.4}, {12.6, 20.6}});
}
