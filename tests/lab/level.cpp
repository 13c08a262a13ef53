/*
 * Traces the contours on which a tool's tip stands at a given height over a part, writes them to a
 * region file and prints how many there are and how many are closed. The limits on step and size
 * are checked before the projection is built, so an excessive request fails early.
 */
#include <cstdio>

#include "cfiles/contact/levels.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceMeasure.h"
#include "lab/mesh.h"

namespace {

constexpr double kTolerance = 0.01;
constexpr double kMaxNodes = 1e8, kMaxTolerancesAcross = 1e6;

void LevelLines(LabArguments &arguments) {
  const Owned<Geom> part = lab_ReadPart(arguments.Word("PART"));
  const Owned<MillToolRecord> tool = lab_TakeMillTool(arguments, *part);
  const double z = arguments.Number("Z"), step = arguments.PositiveNumber("STEP");
  const std::string out = arguments.Word("OUT");
  arguments.End();
  // Tools with a radius under 0.02 get a finer tolerance: a radius of 0.01 gives 0.005.
  const double radius = MTOOL_LargestRadius(*tool), tolerance = std::min(kTolerance, radius / 2);
  const Vec3 size = bbox_Size(part->box);
  // Bounds the grid nodes over the box widened by the radius on each side, without dividing by the
  // step. A part of 100 by 100 with radius 5 needs 110 * 110 = 12100 <= 1e8 * step * step, so a
  // step of at least 0.011.
  if (!((size.x + 2 * radius) * (size.y + 2 * radius) <= kMaxNodes * step * step))
    lab_Fail("STEP is too small for this part");
  if (LengthXY(size) + 2 * radius > kMaxTolerancesAcross * tolerance)
    lab_Fail("part and tool are too large for the tolerance");

  Owned<Projection> projection;
  lab_Check(proj_CreateOrUpdate(ProjectionMode::Grid, {tolerance, tolerance}, *tool, *part, projection), "projection");
  TraceList contours;
  lab_Check(TraceLevel(*projection, z, step, contours), "contours");
  lab_Check(trace_WriteRegionFile(out, contours), out);
  const auto isClosed = [](const TraceListNode &node) { return trace_IsClosed(*node.trace); };
  std::printf("contours: %d, closed: %td\n", bslist_Count(contours),
              std::count_if(contours.begin(), contours.end(), isClosed));
}

const LabVerb kVerb{"level", "PART.stl TOOL Z STEP OUT.mrg",
                    "traces where the tool's tip can stand at height Z, from a grid of that STEP", LevelLines};

}  // namespace
