#include <algorithm>

#include "VRONI/VorDiagram.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/passes/patterns/TraceUncut.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceSplit.h"

namespace {

bool HasOpenSide(const Trace &border) {
  return std::ranges::any_of(border, [](const TracePoint &point) { return point.flags & kPointClass2; });
}

// The borders of a region that have an open side. They bound remnants as passes do, for beside an open side there is
// nothing to cut either. This also keeps every outline on one side of them.
std::vector<const Trace *> OpenBorders(const NestNode *region) {
  if (!region) return {};
  std::vector<const Trace *> borders = tracenest_RegionBoundaries(*region, region->children);
  std::erase_if(borders, [](const Trace *border) { return !HasOpenSide(*border); });
  return borders;
}

// The outline of something that stands, and the passes round it.
class Remnant {
 public:
  Remnant(const VorDiagram &diagram, const VorLoop &loop, std::span<PassTreeNode *const> all) : passes(all) {
    for (const VorPiece &piece : loop.pieces) {
      bbox_AddPoint(box, piece.start);
      const int pass = diagram.elements[diagram.segments[piece.site.segment].element].trace;
      if (pass < std::ssize(passes) && (sides.empty() || sides.back().pass != pass))
        sides.push_back({pass, piece.start});
    }
    if (sides.size() > 1 && sides.front().pass == sides.back().pass) sides.pop_back();
  }

  struct Side {
    int pass;
    Vec3 point;  // of the outline
  };

  std::size_t CountSides() const { return sides.size(); }

  // Small, and between a pass and the tip of the next. The strip in a neck reaches to such tips too, and a wedge to
  // one.
  bool IsCorner(double reach) const {
    const bool twoLevels = sides.size() == 2 && passes[sides[0].pass]->level != passes[sides[1].pass]->level;
    return twoLevels && LengthXY(bbox_Size(box)) < 2 * reach;
  }

  // The control would take a spur in a compensated pass for a corner too tight for the tool.
  const Side &WayIn() const {
    return *std::ranges::max_element(sides, {}, [&](const Side &side) {
      return std::pair(trace_GetMotionCode(*passes[side.pass]->trace) != kBoundaryPass, side.pass);
    });
  }

 private:
  std::span<PassTreeNode *const> passes;
  std::vector<Side> sides;
  BoundingBox box;
};

// Lets a pass go to the outline of a remnant, run round it and come back. This cuts all of the remnant, for no part of
// it is farther than the reach from its outline. The way there lies on ground that the pass clears.
void InsertSpur(const Vec3 &point, Owned<Trace> outline, Owned<Trace> &pass) {
  const TraceLocation foot = trace_LocateNear(point, *pass);
  const MotionCode code = trace_GetMotionCode(*pass);
  TraceList halves;
  trace_SplitAtLocation(*pass, foot, halves);
  trace_StartNear(point, outline);
  pass = std::move(halves.head->trace);
  ring_Concat(std::move(outline), *pass);
  trace_Join(std::move(halves.head->next->trace), pass);
  trace_SetMotionCode(code, *pass);
}

Owned<Trace> OutlineOf(const VorDiagram &diagram, const VorLoop &loop, double z) {
  TraceList outline;
  vor_LoopToTraces(diagram, loop, loop.distance, VorSide::Both, z, outline);
  if (!outline.empty()) return std::move(outline.head->trace);
  return std::move(trace_MakePointNode(loop.pieces[0].start + kAxisZ * z)->trace);
}

}  // namespace

Status TraceUncut_AddSpurs(SpurKinds kinds, const PatternValues &values, const NestNode *region,
                           std::span<PassTreeNode *const> passes) {
  const double finest = bs_GetTolerance(Tolerance::General), tolerance = std::max(finest, 4 * values.slack);
  const double reach = values.radius, distance = reach + std::max(finest / 10, values.slack);
  std::vector<const Trace *> traces;
  for (const PassTreeNode *pass : passes) traces.push_back(pass->trace.get());
  const VorDiagram *diagram = nullptr;
  QX_TRY(vor_GetDiagram(tolerance, distance, traces, OpenBorders(region), diagram));
  VorLoops loops;
  QX_TRY(vor_FindLoops(*diagram, distance, loops));
  std::optional<RegionClassifier> area;
  if (region) area.emplace(*region);
  for (const VorLoop &loop : loops) {
    if (area && area->Classify(loop.pieces[0].start) != Containment::Inside) continue;
    const Remnant remnant(*diagram, loop, passes);
    if (remnant.CountSides() < (area ? 1 : 2)) continue;
    if (kinds != SpurKinds::Both && remnant.IsCorner(reach) != (kinds == SpurKinds::Corners)) continue;
    Owned<Trace> &pass = passes[remnant.WayIn().pass]->trace;
    InsertSpur(remnant.WayIn().point, OutlineOf(*diagram, loop, trace_FirstPosition(*pass).z), pass);
    if (appsup_CheckAbort()) return Status::Aborted;
  }
  return Status::Ok;
}

Status TraceUncut_CleanPocketRest(PatternValues values, double reach, NestTree &tree) {
  if (values.stepover <= reach) return Status::Ok;
  values.radius = reach;
  return pattern_ForEachRegion(tree, [&](NestNode &region) {
    return TraceUncut_AddSpurs(SpurKinds::Both, values, &region, tracepocket_PassesInOrder(region.subTree));
  });
}
