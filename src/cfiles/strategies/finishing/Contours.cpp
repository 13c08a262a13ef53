#include "cfiles/strategies/finishing/Contours.h"

#include <cstdlib>
#include <unordered_map>

#include "cfiles/passes/PassCodes.h"
#include "cfiles/strategies/field/AreaBorder.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"

namespace {

constexpr int kLeastNodesOfAPocket = 10;
constexpr double kTracingShare = 0.95;  // of the work

// Every contour is the outer border of one area: a solid one, where the tip lies above the level, or a hollow in that.
struct LevelAreas {
  FieldAreas solids, hollows;
};

class ContourMaker {
 public:
  ContourMaker(PathRun &pathRun, const HeightMap &sampled) : run(pathRun), field(sampled) {}

  Status AddLevel(int level, double height) {
    const double limit = path_FreeLimit(run, height);
    FieldMask mask = path_MaskOf(field, [&](std::size_t node) { return field.heights[node] > limit; });
    LevelAreas found{path_FindAreas(mask, field, {Neighbours::Eight, level, height})};
    for (std::uint8_t &isSet : mask) isSet = !isSet;
    found.hollows = path_FindAreas(mask, field, {Neighbours::Four, level, height});
    bslist_RemoveIf([&](const FieldArea &area) { return path_ReachesRim(area, field); }, found.hollows);

    for (const FieldArea &area : found.solids) QX_TRY(TraceContour(area, true));
    for (const FieldArea &area : found.hollows) QX_TRY(TraceContour(area, false));
    QX_TRY(DropEndsOfGaps(found));
    path_RelateAreas(lowest.solids, found.solids);
    path_RelateAreas(lowest.hollows, found.hollows);
    Shelve(std::exchange(lowest, std::move(found)));
    return Status::Ok;
  }

  Status Write(const SlopeMarks *marks) {
    Shelve(std::move(lowest));
    const std::vector<FieldArea *> ordered = path_OrderAreas(!std::getenv("QRX_HFINISH_LEVELFIRST"), areas);
    for (std::size_t i = 0; i < ordered.size(); ++i) {
      QX_TRY(path_Poll(std::lerp(kTracingShare, 1, double(i) / ordered.size()), run));
      QX_TRY(WriteContour(*ordered[i], marks));
    }
    return Status::Ok;
  }

 private:
  void Shelve(LevelAreas level) {
    bslist_AppendList(std::move(level.solids), areas);
    bslist_AppendList(std::move(level.hollows), areas);
  }

  Status TraceContour(const FieldArea &area, bool solid) {
    TraceList loops;
    QX_TRY(
        path_TraceArea(run, area, field, {path_WallFinder(run, area.height, field), WhichLoops::Outer, solid}, loops));
    contours[&area] = std::move(loops.head->trace);
    return Status::Ok;
  }

  // Where a gap narrows, its last nodes lie by themselves; but the contour of the gap has followed it to its end.
  Status DropEndsOfGaps(LevelAreas &level) {
    const auto isSpeck = [](const FieldArea &area) { return area.nodeCount < kLeastNodesOfAPocket; };
    FieldAreas specks = bslist_RemoveIf(isSpeck, level.hollows);
    while (Owned<FieldArea> speck = bslist_PopHead(specks)) {
      QX_TRY(path_Poll(0, run));
      const FieldSpan &span = speck->spans.front();
      if (LiesWithinAContour(path_PlaceOf({span.column, span.firstRow}, speck->height, field), level)) {
        contours.erase(speck.get());
      } else {
        bslist_Append(std::move(speck), level.hollows);
      }
    }
    return Status::Ok;
  }

  // That is, on the tool's side of the nearest.
  bool LiesWithinAContour(const Vec3 &place, const LevelAreas &level) const {
    const Trace *nearest = nullptr;
    double least = DBL_MAX;
    for (const FieldAreas *kind : {&level.solids, &level.hollows}) {
      for (const FieldArea &area : *kind) {
        const Trace &contour = *contours.at(&area);
        const double distance = trace_FindClosestElement(place, contour).distance;
        if (distance < least) nearest = &contour;
        least = std::min(least, distance);
      }
    }
    return nearest && trace_SideOfPoint(place, *nearest) > 0;
  }

  Status WriteContour(const FieldArea &area, const SlopeMarks *marks) {
    Owned<Trace> contour = std::move(contours.at(&area));
    if (trace_GetLength(*contour) <= 2 * run.tolerance) return Status::Ok;
    if (path_RunsBackward(run.cut.cutDirection, area.level)) ring_Reverse(*contour);
    path_StartNearTool(run, *contour);
    TraceList pieces;
    bslist_Append(pass_Make(kPassCut, std::move(contour)), pieces);
    path_ClipToRegions(run, pieces);
    if (marks) path_SplitByMarks(*marks, 2 * run.radius, pieces);
    if (pieces.empty()) return Status::Ok;
    const bool steps = !run.entryExit.leadsOnEveryLevel && area.level >= lastLevel;  // never up to another wall
    if (std::exchange(lastLevel, area.level) != area.level) cls_AddMotionType(MotionCode::ZLevel, run.toolpath);
    return path_WritePieces(run, std::move(pieces), steps);
  }

  PathRun &run;
  const HeightMap &field;
  LevelAreas lowest;
  FieldAreas areas;  // of the levels above that
  std::unordered_map<const FieldArea *, Owned<Trace>> contours;
  int lastLevel = -1;
};

}  // namespace

Status path_MakeContours(PathRun &run, const HeightMap &field, std::span<const double> heights,
                         const SlopeMarks *marks) {
  ContourMaker maker(run, field);
  for (int level = 0; level < std::ssize(heights); ++level) {
    QX_TRY(path_Poll(kTracingShare * level / heights.size(), run));
    QX_TRY(maker.AddLevel(level, heights[level]));
  }
  return maker.Write(marks);
}
