#include "CmdTargets/files/DrawnDirections.h"

#include <algorithm>

#include "CmdTargets/files/SheetFrames.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceSurroundings.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

// A circle in an opening that is a circle round the same centre is a step of one hole, as that of a counterbore.
bool IsOpening(const SurroundedCurve &curve, const SurroundedCurve &around, bool isAroundOpening) {
  if (curve.isCopy) return isAroundOpening;
  return !isAroundOpening || trace_AreConcentric(curve.circle, around.circle);
}

void Direct(Orientation wanted, Trace &curve) {
  if (trace_GetOrientation(curve) != wanted) ring_Reverse(curve);
}

void DirectNested(const std::vector<Trace *> &curves) {
  const std::vector<SurroundedCurve> nest = trace_FindSurroundings({curves.begin(), curves.end()});
  std::vector<bool> areOpenings;
  for (const SurroundedCurve &found : nest) {
    const int around = found.around;
    const bool isOpening = around >= 0 && IsOpening(found, nest[around], areOpenings[around]);
    Direct(isOpening ? Orientation::Clockwise : Orientation::CounterClockwise, *curves[found.number]);
    areOpenings.push_back(isOpening);
  }
}

}  // namespace

void part_DirectDrawnCurves(const ImportAttributes &attributes, TraceList &curves) {
  const std::vector<const Trace *> frames = part_FindSheetFrames(curves, attributes, trace_MostBetweenCopies());
  std::vector<Trace *> nested;
  for (TraceListNode &node : curves) {
    if (std::ranges::count(frames, node.trace.get()) == 0) {
      nested.push_back(node.trace.get());
    } else {
      Direct(Orientation::CounterClockwise, *node.trace);
    }
  }
  DirectNested(nested);
}
