/*
 * Turns one figure into carving passes: a diagram of the curves is built once, then each level
 * takes its walls and floor from it, and last the strokes along the axis. RadiusAt and DepthAt
 * translate between depth and the width that the tool cuts there.
 */
#include "cfiles/passes/engraving/Carving.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/engraving/CarveAxis.h"
#include "cfiles/passes/engraving/CarveLevels.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

// A tool that undercuts, or has no outline to tell its radius, counts as a cylinder.
double Carving::RadiusAt(double height) const {
  const bool widens = MTOOL_IsParametricKind(tool.shape) || tool.shape == MillToolShape::UserDefined;
  double radius = 0;
  if (!widens || MTOOL_CutRadiusAtHeight(tool, std::max(height, 2 * kZeroTolerance), radius) != Status::Ok)
    return MTOOL_LargestRadius(tool);
  return radius;
}

// Halves the range between a depth that fits and one that is too deep, which relies on a radius
// that does not shrink with height. It returns the fitting end, so the error, Depth() / 2^24, is
// on the shallow side.
double Carving::DepthAt(double radius) const {
  constexpr int kHalvings = 24;
  double fits = 0, tooDeep = Depth();
  if (RadiusAt(tooDeep) <= radius) return tooDeep;
  for (int i = 0; i < kHalvings; ++i) {
    const double depth = (fits + tooDeep) / 2;
    (RadiusAt(depth) <= radius ? fits : tooDeep) = depth;
  }
  return fits;
}

Status TraceUncut_CarveFigure(const Carving &carving, const TraceList &figure, TraceList &passes) {
  const double fineness = std::min(carving.tolerance / 2, bs_GetTolerance(Tolerance::General));
  const VorDiagram *diagram = nullptr;
  QX_TRY(VRONI_BuildDiagram(fineness, carving.RadiusAt(carving.Depth()), figure, diagram));
  double above = carving.top;
  for (const double z : carving.levels) {
    if (appsup_CheckAbort()) return Status::Aborted;
    // The exchange yields the way down from the level above: with the top at 0 and levels -2 and
    // -5, the steps are 2 and 3.
    QX_TRY(TraceUncut_ProjectEngraveRest(carving, *diagram, z, std::exchange(above, z) - z, passes));
  }
  if (carving.alongAxis) TraceUncut_ProjectEngraveOffsets(carving, *diagram, passes);
  return Status::Ok;
}
