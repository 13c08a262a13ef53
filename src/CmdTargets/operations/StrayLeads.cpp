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
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/TraceSurroundings.h"
#include "cfiles/trace/regions/tracenest.h"

namespace {

// The level moves between a pass and the way up or down.
struct Lead {
  bool isEntry = false;
  Owned<Trace> way = ring_Create<TracePoint>();

  const Vec3 &OnPass() const { return isEntry ? trace_LastPosition(*way) : trace_FirstPosition(*way); }
  const Vec3 &Outside() const { return isEntry ? trace_FirstPosition(*way) : trace_LastPosition(*way); }
};

// A lead's pieces each begin by naming the place where the tool is.
bool HasLength(const ClsMove &move) {
  return move.from && (move.arc || Distance(move.from->position(), move.to->position()) > kPointTolerance);
}

bool IsUpright(const ClsMove &move) {
  return !move.arc && DistanceXY(move.from->position(), move.to->position()) <= kPointTolerance;
}

void Append(const ClsMove &move, Trace &way) {
  ElemArray<Vec3> points;
  const bool isCurved = move.arc && cls_StrokeMove(bs_GetTolerance(Tolerance::General), move, points) == Status::Ok;
  if (way.empty()) ring_Append(way, TracePoint{.position = move.from->position()});
  for (int i = 1; isCurved && i < points.size(); ++i) ring_Append(way, TracePoint{.position = points[i]});
  if (!isCurved) ring_Append(way, TracePoint{.position = move.to->position()});
}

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
    const bool isEntry = speed == Approach || speed == Engage, isExit = speed == Retract || speed == Depart;
    const bool isLead = (isEntry || isExit) && !IsUpright(*move);
    if (isLead && !(goesOn && leads.back().isEntry == isEntry)) leads.push_back({isEntry});
    if (isLead) Append(*move, *leads.back().way);
    goesOn = isLead;
  }
  return leads;
}

// Calls visit(way) for each move that may cut sideways, until it gives false.
template <class Visit>
void ForEachCut(const ClsToolpath &toolpath, Visit &&visit) {
  ClsMoveFinder moves;
  ClsModes modes;
  for (const ClsRecord &record : toolpath.records) {
    modes.Note(record);
    const std::optional<ClsMove> move = moves.Take(record);
    if (!move || !HasLength(*move) || modes.IsCrossing() || IsUpright(*move)) continue;
    const Owned<Trace> way = ring_Create<TracePoint>();
    Append(*move, *way);
    if (!visit(*way)) return;
  }
}

// A step is cut in one pass; a groove round a boss may be just as wide as the tool.
bool IsHoleOfStep(const Trace &curve, const Trace &step, double toolWidth) {
  const std::optional<TraceCircle> hole = trace_FindCircle(curve), rim = trace_FindCircle(step);
  if (!trace_AreConcentric(hole, rim)) return false;
  const double width = rim->radius - hole->radius;
  return width > 0 && width < toolWidth - bs_GetTolerance(Tolerance::General);
}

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

  bool IsEntered(const Lead &lead) {
    const int profiled = ownIndex.NearestTo(lead.OnPass()).element->traceNumber;
    const double height = trace_FirstPosition(*lead.way).z;
    double radius = 0;
    if (MTOOL_CutRadiusAtHeight(tool, top - height, radius) != Status::Ok) return false;
    const std::vector<int> cut = othersIndex.CurvesNearer(*lead.way, radius - bs_GetTolerance(Tolerance::General));
    for (int i = 0; i < std::ssize(others); ++i) {
      if (boxes[i].max.z < height + kPointTolerance) continue;
      const bool isCut = std::ranges::binary_search(cut, i);
      if (!isCut && !IsAround(lead.Outside(), i)) continue;
      const Place place = PlaceOf(i, profiled);
      if (place == Place::Apart || (place == Place::Round && isCut && LiesInAnother(i))) return true;
    }
    return false;
  }

 private:
  // Of another curve, as the profiled one sees it.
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

// The closed curves that the tool goes round, in the frame of the toolpath.
struct Outlines {
  TraceList curves;
  double reach = DBL_MAX;  // how near it comes to them, at most its radius
};

// Where the toolpath was moved away from its curves there are none.
Outlines OutlinesOf(const MopRecord &op) {
  struct Nearest {
    double distance = DBL_MAX;
    Vec3 place;
  };
  TraceList curves;
  for (const Trace *curve : op.regions->traces)
    trace_AppendToList(trace_CopyInFrame(op.toolpath->msys, *curve), curves);
  const CurveIndex index(curves);
  std::vector<Nearest> nearest(bslist_Count(curves));
  ForEachCut(*op.toolpath, [&](const Trace &way) {
    const Vec3 middle = trace_GetMiddlePoint(way);
    const CurveIndex::Nearest found = index.NearestTo(middle);
    if (!found.element) return false;
    Nearest &known = nearest[found.element->traceNumber];
    if (found.distance < known.distance) known = {found.distance, middle};
    return true;
  });
  const double radius = MTOOL_LargestRadius(*op.tool->mill);
  const double farthest = radius + std::max(op.strategy->cut.stock, 0.0) + op.strategy->cut.outtol;
  Outlines outlines;
  for (const auto &[distance, place] : nearest) {
    Owned<TraceListNode> curve = bslist_PopHead(curves);
    if (distance > farthest || !trace_IsClosed(*curve->trace)) continue;
    if (trace_ClassifyPoint(place, *curve->trace) != Containment::Outside) continue;
    outlines.reach = std::min({outlines.reach, distance, radius});
    bslist_Append(std::move(curve), outlines.curves);
  }
  return outlines;
}

}  // namespace

bool leads_CutIntoCopies(const MopRecord &op, const std::vector<Movement> &movements) {
  const Outlines outlines = OutlinesOf(op);
  TraceList copies;
  for (const Movement &movement : movements) {
    for (const Trace *curve : trace_TracesOf(outlines.curves)) {
      Owned<Trace> copy = trace_Copy(*curve);
      movement_Apply(movement, *copy);
      trace_AppendToList(std::move(copy), copies);
    }
  }
  const CurveIndex index(copies);
  const double tolerance = op.strategy->cut.intol + op.strategy->cut.outtol;  // of the passes, which may touch
  bool cuts = false;
  ForEachCut(*op.toolpath, [&](const Trace &way) {
    cuts = index.IsNearer(way, outlines.reach - tolerance);
    return !cuts;
  });
  return cuts;
}

void leads_NoteStray(const MopRecord &op, const SheetCurves &curves) {
  Sheet sheet(*op.tool->mill, curves);
  std::set<std::tuple<bool, double, double, double, double>> entered;  // as seen from above
  const auto rounded = [](double value) { return bs_RoundToDecimals(value, 3); };
  for (const Lead &lead : LeadsOf(*op.toolpath)) {
    const Vec3 &from = lead.OnPass(), &to = lead.Outside();
    if (sheet.IsEntered(lead))
      entered.emplace(lead.isEntry, rounded(from.x), rounded(from.y), rounded(to.x), rounded(to.y));
  }
  if (entered.empty()) return;
  remarks_Add({0, "Leads that run into a closed curve which isn't selected: %1.", {std::to_string(entered.size())}});
}
