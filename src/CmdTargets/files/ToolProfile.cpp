#include "CmdTargets/files/ToolProfile.h"

#include "CmdTargets/files/RegionMan.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/util.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/chains/TraceChains.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

// Whether the curve runs from a tip up, as the profile of a tool does. A curve that was joined with the axis or with
// the other half of the tool doesn't: it is closed, has its tip in the middle, or begins with an upright line.
bool IsToolProfile(const Trace &curve) {
  const double tolerance = bs_GetTolerance(Tolerance::General);
  const BoundingBox box = trace_GetTightBox(curve);
  const TraceNode &first = *curve.used.head, &last = *first.prev;
  const bool isTipFirst = first.data.position.y < last.data.position.y;
  const Vec3 &tip = (isTipFirst ? first : last).data.position;
  const Vec3 &next = (isTipFirst ? first.next : last.prev)->data.position;
  return trace_GetGap(curve) > tolerance && bbox_Size(box).x > tolerance && box.min.y >= tip.y - tolerance &&
         std::abs(next.x - tip.x) > tolerance;
}

// Whether no other piece comes near a corner or an end of the curve. Where one does, the profile may go on: behind a
// gap, or along the line of an edge.
bool IsWhole(const Trace &curve, const TraceList &pieces) {
  const double widestGap = bs_IsMetric() ? 1 : 0.04;
  return std::ranges::all_of(pieces, [&](const TraceListNode &piece) {
    const auto isMet = [&](const TracePoint &point) {
      return trace_FindClosestElement(point.position, *piece.trace).distance <= widestGap;
    };
    return piece.trace.get() == &curve || std::ranges::none_of(curve, isMet);
  });
}

// Whether a single line or arc is the whole profile, as of a V-bit or a core box bit. Then each other piece is upright,
// like the axis, or lies above the tip and within the width of the line or arc, like the shank.
bool IsWholeAlone(const Trace &curve, const TraceList &pieces) {
  const double hair = bs_IsMetric() ? 0.1 : 0.004;
  BoundingBox room = trace_GetTightBox(curve);
  if (bbox_Size(room).y <= hair) return false;
  bbox_ExpandBy(room, hair);
  room.max.y = DBL_MAX;
  return std::ranges::all_of(pieces, [&](const TraceListNode &piece) {
    const BoundingBox box = trace_GetTightBox(*piece.trace);
    return bbox_Size(box).x <= hair || bbox_Contains2D(box, room);
  });
}

// The profile that these pieces of a file show. If the first piece has several lines and arcs, it is the profile. Else
// the file is a drawing of single lines and arcs: the profile is the first curve that they make when they are joined,
// or the first of them alone. Null if neither is a whole profile.
Owned<Trace> ProfileOf(TraceList pieces) {
  if (trace_CountElements(*pieces.head->trace) > 1) return std::move(pieces.head->trace);
  Owned<Trace> first = trace_Copy(*pieces.head->trace);
  const double tolerance = bs_GetTolerance(Tolerance::General);
  const auto isDouble = [](const Trace &, const Trace &, bool isTwinLater) { return isTwinLater; };
  trace_DropTwins(tolerance, isDouble, pieces);
  tracegraph_ResolveCrossings(tolerance, pieces);
  trace_RemoveDegenerateElementsInList(pieces);
  if (pieces.empty()) return nullptr;
  if (IsToolProfile(*pieces.head->trace) && IsWhole(*pieces.head->trace, pieces)) return std::move(pieces.head->trace);
  if (!IsToolProfile(*first) || !IsWholeAlone(*first, pieces)) return nullptr;
  return first;
}

}  // namespace

Owned<Trace> toolprofile_Read(const std::string &path, const PartModel &part) {
  ImportedPart imported;
  if (!util_FileExists(path) || regions_Read(path, part, imported) != Status::Ok) return nullptr;
  if (imported.units && imported.units != part.GetUnitMode()) {
    trace_ScaleTraceList(imported.curves, part.IsMetric() ? kMillimetresPerInch : 1 / kMillimetresPerInch);
  }
  return ProfileOf(std::move(imported.curves));
}
