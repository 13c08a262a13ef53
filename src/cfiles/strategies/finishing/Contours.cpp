/*
 * Traces the contours of all levels from the top down, and only then orders and writes them,
 * because the cutting order depends on how the areas of neighbouring levels relate. ContourMaker
 * therefore needs AddLevel for the levels in sequence, then Write once. Until an area's turn
 * comes, its contour waits in a map keyed by the area's address, so areas must stay in place while
 * their lists are moved.
 */
#include "cfiles/strategies/finishing/Contours.h"

#include <cstdlib>
#include <unordered_map>

#include "cfiles/passes/PassCodes.h"
#include "cfiles/strategies/field/LevelBorders.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"

namespace {

constexpr double kTracingShare = 0.95;  // of the work

class ContourMaker {
 public:
  ContourMaker(PathRun &pathRun, const HeightMap &field, std::span<const double> heights)
      : run(pathRun), walls(run, field, heights) {}

  Status AddLevel(int level) {
    LevelBorders found;
    QX_TRY(path_TraceLevel(walls, level, found));
    contours.merge(found.contours);
    path_RelateAreas(lowest.solids, found.solids);
    path_RelateAreas(lowest.hollows, found.hollows);
    // The level above is shelved only now, after its areas were related to those just found; the
    // new level then takes its place.
    Shelve(std::exchange(lowest, std::move(found)));
    return Status::Ok;
  }

  Status Write(const SlopeMarks *marks) {
    // No further level follows to shelve the last one, so it is done here.
    Shelve(std::move(lowest));
    // Only the pointer is tested, so the variable counts as set even with an empty value.
    const std::vector<FieldArea *> ordered = path_OrderAreas(!std::getenv("QRX_HFINISH_LEVELFIRST"), areas);
    for (std::size_t i = 0; i < ordered.size(); ++i) {
      QX_TRY(path_Poll(std::lerp(kTracingShare, 1, double(i) / ordered.size()), run));
      QX_TRY(WriteContour(*ordered[i], marks));
    }
    return Status::Ok;
  }

 private:
  void Shelve(LevelBorders level) {
    bslist_AppendList(std::move(level.solids), areas);
    bslist_AppendList(std::move(level.hollows), areas);
  }

  Status WriteContour(const FieldArea &area, const SlopeMarks *marks) {
    // This empties the map's entry, so an area can be written only once.
    Owned<Trace> contour = std::move(contours.at(&area));
    if (trace_GetLength(*contour) <= 2 * run.tolerance) return Status::Ok;
    if (path_RunsBackward(run.cut.cutDirection, area.level)) ring_Reverse(*contour);
    path_StartNearTool(run, *contour);
    TraceList pieces;
    bslist_Append(pass_Make(kPassCut, std::move(contour)), pieces);
    path_ClipToRegions(run, pieces);
    if (marks) path_SplitByMarks(*marks, 2 * run.radius, pieces);
    if (pieces.empty()) return Status::Ok;
    // Reads lastLevel before the next line replaces it. After level 2, a contour on level 2 or 3
    // gets a distance of twice the radius, one on level 1 gets 0. The initial -1 lets the first
    // contour pass.
    const bool steps = !run.entryExit.leadsOnEveryLevel && area.level >= lastLevel;  // never up to another wall
    if (std::exchange(lastLevel, area.level) != area.level) cls_AddMotionType(MotionCode::ZLevel, run.toolpath);
    return path_WritePieces(run, std::move(pieces), steps ? 2 * run.radius : 0);
  }

  PathRun &run;
  LevelWalls walls;
  LevelBorders lowest;
  FieldAreas areas;  // of the levels above that
  std::unordered_map<const FieldArea *, Owned<Trace>> contours;
  int lastLevel = -1;
};

}  // namespace

Status path_MakeContours(PathRun &run, const HeightMap &field, std::span<const double> heights,
                         const SlopeMarks *marks) {
  ContourMaker maker(run, field, heights);
  for (int level = 0; level < std::ssize(heights); ++level) {
    QX_TRY(path_Poll(kTracingShare * level / heights.size(), run));
    QX_TRY(maker.AddLevel(level));
  }
  return maker.Write(marks);
}
