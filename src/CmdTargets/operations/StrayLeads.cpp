/*
 * Rebuilds the moves of a computed toolpath and measures how near they pass to curves, to tell
 * whether the tool cuts what it should spare. The distance is compared with the radius that the
 * tool has at the height of the curve, so a tapered or ball-shaped tool reaches less far near its
 * tip. Leads are collected by LeadsOf and judged by Sheet; other moves go through ForEachCut to
 * FindCut, or to OutlinesOf and CutsInto for moved copies. Curves and toolpath must be in the same
 * frame.
 */
#include "CmdTargets/operations/StrayLeads.h"

#include <cfloat>
#include <map>
#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/TraceEnclosure.h"
#include "cfiles/trace/regions/TraceSurroundings.h"
#include "cfiles/trace/regions/TraceTwins.h"
#include "cfiles/trace/regions/tracenest.h"

namespace {

// The level moves between a pass and the way up or down.
struct Lead {
  bool isEntry = false;
  Owned<Trace> way = ring_Create<TracePoint>();

  const Vec3 &OnPass() const { return isEntry ? trace_LastPosition(*way) : trace_FirstPosition(*way); }
  const Vec3 &Outside() const { return isEntry ? trace_FirstPosition(*way) : trace_LastPosition(*way); }
};

// Whether the tool moves at all. Each piece of a lead begins by naming the place where the tool already is.
bool HasLength(const ClsMove &move) {
  return move.from && (move.arc || Distance(move.from->position(), move.to->position()) > kPointTolerance);
}

bool IsUpright(const ClsMove &move) {
  return !move.arc && DistanceXY(move.from->position(), move.to->position()) <= kPointTolerance;
}

// The way holds each joint once: the first move adds its start, and stroked arcs skip their first
// point. An arc that can't be stroked becomes a straight line to its end.
void Append(const ClsMove &move, Trace &way) {
  ElemArray<Vec3> points;
  const bool isCurved = move.arc && cls_StrokeMove(bs_GetTolerance(Tolerance::General), move, points) == Status::Ok;
  if (way.empty()) ring_Append(way, TracePoint{.position = move.from->position()});
  for (int i = 1; isCurved && i < points.size(); ++i) ring_Append(way, TracePoint{.position = points[i]});
  if (!isCurved) ring_Append(way, TracePoint{.position = move.to->position()});
}

bool IsEntrySpeed(FeedClass speed) { return speed == FeedClass::Approach || speed == FeedClass::Engage; }
bool IsExitSpeed(FeedClass speed) { return speed == FeedClass::Retract || speed == FeedClass::Depart; }

// Moves of the same kind that follow each other make one lead. A cut, a rapid or an upright move
// ends it, while moves without length are passed over and leave it open. An exit right after an
// entry starts a new lead.
std::vector<Lead> LeadsOf(const ClsToolpath &toolpath) {
  using enum FeedClass;
  std::vector<Lead> leads;
  ClsMoveFinder moves;
  FeedClass speed = None;
  bool goesOn = false;
  for (const ClsRecord &record : toolpath.records) {
    if (cls_FeedClassSetBy(record) != None) speed = cls_FeedClassSetBy(record);
    const std::optional<ClsMove> move = moves.Take(record);
    if (!move || !HasLength(*move)) continue;
    const bool isEntry = IsEntrySpeed(speed), isExit = IsExitSpeed(speed);
    const bool isLead = (isEntry || isExit) && !IsUpright(*move);
    if (isLead && !(goesOn && leads.back().isEntry == isEntry)) leads.push_back({isEntry});
    if (isLead) Append(*move, *leads.back().way);
    goesOn = isLead;
  }
  return leads;
}

enum class Cuts { All, Passes };

// Calls visit(way) for each move that may cut sideways, until it gives false.
template <class Visit>
void ForEachCut(const ClsToolpath &toolpath, Visit &&visit, Cuts cuts = Cuts::All) {
  // Both the modes and the speed must see every record, also those that give no move, or a later
  // move would be judged by an old state.
  ClsMoveFinder moves;
  ClsModes modes;
  FeedClass speed = FeedClass::None;
  for (const ClsRecord &record : toolpath.records) {
    modes.Note(record);
    if (cls_FeedClassSetBy(record) != FeedClass::None) speed = cls_FeedClassSetBy(record);
    const std::optional<ClsMove> move = moves.Take(record);
    if (!move || !HasLength(*move) || modes.IsCrossing() || IsUpright(*move)) continue;
    if (cuts == Cuts::Passes && (IsEntrySpeed(speed) || IsExitSpeed(speed))) continue;
    const Owned<Trace> way = ring_Create<TracePoint>();
    Append(*move, *way);
    if (!visit(*way)) return;
  }
}

// Whether `curve` is the hole in a round step. The step is narrower than the tool, because it is cut in one pass; a
// groove round a boss may be just as wide as the tool.
bool IsHoleOfStep(const Trace &curve, const Trace &step, double toolWidth) {
  const std::optional<TraceCircle> hole = trace_FindCircle(curve), rim = trace_FindCircle(step);
  if (!trace_AreConcentric(hole, rim)) return false;
  const double width = rim->radius - hole->radius;
  return width > 0 && width < toolWidth - bs_GetTolerance(Tolerance::General);
}

// Answers for one lead at a time whether it runs into a curve that isn't selected. It keeps
// pointers and a reference to what it was given, so the tool and the curves must outlive it.
// Curves are known by their position, which is the same in `others`, `boxes` and othersIndex.
class Sheet {
 public:
  Sheet(const MillToolRecord &mill, const SheetCurves &curves)
      : tool(mill),
        own(trace_TracesOf(curves.selected)),
        others(trace_TracesOf(curves.others)),
        ownIndex(own),
        othersIndex(others) {
    for (const Trace *curve : others) {
      boxes.push_back(trace_GetBoundingBox(*curve));
      top = std::max(top, boxes.back().max.z);
    }
  }

  // Takes the curve nearest to the end on the pass as the one being profiled, then looks at the
  // others that the lead cuts or that hold its outer end. A curve apart from the profiled one is
  // reason enough; one round it counts only if the lead cuts its line and it lies in yet another.
  bool IsEntered(const Lead &lead) {
    const int profiled = ownIndex.NearestTo(lead.OnPass()).element->traceNumber;
    // A lead is level, so its first point gives the height for all of it. With the top at 0 and
    // the lead at -3, the tool's radius is taken 3 above its tip.
    const double height = trace_FirstPosition(*lead.way).z;
    double radius = 0;
    if (MTOOL_CutRadiusAtHeight(tool, top - height, radius) != Status::Ok) return false;
    const std::vector<int> cut = othersIndex.CurvesNearer(*lead.way, radius - bs_GetTolerance(Tolerance::General));
    for (int i = 0; i < std::ssize(others); ++i) {
      // The tool passes over a curve that lies no higher than the lead.
      if (boxes[i].max.z < height + kPointTolerance) continue;
      const bool isCut = std::ranges::binary_search(cut, i);
      if (!isCut && !IsAround(lead.Outside(), i)) continue;
      const Place place = PlaceOf(i, profiled);
      if (place == Place::Apart || (place == Place::Round && isCut && LiesInAnother(i))) return true;
    }
    return false;
  }

 private:
  // Where another curve lies, as seen from the profiled one.
  enum class Place {
    Apart,
    Round,   // its inside may be entered
    Shared,  // across the profiled one, on it, or the hole of its step: may be cut
  };

  bool IsAround(const Vec3 &point, int other) const {
    return bbox_ContainsPoint2D(point, boxes[other]) &&
           trace_ClassifyPoint(point, *others[other]) == Containment::Inside;
  }

  Place PlaceOf(int other, int profiled) {
    const auto [found, isNew] = known.try_emplace({other, profiled});
    if (isNew) found->second = FindPlace(*others[other], *own[profiled]);
    return found->second;
  }
  // Touching or crossing must be ruled out first, since a curve that is only partly inside is
  // neither round nor apart.
  Place FindPlace(const Trace &other, const Trace &profiled) const {
    const Containment where = tracenest_IsInside(profiled, other);
    if (where == Containment::OnBoundary || trace_Intersects(profiled, other)) return Place::Shared;
    if (where == Containment::Inside) return Place::Round;
    return IsHoleOfStep(other, profiled, 2 * MTOOL_LargestRadius(tool)) ? Place::Shared : Place::Apart;
  }

  // The outermost curve may be a frame or the blank.
  bool LiesInAnother(int other) const {
    const auto holds = [&](const Trace *curve) {
      return trace_IsClosed(*curve) && tracenest_IsInside(*others[other], *curve) == Containment::Inside;
    };
    return std::ranges::any_of(others, holds) || std::ranges::any_of(own, holds);
  }

  const MillToolRecord &tool;
  const std::vector<const Trace *> own, others;
  const CurveIndex ownIndex, othersIndex;
  std::vector<BoundingBox> boxes;  // of the others
  double top = -DBL_MAX;
  std::map<std::pair<int, int>, Place> known;
};

// How much nearer to a curve than the tool's radius the passes may come.
double PlayOf(const MopCutParams &cut) { return cut.intol + cut.outtol + std::max(-cut.stock, 0.0); }

// Whether a cut comes so near to one of the curves that it takes from what is behind it. `top` is where that begins.
bool CutsInto(const CurveIndex &curves, double top, const MopRecord &op) {
  const double margin = PlayOf(op.strategy->cut);
  bool cuts = false;
  ForEachCut(*op.toolpath, [&](const Trace &way) {
    double radius = 0;
    const double depth = std::max(top - trace_FirstPosition(way).z, 0.0);
    cuts =
        MTOOL_CutRadiusAtHeight(*op.tool->mill, depth, radius) == Status::Ok && curves.IsNearer(way, radius - margin);
    return !cuts;
  });
  return cuts;
}

// How wide the flutes are between the tip and a height. Those that undercut may be wider below it.
double WidestUpTo(double height, const MillToolRecord &tool) {
  const double widest = MTOOL_LargestRadius(tool);
  double radius = widest;
  if (!MTOOL_Undercuts(tool.shape) && MTOOL_CutRadiusAtHeight(tool, height, radius) != Status::Ok) return widest;
  return std::min(radius, widest);
}

// Which of the curves a pass takes from.
std::set<int> FindCut(const std::vector<const Trace *> &curves, const MopRecord &op) {
  const CurveIndex index(curves);
  const double margin = PlayOf(op.strategy->cut);
  double top = -DBL_MAX;
  for (const Trace *curve : curves) top = std::max(top, trace_FirstPosition(*curve).z);
  std::set<int> cut;
  const auto note = [&](const Trace &way) {
    const double height = trace_FirstPosition(way).z;
    for (const int i : index.CurvesNearer(way, WidestUpTo(top - height, *op.tool->mill) - margin)) {
      const double depth = trace_FirstPosition(*curves[i]).z - height;
      double radius = 0;
      const bool reaches = depth > 0 && MTOOL_CutRadiusAtHeight(*op.tool->mill, depth, radius) == Status::Ok;
      if (reaches && !cut.contains(i) && CurveIndex({curves[i]}).IsNearer(way, radius - margin)) cut.insert(i);
    }
    return true;
  };
  ForEachCut(*op.toolpath, note, Cuts::Passes);
  return cut;
}

enum class Relation { Apart, Crossing, InOneAnother };

Relation RelationOf(const Trace &a, const Trace &b) {
  const TraceEnclosure inA(a, trace_MostBetweenCopies()), inB(b, trace_MostBetweenCopies());
  if (inA.Classify(b) != Containment::Outside || inB.Classify(a) != Containment::Outside) return Relation::InOneAnother;
  return inA.IsCrossedBy(b) || inB.IsCrossedBy(a) ? Relation::Crossing : Relation::Apart;
}

bool IsPartBeside(const Trace &curve, const SheetCurves &curves, double toolWidth) {
  const auto areaOf = [](const Trace &trace) {
    const Vec3 size = bbox_Size(trace_GetBoundingBox(trace));
    return size.x * size.y;
  };
  const Vec3 size = bbox_Size(trace_GetBoundingBox(curve));
  // With a tool 6 wide, an outline 10 by 40 is too slim to count as a part, since 12 is the least.
  if (std::min(size.x, size.y) < 2 * toolWidth) return false;
  const auto isApart = [&](const Trace *own) { return RelationOf(*own, curve) == Relation::Apart; };
  const auto isCrossedByLarger = [&](const Trace *other) {
    return other != &curve && areaOf(*other) > areaOf(curve) && RelationOf(*other, curve) == Relation::Crossing;
  };
  return std::ranges::all_of(trace_TracesOf(curves.selected), isApart) &&
         std::ranges::none_of(trace_TracesOf(curves.others), isCrossedByLarger);
}

// The closed curves that the tool goes round, in the frame of the toolpath. None if the toolpath was moved away from
// them.
TraceList OutlinesOf(const MopRecord &op) {
  TraceList curves, outlines;
  for (const Trace *curve : op.regions->traces) {
    if (trace_IsClosed(*curve)) trace_AppendToList(trace_CopyInFrame(op.toolpath->msys, *curve), curves);
  }
  const std::vector<const Trace *> all = trace_TracesOf(curves);
  const CurveIndex index(all);
  const MopCutParams &cut = op.strategy->cut;
  const double farthest = MTOOL_LargestRadius(*op.tool->mill) + std::max(cut.stock, 0.0) + cut.outtol;
  std::set<int> known;
  ForEachCut(*op.toolpath, [&](const Trace &way) {
    for (const int i : index.CurvesNearer(way, farthest)) {
      // The first cut near a curve settles its side; later ones are not asked.
      if (!known.insert(i).second) continue;
      const Containment place = trace_ClassifyPoint(trace_GetMiddlePoint(way), *all[i]);
      if (place == Containment::Outside) trace_AppendToList(trace_Copy(*all[i]), outlines);
    }
    return known.size() < all.size();
  });
  return outlines;
}

// Whether the circle round the box meets the one round its moved copy. If not, the copy is out of the tool's reach.
bool MayMeetCopy(const Movement &movement, const BoundingBox &box) {
  const Vec3 centre = bbox_Centre(box);
  const Owned<TraceListNode> moved = trace_MakePointNode(centre);
  movement_Apply(movement, *moved->trace);
  return DistanceXY(trace_FirstPosition(*moved->trace), centre) <= LengthXY(bbox_Size(box));
}

}  // namespace

bool leads_CutIntoCopies(const MopRecord &op, const std::vector<Movement> &movements) {
  BoundingBox box;
  for (const ClsRecord &record : op.toolpath->records) {
    if (record.IsPosition()) bbox_AddPoint(box, record.position());
  }
  const TraceList outlines = OutlinesOf(op);
  TraceList copies;
  for (const Movement &movement : movements) {
    if (!MayMeetCopy(movement, box)) continue;
    for (const Trace *curve : trace_TracesOf(outlines)) {
      Owned<Trace> copy = trace_Copy(*curve);
      movement_Apply(movement, *copy);
      trace_AppendToList(std::move(copy), copies);
    }
  }
  const double top = trace_GetListBoundingBox(outlines).max.z;
  // A toolpath that also counts as cutting into its own outlines gives false, so only contact that
  // the copies add is told.
  return CutsInto(CurveIndex(copies), top, op) && !CutsInto(CurveIndex(outlines), top, op);
}

void leads_DoubtPasses(const MopRecord &op, const SheetCurves &curves) {
  if (!curves.areCutOut) return;
  const std::vector<const Trace *> others = trace_TracesOf(curves.others);
  const auto isPart = [&](int i) { return IsPartBeside(*others[i], curves, 2 * MTOOL_LargestRadius(*op.tool->mill)); };
  if (std::ranges::none_of(FindCut(others, op), isPart)) return;
  remarks_AddDoubt({0,
                    "The tool cuts into a part that is drawn beside the selected curves.  Leave at least the width of "
                    "the tool between parts, and cut them all in one operation."});
}

void leads_DropSpared(const MopRecord &op, TraceList &curves) {
  const std::set<int> cut = FindCut(trace_TracesOf(curves), op);
  int number = 0;
  // The count relies on the nodes being asked once each from front to back, in the order in which
  // FindCut numbered them.
  bslist_RemoveIf([&](const TraceListNode &) { return !cut.contains(number++); }, curves);
}

void leads_NoteStray(const MopRecord &op, const SheetCurves &curves) {
  Sheet sheet(*op.tool->mill, curves);
  // The same lead at three depths counts once, as the height is left out and the rest is rounded;
  // an entry and an exit on one line count as two.
  std::set<std::tuple<bool, double, double, double, double>> entered;  // as seen from above
  const auto rounded = [](double value) { return bs_RoundToDecimals(value, 3); };
  for (const Lead &lead : LeadsOf(*op.toolpath)) {
    const Vec3 &from = lead.OnPass(), &to = lead.Outside();
    if (sheet.IsEntered(lead))
      entered.emplace(lead.isEntry, rounded(from.x), rounded(from.y), rounded(to.x), rounded(to.y));
  }
  if (entered.empty()) return;
  remarks_Add({0, "Leads that run into a closed curve that isn't selected: %1.", {std::to_string(entered.size())}});
}
