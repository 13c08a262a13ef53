#include "CmdTargets/files/DrawnDirections.h"

#include <algorithm>
#include <map>

#include "CmdTargets/files/SheetFrames.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceSurroundings.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

// Closes curves with a small gap by a line, for as long as it lives.
class ClosedGaps {
 public:
  explicit ClosedGaps(TraceList &curves) {
    for (TraceListNode &node : curves) {
      Trace &curve = *node.trace;
      if (trace_HasSmallGap(curve)) closing[&curve] = ring_Append(curve, curve.front());
    }
  }
  ~ClosedGaps() {
    for (const auto &[curve, point] : closing) trace_DeleteNode(point, *curve);
  }
  ClosedGaps(const ClosedGaps &) = delete;
  ClosedGaps &operator=(const ClosedGaps &) = delete;

  bool Has(Trace *curve) const { return closing.contains(curve); }

 private:
  std::map<Trace *, TraceNode *> closing;  // the point that it added
};

// Whether a curve that lies in another one is an opening. In an outline every curve is. In an opening only a circle in
// a circle about the same centre is: a step of the same hole, as in a counterbore. A copy is what its original is.
bool IsOpening(const SurroundedCurve &curve, const SurroundedCurve &around, bool isAroundOpening) {
  if (curve.isCopy) return isAroundOpening;
  return !isAroundOpening || trace_AreConcentric(curve.circle, around.circle);
}

void Direct(Orientation wanted, Trace &curve) {
  if (trace_GetOrientation(curve) != wanted) ring_Reverse(curve);
}

// Gives each curve the direction that follows from the curves round it. A curve with a gap that lies in another one may
// be an engraved line: the curves in it, other than its copies, run as if it weren't there.
void DirectNested(const std::vector<Trace *> &curves, const ClosedGaps &gaps) {
  const std::vector<SurroundedCurve> nest = trace_FindSurroundings({curves.begin(), curves.end()});
  const auto mayBeEngraved = [&](int place) { return nest[place].around >= 0 && gaps.Has(curves[nest[place].number]); };
  std::vector<bool> areOpenings;
  for (const SurroundedCurve &found : nest) {
    int around = found.around;
    while (around >= 0 && !found.isCopy && mayBeEngraved(around)) around = nest[around].around;
    const bool isOpening = around >= 0 && IsOpening(found, nest[around], areOpenings[around]);
    Direct(isOpening ? Orientation::Clockwise : Orientation::CounterClockwise, *curves[found.number]);
    areOpenings.push_back(isOpening);
  }
}

}  // namespace

void part_DirectDrawnCurves(const ImportAttributes &attributes, TraceList &curves) {
  const ClosedGaps gaps(curves);
  const std::vector<const Trace *> frames = part_FindSheetFrames(curves, attributes, trace_MostBetweenCopies());
  std::vector<Trace *> nested;
  for (TraceListNode &node : curves) {
    if (std::ranges::count(frames, node.trace.get()) == 0) {
      nested.push_back(node.trace.get());
    } else {
      Direct(Orientation::CounterClockwise, *node.trace);
    }
  }
  DirectNested(nested, gaps);
}
