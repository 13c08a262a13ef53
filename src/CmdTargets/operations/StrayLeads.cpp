#include "CmdTargets/operations/StrayLeads.h"

#include <cfloat>
#include <map>
#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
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

bool IsHoleOfStep(const Trace &curve, const Trace &step) {
  const std::optional<TraceCircle> hole = trace_FindCircle(curve), rim = trace_FindCircle(step);
  return trace_AreConcentric(hole, rim) && hole->radius < rim->radius;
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

  // Whether it cuts into another curve than those that may be entered.
  bool IsEntered(const Lead &lead) {
    const int profiled = ownIndex.NearestTo(lead.OnPass()).element->traceNumber;
    const std::vector<int> touched = TouchedBy(lead);
    return std::ranges::any_of(touched, [&](int other) { return !MayEnter(other, profiled); });
  }

 private:
  std::vector<int> TouchedBy(const Lead &lead) const {
    const double height = trace_FirstPosition(*lead.way).z;
    double radius = 0;
    if (MTOOL_CutRadiusAtHeight(tool, top - height, radius) != Status::Ok) return {};
    std::vector<int> touched = othersIndex.CurvesNearer(*lead.way, radius - bs_GetTolerance(Tolerance::General));
    for (int i = 0; i < std::ssize(boxes); ++i) {
      const bool isAround = bbox_ContainsPoint2D(lead.Outside(), boxes[i]) &&
                            trace_ClassifyPoint(lead.Outside(), *others[i]) == Containment::Inside;
      if (isAround) touched.push_back(i);
    }
    std::erase_if(touched, [&](int i) { return boxes[i].max.z < height + kPointTolerance; });
    return touched;
  }

  bool MayEnter(int other, int profiled) {
    const auto [found, isNew] = known.try_emplace({other, profiled});
    const Trace &curve = *own[profiled], &entered = *others[other];
    if (isNew) {
      found->second = tracenest_IsInside(curve, entered) != Containment::Outside || trace_Intersects(curve, entered) ||
                      IsHoleOfStep(entered, curve);
    }
    return found->second;
  }

  const MillToolRecord &tool;
  const std::vector<const Trace *> own, others;
  const CurveIndex ownIndex, othersIndex;
  std::vector<BoundingBox> boxes;  // of the others
  double top = -DBL_MAX;
  std::map<std::pair<int, int>, bool> known;
};

}  // namespace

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
