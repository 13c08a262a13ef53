#include "CmdTargets/operations/CutSides.h"

#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceEnclosure.h"
#include "cfiles/trace/regions/TraceRegions.h"
#include "cfiles/trace/regions/TraceSurroundings.h"

namespace {

using Curves = std::vector<const Trace *>;
using Nest = std::vector<SurroundedCurve>;

struct Doubts {
  int outside = 0, ringsLost = 0, pockets = 0, islands = 0, stepsLost = 0, outlines = 0, outlinesInSheet = 0,
      smallCircles = 0, scratched = 0;
};

int OriginalOf(int place, const Nest &nest) {
  while (nest[place].isCopy) place = nest[place].around;
  return place;
}
int NextRound(int place, const Nest &nest) { return nest[OriginalOf(place, nest)].around; }

// Selected curves about which the rest of the drawing decides, by their numbers.
struct Undecided {
  std::set<int> holes;     // cut round their outside with no selected curve round them
  std::set<int> steps;     // cut on their inside in a circle about the same centre that is, too
  std::set<int> outlines;  // cut on their inside with no selected curve round them
};

// Whether the tool, which is always on the left of a curve, runs round its outside.
bool IsCutOutside(const SurroundedCurve &curve) { return curve.direction == Orientation::Clockwise; }

// Compares the selected curves with one another, and returns those about which the rest of the drawing decides. In
// cleared pockets the pocketing tells rims from islands, and nothing else is left there.
Undecided CompareSelected(const Curves &selected, const ClearedPockets &pockets, Doubts &doubts) {
  Undecided undecided;
  const Nest nest = trace_FindSurroundings(selected);
  for (const SurroundedCurve &curve : nest) {
    const SurroundedCurve *around = curve.around < 0 ? nullptr : &nest[curve.around];
    const bool isRim = pockets.rims.contains(curve.number), isIsland = pockets.islands.contains(curve.number);
    const bool isInPocket = around && pockets.rims.contains(around->number);
    if (curve.isCopy) continue;
    doubts.pockets += isRim && IsCutOutside(curve);
    doubts.islands += isIsland && !IsCutOutside(curve);
    if (isRim || isIsland || isInPocket || (around && IsCutOutside(*around) != IsCutOutside(curve))) continue;
    if (!around) {
      (IsCutOutside(curve) ? undecided.holes : undecided.outlines).insert(curve.number);
    } else if (IsCutOutside(curve)) {
      ++doubts.outside;
      doubts.ringsLost += trace_AreConcentric(curve.circle, around->circle);
    } else if (trace_AreConcentric(curve.circle, around->circle)) {
      undecided.steps.insert(curve.number);
    }
  }
  return undecided;
}

// For each curve, by its place, whether it has bores as a plate does: circles directly in it that run the other way.
// Other curves don't count, since clamps and parts on a sheet are mostly rectangles.
std::vector<bool> FindBored(const Nest &nest) {
  std::vector<bool> bored(nest.size());
  for (int place = 0; place < std::ssize(nest); ++place) {
    const int around = NextRound(place, nest);
    if (around >= 0 && nest[place].circle && nest[place].direction != nest[around].direction) bored[around] = true;
  }
  return bored;
}

// Whether a curve is as small a circle as a screw hole, and drawn like one. The dots of letters have more elements.
bool IsSmallCircle(const SurroundedCurve &curve, const Trace &trace) {
  const double widest = bs_IsMetric() ? 6 : 0.25;
  return curve.circle && 2 * curve.circle->radius <= widest + bs_GetTolerance(Tolerance::General) &&
         trace_CountElements(trace) <= 2;
}

// Adds the doubts about undecided curves that follow from the whole drawing:
// - Holes: doubted in an opening, where bosses and parts look the same, and in a step of their own. The opening or step
//   must lie in another curve. If not, it may be the plain rectangle round all parts of a sheet.
// - Holes that are cut through: doubted in a bored plate, too, where they may be windows. Small circles in no curve are
//   doubted because they may be holes of a part whose outline isn't drawn.
// - Steps: doubted unless the next curve round them is an outline. Then they are the opening of a part in a cut-out.
void CompareWithAll(const Undecided &undecided, const Curves &all, bool areCutThrough, Doubts &doubts) {
  if (undecided.holes.empty() && undecided.steps.empty()) return;
  const Nest nest = trace_FindSurroundings(all);
  const std::vector<bool> bored = FindBored(nest);
  for (int place = 0; place < std::ssize(nest); ++place) {
    const int next = NextRound(place, nest);
    const SurroundedCurve &curve = nest[place];
    if (next < 0) {
      const bool isHole = areCutThrough && undecided.holes.contains(curve.number);
      doubts.smallCircles += isHole && IsSmallCircle(curve, *all[curve.number]);
      continue;
    }
    const SurroundedCurve &around = nest[next];
    if (undecided.steps.contains(curve.number)) {
      doubts.stepsLost += !IsCutOutside(around);
    } else if (undecided.holes.contains(curve.number)) {
      const bool isInOpening = !IsCutOutside(around) || trace_AreConcentric(curve.circle, around.circle);
      const bool isInPlate = areCutThrough && IsCutOutside(around) && bored[next];
      doubts.outside += isInPlate || (isInOpening && NextRound(next, nest) >= 0);
    }
  }
}

// What lies in a curve. Small circles pass for holes to be drilled.
struct Contents {
  bool holes = false, others = false;
};

std::vector<Contents> FindContents(const Nest &nest, const Curves &curves) {
  std::vector<Contents> contents(nest.size());
  for (int place = 0; place < std::ssize(nest); ++place) {
    const int around = NextRound(place, nest);
    if (nest[place].isCopy || around < 0) continue;
    (IsSmallCircle(nest[place], *curves[nest[place].number]) ? contents[around].holes : contents[around].others) = true;
  }
  return contents;
}

// For each curve, by its place, whether it is an opening in one of several outlines, as the inside of an O.
std::vector<bool> FindOpeningsOfSeveral(const Nest &nest) {
  std::vector<bool> openings(nest.size());
  if (std::ranges::count(nest, -1, &SurroundedCurve::around) < 2) return openings;
  for (int place = 0; place < std::ssize(nest); ++place) {
    const int around = NextRound(place, nest);
    openings[place] = around >= 0 && NextRound(around, nest) < 0 && IsCutOutside(nest[around]);
  }
  return openings;
}

// The number of curves that are scratched along their inside, or 0 if they may well be openings. Only the innermost
// curves tell tracks from openings: a curve that holds more than holes may be the edge of the board, or a plane of
// copper with tracks in its openings. A single curve that holds nothing may be any recess.
int CountScratched(const Curves &selected, const ClearedPockets &pockets) {
  const Nest nest = trace_FindSurroundings(selected);
  const std::vector<Contents> contents = FindContents(nest, selected);
  const std::vector<bool> openings = FindOpeningsOfSeveral(nest);
  int scratched = 0, inside = 0, outside = 0;
  bool areDrilled = false;
  for (int place = 0; place < std::ssize(nest); ++place) {
    const SurroundedCurve &curve = nest[place];
    if (curve.isCopy || pockets.rims.contains(curve.number) || pockets.islands.contains(curve.number)) continue;
    scratched += !IsCutOutside(curve);
    if (contents[place].others || openings[place] || IsSmallCircle(curve, *selected[curve.number])) continue;
    ++(IsCutOutside(curve) ? outside : inside);
    areDrilled |= !IsCutOutside(curve) && contents[place].holes;
  }
  return inside > outside && (inside > 1 || areDrilled) ? scratched : 0;
}

// For each curve, by its place, whether it holds more than the steps of a hole.
std::vector<bool> FindHolders(const Nest &nest) {
  std::vector<bool> holders(nest.size());
  for (int place = 0; place < std::ssize(nest); ++place) {
    for (int around = NextRound(place, nest); around >= 0; around = nest[around].around) {
      if (!trace_AreConcentric(nest[place].circle, nest[around].circle)) holders[around] = true;
    }
  }
  return holders;
}

// Counts the supposed outlines that hold other curves, and lie in no other one, or only in the rectangle of a sheet.
// The curves may be at different heights or hidden: a pocket lies in its outline even if it was drawn lower, or if the
// outline is out of view.
void CountOutlines(const std::set<int> &supposed, const Curves &all, Doubts &doubts) {
  if (supposed.empty()) return;
  const Nest nest = trace_FindSurroundingsFromAbove(all);
  const std::vector<bool> holders = FindHolders(nest);
  std::set<int> counted;
  for (int place = 0; place < std::ssize(nest); ++place) {
    const int original = OriginalOf(place, nest), around = nest[original].around;
    const bool isNew = holders[original] && supposed.contains(nest[place].number) && counted.insert(original).second;
    if (!isNew) continue;
    const bool isInSheet = around >= 0 && NextRound(around, nest) < 0 && trace_FillsBox(*all[nest[around].number]);
    doubts.outlines += around < 0;
    doubts.outlinesInSheet += isInSheet;
  }
}

// How profiles from this side, that go equally deep, cut a curve or its copies.
struct DeepCut {
  bool any = false, outside = false;
  bool outsideHere = false, outsideByOthers = false;  // the latter in view
};

// How each curve is cut, by its place. The cuts of copies are noted with the first one.
std::vector<DeepCut> FindDeepCuts(const Nest &nest, const Curves &all, const SheetCurves &curves) {
  const int selected = std::ssize(trace_TracesOf(curves.selected));
  const int inView = selected + std::ssize(trace_TracesOf(curves.others));
  std::vector<DeepCut> cuts(nest.size());
  for (int place = 0; place < std::ssize(nest); ++place) {
    const int number = nest[place].number;
    const bool isHere = number < selected && IsCutOutside(nest[place]);
    const bool isByOthers = curves.cutOutByOthers.contains(all[number]);
    DeepCut &cut = cuts[OriginalOf(place, nest)];
    cut.any |= number < selected || curves.cutAsDeepByOthers.contains(all[number]);
    cut.outside |= isHere || isByOthers;
    cut.outsideHere |= isHere;
    cut.outsideByOthers |= isByOthers && number < inView;
  }
  return cuts;
}

// The next outline round a curve; -1 where an opening is between them. The rim of a pocket and an engraved border
// aren't outlines.
int OutlineRound(int place, const Nest &nest, const std::vector<DeepCut> &cuts) {
  for (int around = NextRound(place, nest); around >= 0; around = NextRound(around, nest)) {
    around = OriginalOf(around, nest);
    if (cuts[around].outside) return around;
    if (cuts[around].any || nest[around].direction != nest[place].direction) return -1;
  }
  return -1;
}

// For each curve, by its place, whether parts with bores are cut out in it, as in a sheet.
std::vector<bool> FindSheets(const Nest &nest, const std::vector<DeepCut> &cuts) {
  const std::vector<bool> bored = FindBored(nest);
  std::vector<bool> sheets(nest.size());
  for (int place = 0; place < std::ssize(nest); ++place) {
    if (!bored[place] || !cuts[OriginalOf(place, nest)].outside) continue;
    for (int around = NextRound(place, nest); around >= 0; around = NextRound(around, nest)) {
      sheets[OriginalOf(around, nest)] = true;
    }
  }
  return sheets;
}

// What is cut round its outside in an outline is a window, or a part on a sheet.
struct Windows {
  std::set<int> inOtherOutlines;  // the numbers of all curves in the outlines of other profiles
  int cutByOthers = 0;            // those that others cut so in a selected outline
};

// Finds the windows among all curves, at any heights. A hidden curve may belong to another part: it is neither a window
// nor the outline of one, but between the two it can show that there is no window.
Windows FindWindows(const SheetCurves &curves) {
  Windows windows;
  if (curves.cutOutByOthers.empty()) return windows;
  Curves all;
  for (const TraceList *list : {&curves.selected, &curves.others, &curves.hidden}) {
    std::ranges::copy(trace_TracesOf(*list), std::back_inserter(all));
  }
  const Nest nest = trace_FindSurroundingsFromAbove(all);
  const std::vector<DeepCut> cuts = FindDeepCuts(nest, all, curves);
  const std::vector<bool> sheets = FindSheets(nest, cuts);
  for (int place = 0; place < std::ssize(nest); ++place) {
    const int outline = OutlineRound(place, nest, cuts);
    if (outline < 0 || sheets[outline]) continue;
    if (cuts[outline].outsideByOthers) windows.inOtherOutlines.insert(nest[place].number);
    windows.cutByOthers += cuts[outline].outsideHere && cuts[place].outsideByOthers && !cuts[place].outsideHere;
  }
  return windows;
}

// The carved area. If the inside is carved, that is what lies in an odd number of borders, else in an even one.
class CarvedArea {
 public:
  CarvedArea(CutSide side, const TraceList &curves) : isInside(side == CutSide::Left) {
    for (const Trace *curve : trace_TracesOf(curves)) {
      Border &border =
          borders.emplace_back(trace_GetTightBox(*curve), TraceEnclosure(*curve, trace_MostBetweenCopies()));
      bbox_ExpandBy(border.reach, trace_MostBetweenCopies());
    }
  }

  // Whether all of a level curve lies in the area. False for a copy of a border.
  bool Holds(const Trace &curve) const {
    const BoundingBox box = trace_GetTightBox(curve);
    int around = 0;
    for (const auto &[reach, border] : borders) {
      if (!bbox_ContainsPoint(box.min, reach) || !bbox_ContainsPoint(box.max, reach)) continue;
      const Containment where = border.Classify(curve);
      if (where == Containment::OnBoundary) return false;
      around += where == Containment::Inside;
    }
    return around > 0 && (around % 2 == 1) == isInside;
  }

 private:
  struct Border {
    BoundingBox reach;
    TraceEnclosure enclosure;
  };

  const bool isInside;
  std::vector<Border> borders;
};

void AskAbout(const Doubts &doubts, bool areCutThrough) {
  remarks_AddDoubt(
      "Closed curves that are inside others and cut on their outside: %1.  Cut holes in a separate operation with the "
      "other \"Cut Start Side\".  In this operation it would spoil the curves that are right.  New profiles keep the "
      "other side until you change it back.  Don't select a frame round the parts.",
      doubts.outside);
  remarks_AddDoubt(
      "Pockets that are cut on their outside: %1.  Choose the other \"Cut Start Side\" for the walls of pockets.  It "
      "would spoil islands and outlines, so cut these in a separate operation.  New profiles keep the other side until "
      "you change it back.  A step round a pocket, or an inlay for it, is right as it is.",
      doubts.pockets);
  remarks_AddDoubt(
      "Islands in pockets that are cut on their inside: %1.  They will be milled away.  Cut them in a separate "
      "operation with the other \"Cut Start Side\".  Holes are right as they are.",
      doubts.islands);
  remarks_AddDoubt(
      "Outlines with other curves in them that are cut on their inside: %1.  The part will be too small, and holes "
      "that are cut with it may be too large.  Choose the other \"Cut Start Side\" for outlines: a new profile starts "
      "with the side of the last one.  If that would spoil curves that run the other way, turn those round with "
      "Reverse Curve first.",
      doubts.outlines);
  remarks_AddDoubt(
      "Outlines with other curves in them that are cut on their inside: %1.  If they are parts in the rectangle of "
      "their sheet, they will be too small: choose the other \"Cut Start Side\".  Openings are right as they are.",
      areCutThrough ? doubts.outlinesInSheet : 0);
  remarks_AddDoubt(
      "Pairs of circles with the same centre that are both cut on their inside: %1.  The step or ring between the two "
      "circles will be lost.  Cut the two circles in separate operations: a step to its own depth, the outside of a "
      "ring with the other \"Cut Start Side\".",
      doubts.stepsLost);
  remarks_AddDoubt(
      "Small circles that are in no outline and cut on their outside: %1.  If the drawing shows only the openings of a "
      "part, choose the other \"Cut Start Side\" for all of them.",
      doubts.smallCircles);
  remarks_AddDoubt(
      "Closed curves that are only scratched along their inside: %1.  For the tracks of a circuit board, and "
      "everything else that must stay whole, choose the other \"Cut Start Side\".",
      doubts.scratched);
}

}  // namespace

void sides_Doubt(const SheetCurves &curves) {
  Doubts doubts;
  Curves all = trace_TracesOf(curves.selected);
  Undecided undecided = CompareSelected(all, curves.pockets, doubts);
  const Windows windows = FindWindows(curves);
  doubts.outside += std::erase_if(undecided.holes, [&](int hole) { return windows.inOtherOutlines.contains(hole); });
  std::ranges::copy(trace_TracesOf(curves.others), std::back_inserter(all));
  CompareWithAll(undecided, all, curves.areCutThrough, doubts);
  std::ranges::copy(trace_TracesOf(curves.hidden), std::back_inserter(all));
  CountOutlines(undecided.outlines, all, doubts);
  if (curves.areScratched) {
    doubts.outside = doubts.ringsLost;
    doubts.outlines = 0;
    doubts.scratched = CountScratched(trace_TracesOf(curves.selected), curves.pockets);
  }
  AskAbout(doubts, curves.areCutThrough);
  if (windows.cutByOthers > 0) {
    remarks_Add(
        {0,
         "Closed curves in this outline that another profile cuts on their outside: %1.  If they are windows, choose "
         "the other \"Cut Start Side\" in that profile.  Bosses and parts on a sheet are right as they are.",
         {std::to_string(windows.cutByOthers)}});
  }
}

void sides_DoubtCarving(CutSide side, const SheetCurves &curves) {
  TraceList borders;
  if (trace_PrepareRegions({}, 0, curves.selected, borders) != Status::Ok) return;
  trace_SetZTraceList(trace_GetListBoundingBox(borders).max.z, borders);  // there all are carved
  const CarvedArea area(side, borders);
  const auto carved =
      std::ranges::count_if(trace_TracesOf(curves.others), [&](const Trace *curve) { return area.Holds(*curve); });
  if (carved == 0) return;
  remarks_AddDoubt({0,
                    "Closed curves in the carved area that aren't selected: %1.  They will be cut away with everything "
                    "else there.  To engrave only the selected lines, choose \"On Condition\".",
                    {std::to_string(carved)}});
}
