/*
 * Counts during the run the closed curves that got no passes, and reports them together in one
 * remark at the end.
 */
#include "cfiles/strategies/planar/levels/TightCurves.h"

#include "cfiles/base/host/remarks.h"
#include "cfiles/strategies/planar/levels/LevelWriter.h"
#include "cfiles/trace/TraceMeasure.h"

void path25_NoteRoom(const Trace &curve, const ZLevels &levels, PlanarRun &run) {
  const auto isCut = [](const ZLevel &level) {
    return path25_HasPasses(level.nest) || path25_HasPasses(level.finishNest);
  };
  // One pass on one level, roughing or finishing, is enough to leave a curve out of the count.
  // Without levels, none_of would be true.
  if (!levels.empty() && trace_IsClosedXY(curve) && std::ranges::none_of(levels, isCut)) ++run.tightCurves;
}

void path25_RemarkTightCurves(const PlanarRun &run) {
  if (run.tightCurves == 0) return;
  remarks_Add({0,
               "Closed curves in which the tool has no room: %1.  Use a smaller tool for them.",
               {std::to_string(run.tightCurves)}});
  if (run.stock > kPointTolerance) remarks_Add({0, "The Stock also needs room."});
}
