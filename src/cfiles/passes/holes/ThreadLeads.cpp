/*
 * Makes the level ways into and out of a thread's helix. For each end LeadFrom draws two
 * candidates outwards from the helix, the full lead and a bare radial line, and keeps the full one
 * unless it is blocked. The exit is then appended as drawn, while the entry is turned round piece
 * by piece and put in front. The list must hold the helix as its first pass, with at least two
 * points and its ends off the thread's axis.
 */
#include "cfiles/passes/holes/ThreadLeads.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/near/TraceDistance.h"

namespace {

struct LeadForm {
  bool hasArc;
  double edgeClearance, lineLength;
  MotionCode arcCode, lineCode;
};

bool AsksForArc(LeadKind kind) { return kind != LeadKind::None && kind != LeadKind::Plunge; }

// Builds a lead from the pass outwards.
class LeadPen {
 public:
  // `onward` is roughly the way in which the helix would go on beyond this end.
  LeadPen(const ThreadSite &thread, const Vec3 &end, const Vec3 &onward)
      : site(thread), internal(thread.type == ThreadType::Internal), radius(DistanceXY(thread.centre, end)), at(end) {
    // `free` points away from the thread's flank: to the axis in a hole, outwards around a bolt.
    // `along` is the tangent on the side of `onward`, so that an arc continues the helix without a
    // kink.
    const Vec3 outward = InXY(end - site.centre) / radius;
    free = internal ? -outward : outward;
    along = LeftOf(outward) * (CrossXY(outward, onward) > 0 ? 1 : -1);
  }

  // In a hole the line is square to the way of the tool, and ends where it is nearest to the axis.
  void Draw(const LeadForm &form) {
    // In a hole of radius 10 a clearance of 2 gives an arc of 8, and one of 7 is held at 5, half
    // the radius. Outside, a clearance of 2 gives 12.
    const double size = internal ? std::clamp(radius - form.edgeClearance, radius / 2, radius)
                                 : radius + std::max(form.edgeClearance, 0.0);
    if (form.hasArc) Arc(form.arcCode, size);
    if (!internal) return Line(form.lineCode, form.hasArc ? free : along, form.lineLength);
    // After the arc the pen stands `size` to the side of the spoke, so a line no longer than that
    // cannot pass the point nearest to the axis. Without an arc the line runs along the spoke and
    // stops at the axis at the latest.
    Line(form.lineCode, form.hasArc ? -along : free, std::min(form.lineLength, form.hasArc ? size : radius));
  }

  // Adds only what is lacking to a full pitch from the helix's circle. For an internal radius of
  // 10 and pitch 1.5 the goal is 8.5, so a lead that ends at 9.2 gets 0.7 more. Where nothing is
  // lacking the length is not positive, and Line draws nothing.
  void LeaveGroove(MotionCode code) {
    const Vec3 spoke = InXY(at - site.centre);
    const double lacking =
        internal ? Length(spoke) - std::max(radius - site.pitch, 0.0) : radius + site.pitch - Length(spoke);
    Line(code, UnitOrZero(internal ? -spoke : spoke), lacking);
  }

  bool TouchesPart() const { return site.isBlocked && !pieces.empty() && site.isBlocked(pieces); }

  bool IsBlocked() const {
    if (TouchesPart()) return true;
    // The list of neighbours may contain this thread's own axis, which must not block its leads.
    return std::ranges::any_of(site.neighbours, [&](const Vec3 &axis) {
      return DistanceXY(axis, site.centre) > kPointTolerance && ComesNear(axis);
    });
  }

  TraceList pieces;

 private:
  void Arc(MotionCode code, double size) {
    const Vec3 centre = at + free * size, end = centre + along * size;
    // The arc starts at -free and ends at +along as seen from the centre, so its middle lies
    // halfway between the two.
    const Vec3 through = centre + UnitOrZero(along - free) * size;
    bslist_Append(pass_Make(code, trace_MakeArc3Points(std::exchange(at, end), through, end)), pieces);
  }

  void Line(MotionCode code, const Vec3 &direction, double length) {
    if (!(length > kPointTolerance)) return;
    const Vec3 from = std::exchange(at, at + direction * length);
    bslist_Append(trace_MakeLineNode(from, at), pieces)->motionCode = code;
  }

  bool ComesNear(const Vec3 &axis) const {
    return std::any_of(pieces.begin(), pieces.end(), [&](const TraceListNode &piece) {
      return trace_FindClosestElement(axis, *piece.trace).distance < site.neighbourDistance;
    });
  }

  const ThreadSite &site;
  bool internal;
  double radius;
  Vec3 at, free, along;
};

// `before` is the helix point next to the end, on either end, so `end - before` points out of the
// helix. The radial candidate skips Draw and gets only the line from LeaveGroove.
LeadPen LeadFrom(const ThreadSite &site, const Vec3 &end, const Vec3 &before, const LeadForm &form) {
  LeadPen whole(site, end, end - before), radial(site, end, end - before);
  whole.Draw(form);
  for (LeadPen *pen : {&whole, &radial}) pen->LeaveGroove(form.lineCode);
  return std::move(whole.IsBlocked() ? radial : whole);
}

}  // namespace

bool TraceProfile_MakeThreadLeads(const ThreadSite &site, const MopEntryExitParams &block, TraceList &passes) {
  const auto lengthIf = [](Approach mode, double length) { return mode == Approach::Line ? length : 0; };
  const LeadForm entry{AsksForArc(block.engageKind), block.edgeClearance(),
                       lengthIf(block.approachMode, block.approachLineLength), kPassEntryArc, kPassAngledApproach};
  const LeadForm exit{AsksForArc(block.retractKind), block.edgeClearance(),
                      lengthIf(block.departureMode, block.departureLineLength), kPassExitArc, kPassDeparture};
  // The points form a ring, so the one before the head is the last.
  const TraceNode *first = passes.head->trace->used.head, *last = first->prev;

  LeadPen out = LeadFrom(site, last->data.position, last->prev->data.position, exit);
  LeadPen in = LeadFrom(site, first->data.position, first->next->data.position, entry);
  // Must be asked before the pieces are moved into the list, for a lead without pieces touches
  // nothing.
  const bool haveRoom = !in.TouchesPart() && !out.TouchesPart();
  // Arc and then line, each reversed and prepended in turn, become line, arc, helix: the order in
  // which the tool travels.
  bslist_AppendList(std::move(out.pieces), passes);
  while (!in.pieces.empty()) ring_Reverse(*bslist_Prepend(bslist_PopHead(in.pieces), passes)->trace);
  return haveRoom;
}
