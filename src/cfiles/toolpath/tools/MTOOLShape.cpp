/*
 * Answers how wide a tool is at a height, how high at a radius and how wide it cuts at a depth,
 * and makes copies grown by an allowance. Parametric shapes are calculated as a flat, a corner arc
 * and a side. For the others the radius is found by walking the chords of `outline`, so a copy,
 * which has none, gets BadArgument there. Growing changes radii, corner and shape together,
 * because the formulas rely on them agreeing.
 */
#include "cfiles/toolpath/tools/MTOOLShape.h"

#include <cfloat>

#include "cfiles/base/geometry/bs.h"

namespace {

using enum MillToolShape;

// Added to each radius that MTOOL_CutRadiusAtHeight returns, so its answer is slightly wide.
constexpr double kRadiusMargin = 1e-5;
// Just under the full diameter: a radius of 5 gives a width of 9.99.
constexpr double kFullWidthPerRadius = 1.998;
constexpr double kLeastBallDepth = 0.001;

double FlatRadius(const MillToolValues &tool) {
  // For radius 10, corner 2 and a taper of 30 degrees this is 10 - 2 * 0.866 = 8.268.
  return MTOOL_IsBall(tool.shape) ? 0 : tool.radius - tool.cornerRadius * tool.taperCosine;
}

// Where the corner meets the side: 2 * (1 - 0.5) = 1 for a corner of 2 at 30 degrees, and the
// whole corner radius without a taper.
double CornerHeight(const MillToolValues &tool) { return tool.cornerRadius * (1 - tool.taperSine); }

// Half the chord of a circle, at a depth from its lowest point; 0 outside the circle.
double HalfChord(double radius, double depth) { return std::sqrt(std::max(depth * (2 * radius - depth), 0.0)); }

double BallCutWidth(double radius, double depth, double leastDepth) {
  if (depth >= radius) return kFullWidthPerRadius * radius;
  // A depth of about 0 is raised to the least depth, so that the width does not vanish. For a
  // radius of 5 and a least depth of 0.001 it is still about 0.2.
  return 2 * HalfChord(radius, depth > kPointTolerance ? depth : leastDepth);
}

// The three move together, since `baseRadius` must stay equal to `radius`.
void Widen(double by, MillToolValues &tool) {
  tool.radius += by;
  tool.baseRadius += by;
  tool.topRadius += by;
}

void GrowCorner(double allowance, MillToolValues &tool) {
  const bool sharp = tool.cornerRadius + allowance < kZeroTolerance;
  tool.cornerRadius = sharp ? 0 : tool.cornerRadius + allowance;
  // A ball stays a ball. The others change shape with their corner: a flat tool grown by 1 gets a
  // corner of 1 and becomes a bull nose, and a bull nose of corner 2 shrunk by 2 becomes flat.
  if (MTOOL_IsBall(tool.shape)) return;
  tool.shape = MTOOL_IsTapered(tool.shape) ? (sharp ? TaperFlat : TaperCornerRadius) : (sharp ? Flat : CornerRadius);
}

// The corner keeps its centre. What it can't take of a shrinking moves the sharp edge along its bisector.
void GrowTapered(double allowance, MillToolValues &tool) {
  // An allowance of -3 on a corner of 2 splits into -2 for the corner and -1 for the sharp edge
  // that is left. Growing goes wholly to the corner.
  const double byCorner = std::max(allowance, -tool.cornerRadius), byEdge = allowance - byCorner;
  // With a fixed centre the tangent point moves out by the cosine. At 30 degrees, -2 and -1 give
  // -2 * 0.866 - 0.577 = -2.309.
  Widen(byCorner * tool.taperCosine + byEdge * (1 - tool.taperSine) / tool.taperCosine, tool);
  GrowCorner(allowance, tool);
  // Heights count from the tip, which moves down by the allowance, so the top of the flutes keeps
  // its place.
  tool.fluteLength += allowance;
  // Must follow the new radius, corner and flute length, and come before `topRadius`, which needs
  // the new taper length.
  MTOOL_DeriveCornerTerms(tool);
  tool.topRadius = tool.baseRadius + tool.taperTangent * tool.taperLength;
}

double ParametricRadius(const MillToolValues &tool, double height) {
  height = std::max(height, 0.0);
  // Radius 10 with a straight corner of 2 gives 8 + sqrt(3) = 9.73 at height 1. Heights below the
  // tip count as the tip.
  if (height < CornerHeight(tool)) return FlatRadius(tool) + HalfChord(tool.cornerRadius, height);
  return tool.radius + (height - CornerHeight(tool)) * tool.taperTangent;
}

bool IsAboveFlutes(const MillToolValues &tool, double height) { return height > tool.fluteLength + kPointTolerance; }

// Up to a height: of the widest place, or of the crossing nearest to the axis, within a diameter of it.
double OutlineRadius(const MillToolRecord &tool, double height) {
  std::optional<double> nearest;
  double widest = 0;
  // Higher up no chord would be crossed, and an undercut shape would fall back to its full radius.
  height = std::min(height, trace_FirstPosition(*tool.outline).z);  // above that is the holder
  const Vec3 *from = &trace_FirstPosition(*tool.outline);
  for (const TracePoint &point : *tool.outline) {
    // The first round pairs the first point with itself, which is harmless: a chord without height
    // is never taken as a crossing.
    const Vec3 &a = *std::exchange(from, &point.position), &b = point.position;
    const Vec3 &low = a.z < b.z ? a : b, &high = a.z < b.z ? b : a;
    if (low.z >= height) continue;
    widest = std::max(widest, std::abs(low.x));
    if (height > high.z) {
      widest = std::max(widest, std::abs(high.x));
    } else if (low.z != high.z) {
      const double radius = std::abs(Lerp(low, high, (height - low.z) / (high.z - low.z)).x);
      if (radius <= nearest.value_or(2 * tool.radius)) nearest = radius;
    }
  }
  // Above its head an undercut shape is narrower. A ball of radius 5 on a neck of radius 3 gives 3
  // up there, where the widest place below would give 5.
  return MTOOL_Undercuts(tool.shape) ? nearest.value_or(tool.radius) : std::max(widest, nearest.value_or(0));
}

std::optional<double> RadiusAt(const MillToolRecord &tool, double height) {
  if (MTOOL_IsParametricKind(tool.shape)) {
    return IsAboveFlutes(tool, height) ? std::max(tool.topRadius, MTOOL_ShankRadius(tool))
                                       : ParametricRadius(tool, height);
  }
  // This relies on the order of the stored numbers: Thread to UserDefined are the general shapes
  // with an outline.
  if (tool.shape < Thread || tool.shape > UserDefined || !tool.outline) return std::nullopt;
  return height < kZeroTolerance ? tool.radius : OutlineRadius(tool, height);
}

double HeightAt(const MillToolValues &tool, double radius) {
  // On a taper with a tangent of 1 and no corner, radius 13 on a tool of radius 10 is at height 3.
  // A straight side has no single height, so its lower end is returned.
  const bool onSide = radius >= tool.radius + kZeroTolerance || MTOOL_IsFlat(tool.shape);
  if (onSide)
    return CornerHeight(tool) + (MTOOL_IsTapered(tool.shape) ? (radius - tool.radius) / tool.taperTangent : 0);
  // A radius within the flat is clamped to 0 and gives height 0. Radius 9 on a straight tool of
  // radius 10 and corner 2 is 1 into the corner: 2 - sqrt(3) = 0.27.
  const double intoCorner = std::clamp(radius - FlatRadius(tool), 0.0, tool.cornerRadius);
  return tool.cornerRadius - std::sqrt(Square(tool.cornerRadius) - Square(intoCorner));
}

}  // namespace

bool MTOOL_Undercuts(MillToolShape shape) { return shape == Dovetail || shape == Lollipop; }

double MTOOL_HeadHeight(const MillToolRecord &tool) {
  if (MTOOL_Undercuts(tool.shape)) return tool.cornerRadius;
  const bool hasNeck = tool.shape == Face && MTOOL_ShankRadius(tool) < tool.radius - kPointTolerance;
  // DBL_MAX stands for a tool without a neck, so that no height lies above its head.
  return hasNeck ? tool.fluteLength : DBL_MAX;
}

double MTOOL_EndHeight(const MillToolRecord &tool) {
  const bool widens = MTOOL_IsTapered(tool.shape) || tool.shape == UserDefined;
  return widens ? std::min(tool.fluteLength, tool.topRadius) : tool.cornerRadius;
}

Status MTOOL_CreateOffsetCopy(const MillToolRecord &tool, double allowance, Owned<MillToolRecord> &copy) {
  // A ball is all corner, so shrinking it by its whole radius would leave nothing.
  if (MTOOL_IsBall(tool.shape) && tool.cornerRadius + allowance < kZeroTolerance) return Status::NegativeTolerance;
  Owned<MillToolRecord> grown = MTOOL_Copy(tool);
  if (MTOOL_IsTapered(tool.shape)) {
    GrowTapered(allowance, *grown);
  } else if (MTOOL_IsParametricKind(tool.shape)) {
    Widen(allowance, *grown);
    GrowCorner(allowance, *grown);
  } else {
    Widen(allowance, *grown);
    // Ring and radius grow by the same amount, so the ring's centre keeps its distance from the
    // axis until the corner radius reaches 0.
    if (tool.shape == Lollipop) grown->cornerRadius = std::max(tool.cornerRadius + allowance, 0.0);
    MTOOL_DeriveCornerTerms(*grown);
  }
  // Set and not added up: a copy of a grown tool records only its own last allowance.
  grown->offsetAllowance = allowance;
  copy = std::move(grown);
  return Status::Ok;
}

Status MTOOL_CutRadiusAtHeight(const MillToolRecord &tool, double height, double &radius) {
  const std::optional<double> exact = RadiusAt(tool, height);
  if (!exact) return Status::BadArgument;
  radius = *exact + kRadiusMargin;
  return Status::Ok;
}

bool MTOOL_IsShankWidest(const MillToolRecord &tool, double height) {
  return MTOOL_HasShank(tool.shape) && IsAboveFlutes(tool, height) &&
         MTOOL_ShankRadius(tool) > tool.topRadius + kPointTolerance;
}

Status MTOOL_HeightAtRadius(const MillToolRecord &tool, double radius, double &height) {
  if (!MTOOL_IsParametricKind(tool.shape)) return Status::BadArgument;
  height = HeightAt(tool, radius);
  return Status::Ok;
}

double MTOOL_BallWidthAtDepth(const MillToolRecord &tool, double depth) { return 2 * HalfChord(tool.radius, depth); }

std::optional<double> MTOOL_CutWidthAtDepth(double depth, const MillToolRecord &tool) {
  if (!MTOOL_IsParametricKind(tool.shape)) return std::nullopt;
  if (MTOOL_IsBall(tool.shape)) return BallCutWidth(tool.radius, depth, kLeastBallDepth);
  // A flat tool has no corner, so it cuts at full width from depth 0 on.
  if (std::max(depth, 0.0) >= tool.cornerRadius) return kFullWidthPerRadius * tool.radius;
  // The flat plus a half chord on each side: radius 10 and corner 2 at depth 1 give 2 * (8 +
  // 1.732) = 19.46.
  return 2 * (tool.radius - tool.cornerRadius + HalfChord(tool.cornerRadius, depth));
}

double MTOOL_SphereCutWidthAtDepth(double depth, const MillToolRecord &tool) {
  // Treats the tool as a ball of its radius whatever its shape, with the general tolerance as the
  // least depth.
  return BallCutWidth(tool.radius, depth, bs_GetTolerance(Tolerance::General));
}
