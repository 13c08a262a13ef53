#include "cfiles/strategies/field/LevelBorders.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/near/TraceDistance.h"

namespace {

constexpr int kLeastNodesOfAPocket = 10;

class LevelTracer {
 public:
  LevelTracer(LevelWalls &levelWalls, LevelBorders &found) : walls(levelWalls), borders(found) {}

  Status Follow(int level) {
    const double height = walls.heights[level];
    const double limit = path_FreeLimit(probe, height);
    FieldMask mask = path_MaskOf(field, [&](std::size_t node) { return field.heights[node] > limit; });
    borders.solids = path_FindAreas(mask, field, {Neighbours::Eight, level, height});
    for (std::uint8_t &isSet : mask) isSet = !isSet;
    borders.hollows = path_FindAreas(mask, field, {Neighbours::Four, level, height});
    bslist_RemoveIf([&](const FieldArea &area) { return path_ReachesRim(area, field); }, borders.hollows);

    for (const FieldArea &area : borders.solids) QX_TRY(TraceContour(area, true));
    for (const FieldArea &area : borders.hollows) QX_TRY(TraceContour(area, false));
    return DropEndsOfGaps();
  }

 private:
  Status TraceContour(const FieldArea &area, bool solid) {
    TraceList loops;
    QX_TRY(path_TraceArea(probe, area, field, {walls.Finder(area.level), WhichLoops::Outer, solid}, loops));
    borders.contours[&area] = std::move(loops.head->trace);
    return Status::Ok;
  }

  // Drops the hollows that are only the end of a gap. Where a gap narrows, its last nodes lie by themselves, but the
  // contour of the gap has followed it to its end.
  Status DropEndsOfGaps() {
    const auto isSpeck = [](const FieldArea &area) { return area.nodeCount < kLeastNodesOfAPocket; };
    FieldAreas specks = bslist_RemoveIf(isSpeck, borders.hollows);
    while (Owned<FieldArea> speck = bslist_PopHead(specks)) {
      if (appsup_CheckAbort()) return Status::Aborted;
      const FieldSpan &span = speck->spans.front();
      if (LiesWithinAContour(path_PlaceOf({span.column, span.firstRow}, speck->height, field))) {
        borders.contours.erase(speck.get());
      } else {
        bslist_Append(std::move(speck), borders.hollows);
      }
    }
    return Status::Ok;
  }

  // Whether a place lies on the tool's side of the nearest contour. Places within the tolerance of the contour count as
  // well, since it may keep off the walls by that much.
  bool LiesWithinAContour(const Vec3 &place) const {
    const Trace *nearest = nullptr;
    double least = DBL_MAX;
    for (const FieldAreas *kind : {&borders.solids, &borders.hollows}) {
      for (const FieldArea &area : *kind) {
        const Trace &contour = *borders.contours.at(&area);
        const double distance = trace_FindClosestElement(place, contour).distance;
        if (distance < least) nearest = &contour;
        least = std::min(least, distance);
      }
    }
    return nearest && (least <= probe.tolerance || trace_SideOfPoint(place, *nearest) > 0);
  }

  LevelWalls &walls;
  TipProbe &probe = walls.probe;
  const HeightMap &field = walls.field;
  LevelBorders &borders;
};

}  // namespace

Status path_TraceLevel(LevelWalls &walls, int level, LevelBorders &borders) {
  return LevelTracer(walls, borders).Follow(level);
}
