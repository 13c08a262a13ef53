#include "CmdTargets/operations/CutSides.h"

#include <set>

#include "cfiles/base/host/remarks.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceSurroundings.h"

namespace {

using Curves = std::vector<const Trace *>;

struct Doubts {
  int outside = 0, stepsLost = 0;
};

// The tool is on its left.
bool IsCutOutside(const SurroundedCurve &curve) { return curve.direction == Orientation::Clockwise; }

// Gives those about which the rest of the drawing decides: cut round their outside with no selected curve round them,
// or on their inside in a circle about the same centre.
std::set<int> CompareSelected(const Curves &selected, Doubts &doubts) {
  std::set<int> undecided;
  const std::vector<SurroundedCurve> nest = trace_FindSurroundings(selected);
  for (const SurroundedCurve &curve : nest) {
    const SurroundedCurve *around = curve.around < 0 ? nullptr : &nest[curve.around];
    if (curve.isCopy || (around && IsCutOutside(*around) != IsCutOutside(curve))) continue;
    if (around && IsCutOutside(curve)) {
      ++doubts.outside;
    } else if (around ? trace_AreConcentric(curve, *around) : IsCutOutside(curve)) {
      undecided.insert(curve.number);
    }
  }
  return undecided;
}

// In an opening lie holes, bosses and parts. A plain rectangle round all parts of a sheet lies in no other curve. The
// opening of a part in a cut-out is no step of that.
void CompareWithAll(const std::set<int> &undecided, const Curves &all, Doubts &doubts) {
  const std::vector<SurroundedCurve> nest = trace_FindSurroundings(all);
  const auto nextRound = [&](int place) {
    while (place >= 0 && nest[place].isCopy) place = nest[place].around;
    return place < 0 ? place : nest[place].around;
  };
  for (int place = 0; place < std::ssize(nest); ++place) {
    const int next = nextRound(place);
    if (next < 0 || !undecided.contains(nest[place].number)) continue;
    const SurroundedCurve &curve = nest[place], &around = nest[next];
    if (!IsCutOutside(curve)) {
      doubts.stepsLost += !IsCutOutside(around);
    } else if (nextRound(next) >= 0) {
      doubts.outside += !IsCutOutside(around) || trace_AreConcentric(curve, around);
    }
  }
}

}  // namespace

void sides_Doubt(const SheetCurves &curves) {
  Doubts doubts;
  Curves all = trace_TracesOf(curves.selected);
  const std::set<int> undecided = CompareSelected(all, doubts);
  std::ranges::copy(trace_TracesOf(curves.others), std::back_inserter(all));
  if (!undecided.empty()) CompareWithAll(undecided, all, doubts);
  if (doubts.outside > 0) {
    remarks_AddDoubt(
        {0,
         "Closed curves that lie in others and are cut round their outside: %1.  Holes need the other \"Cut "
         "Start Side\", in an operation of their own: here it would spoil the curves that are right.  "
         "New profiles keep that side until you change it back.  Leave out a frame round the parts.",
         {std::to_string(doubts.outside)}});
  }
  if (doubts.stepsLost > 0) {
    remarks_AddDoubt(
        {0,
         "Pairs of circles round one centre that are both cut on their inside: %1.  What stands between the two is "
         "lost, a step or a ring.  Cut the two in operations of their own: a step to its own depth, the outside of a "
         "ring with the other \"Cut Start Side\".",
         {std::to_string(doubts.stepsLost)}});
  }
}
