#include "cfiles/passes/engraving/CarveLevels.h"

#include <algorithm>

#include "VRONI/VorDiagram.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// The loops at one distance from the curves.
class Inset {
 public:
  explicit Inset(TraceList list) {
    for (TraceListNode &node : list) {
      boxes.push_back(trace_GetBoundingBox(*node.trace));
      loops.push_back(std::move(node.trace));
    }
  }

  // Takes out the first loop that passes the point within the distance, and starts it there. Null if there is none
  // left.
  Owned<Trace> TakeBeside(const Vec3 &point, double distance) {
    for (std::size_t i = 0; i < loops.size(); ++i) {
      if (!loops[i] || trace_PointOutsideBoxXY(point, boxes[i], distance)) continue;
      if (trace_FindClosestElement(point, *loops[i]).distance > distance) continue;
      trace_StartNear(point, loops[i]);
      return std::move(loops[i]);
    }
    return nullptr;
  }

  std::vector<Owned<Trace>> loops;

 private:
  std::vector<BoundingBox> boxes;
};

// Drops walls that run too near to the outline. That never happens unless something is wrong; then a letter with a gap
// is better than a spoiled plate.
void DropGouging(const VorDiagram &diagram, double leastDistance, TraceList &walls) {
  const auto isNear = [&](const TracePoint &point) {
    return VRONI_IsNearCurves(diagram, point.position, leastDistance);
  };
  const auto gouges = [&](const TraceListNode &wall) {
    const bool near = std::any_of(wall.trace->begin(), wall.trace->end(), isNear);
    if (near) appsup_LogWrite("Engraving curve dropped: too near to the outline");
    return near;
  };
  bslist_RemoveIf(gouges, walls);
}

// The walls that have the tool's room inside them.
class Enclosures {
 public:
  explicit Enclosures(const TraceList &walls) {
    for (const TraceListNode &wall : walls) {
      if (trace_GetOrientation(*wall.trace) == Orientation::CounterClockwise) outer.emplace_back(*wall.trace);
    }
  }

  bool Hold(const Trace &loop) const {
    const auto holds = [&](const TraceClassifier &wall) {
      return wall.Classify(trace_FirstPosition(loop)) == Containment::Inside;
    };
    return std::ranges::any_of(outer, holds);
  }

 private:
  std::vector<TraceClassifier> outer;
};

// Joins the loops of neighbouring insets into passes that are cut from the walls to the middle. They are found from the
// middle outwards: the nearest point of the inset around a loop is one step away, and the line there comes no nearer to
// the curves.
void AppendChains(std::vector<Inset> &insets, double reach, TraceList &passes) {
  std::vector<TraceList> byFirstInset(insets.size());
  for (int inner = static_cast<int>(insets.size()) - 1; inner >= 0; --inner) {
    for (Owned<Trace> &loop : insets[inner].loops) {
      if (!loop) continue;
      Owned<Trace> chain = std::move(loop);
      int first = inner;
      for (; first > 0; --first) {
        Owned<Trace> around = insets[first - 1].TakeBeside(trace_FirstPosition(*chain), reach);
        if (!around) break;
        trace_JoinCleaned(std::move(chain), around);
        chain = std::move(around);
      }
      trace_AppendToList(std::move(chain), byFirstInset[first]);
    }
  }
  for (TraceList &chains : byFirstInset) {
    trace_ChainByNearestStart(true, chains);
    bslist_AppendList(std::move(chains), passes);
  }
}

}  // namespace

Status TraceUncut_ProjectEngraveRest(const Carving &carving, const VorDiagram &diagram, double z, double step,
                                     TraceList &passes) {
  const double tolerance = carving.tolerance, radius = carving.RadiusAt(carving.top - z);
  const double stepover = carving.RadiusAt(std::max(step / 2, bs_GetTolerance(Tolerance::General)));
  const double toWall = traceoffset_SlotDistance(radius, tolerance);
  TraceList loops;
  QX_TRY(VRONI_OffsetAtDepth(diagram, tolerance, toWall, z, carving.side, loops));
  DropGouging(diagram, radius - 2 * tolerance, loops);
  const Enclosures enclosures(loops);

  std::vector<Inset> insets;
  while (!loops.empty()) {
    if (appsup_CheckAbort()) return Status::Aborted;
    insets.emplace_back(std::exchange(loops, {}));
    const double distance = toWall + insets.size() * stepover;
    if (step <= kPointTolerance || distance > diagram.reach) break;
    QX_TRY(VRONI_OffsetAtDepth(diagram, tolerance, distance, z, carving.side, loops));
    if (carving.side == CurveSide::Inside) continue;
    bslist_RemoveIf([&](const TraceListNode &loop) { return !enclosures.Hold(*loop.trace); }, loops);
  }
  AppendChains(insets, stepover + tolerance / 2, passes);
  return Status::Ok;
}
