#include "CmdTargets/files/DrawnDirections.h"

#include <algorithm>

#include "CmdTargets/files/SheetFrames.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceSurroundings.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

struct Outline {
  Trace *curve = nullptr;
  bool isOpening = false;
};

// A circle in an opening that is a circle round the same centre is a step of one hole, as that of a counterbore.
bool IsOpening(const Trace &curve, bool isCopy, const Outline &around) {
  if (isCopy) return around.isOpening;
  return !around.isOpening || trace_AreConcentric(curve, *around.curve);
}

void Direct(Orientation wanted, Trace &curve) {
  if (trace_GetOrientation(curve) != wanted) ring_Reverse(curve);
}

void DirectNested(const std::vector<Trace *> &curves) {
  std::vector<Outline> outlines;
  for (const SurroundedCurve &found : trace_FindSurroundings({curves.begin(), curves.end()})) {
    Trace &curve = *curves[found.number];
    const bool isOpening = found.around >= 0 && IsOpening(curve, found.isCopy, outlines[found.around]);
    Direct(isOpening ? Orientation::Clockwise : Orientation::CounterClockwise, curve);
    outlines.push_back({&curve, isOpening});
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
