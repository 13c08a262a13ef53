/*
 * Makes milling tools from a spec and derives the terms that their outline needs. Creating and
 * rebuilding share one path: check the dimensions, take them over, settle the shape, draw the
 * outline, and only then replace the tool. For the parametric shapes the dimensions decide between
 * flat, ball and corner radius, whereas other shapes are kept as the spec names them. The two ways
 * differ in the chord tolerance and in the taper terms of those other shapes.
 */
#include "cfiles/toolpath/tools/MTOOL.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/tools/MTOOLOutline.h"

namespace {

constexpr double kNewChordTolerance = 0.001, kRebuiltChordTolerance = 0.005;
// The ball of a tapered tool is no round number, so it is recognised when given to four decimals.
constexpr double kTaperBallTolerance = 1e-5;
constexpr double kRightAngle = 90;

bool DimensionsAreSane(const MillToolSpec &spec) {
  // The flutes needn't fit when the spec brings its own profile.
  const bool flutesFit = spec.fluteLength >= 0 && spec.fluteLength < spec.totalLength;
  return AllFinite({spec.diameter, spec.cornerRadius, spec.fluteLength, spec.totalLength, spec.insertWidth,
                    spec.shankDiameter, spec.threadPitch}) &&
         std::abs(spec.taperAngle) < kRightAngle && spec.totalLength > 0 && (flutesFit || spec.profile);
}

void TakeDimensions(const MillToolSpec &spec, MillToolValues &tool) {
  // Leaves room for the closing zero in the part file.
  tool.name = spec.name.substr(0, kToolNameBytes - 1);
  tool.direction = spec.clockwise ? SpindleDirection::Clockwise : SpindleDirection::CounterClockwise;
  tool.radius = tool.baseRadius = tool.topRadius = spec.diameter / 2;
  tool.fluteLength = spec.fluteLength;
  tool.totalLength = spec.totalLength;
  tool.taperAngle = spec.taperAngle;
  tool.shankDiameter = spec.shankDiameter;
  tool.inserts = spec.inserts && spec.insertWidth > 0;
  tool.insertWidth = tool.inserts ? spec.insertWidth : 0;
  // The record starts with the values of the old tool. Without this a tool that loses its taper
  // would keep the old terms, as SetTaper stops early at an angle of 0.
  tool.cornerExtent = tool.tangentHeight = tool.taperLength = tool.taperTangent = 0;
}

void SetTaper(MillToolValues &tool) {
  const double angle = tool.taperAngle * kRadiansPerDegree;
  tool.taperCosine = std::cos(angle);
  tool.taperSine = std::sin(angle);
  tool.taperTangent = std::tan(angle);
  if (angle == 0) return;
  // Has to come before the top radius, which uses the taper length. With radius 5, corner radius
  // 1, flute length 30 and a taper of 10 degrees, that length is about 29.17 and the top radius 5
  // + 0.1763 * 29.17, about 10.14.
  MTOOL_DeriveCornerTerms(tool);
  // The sides of the others are drawn otherwise: a face mill is straight, a dovetail narrows upwards.
  if (MTOOL_IsParametricKind(tool.shape)) tool.topRadius = tool.radius + tool.taperTangent * tool.taperLength;
}

Status MTOOL_BuildParametric(const MillToolSpec &spec, MillToolValues &tool) {
  using enum MillToolShape;
  const bool tapered = spec.taperAngle != 0;
  const double cosine = std::cos(spec.taperAngle * kRadiansPerDegree);
  // The radius of the flat bottom inside the corner. Radius 5 and corner radius 1 at 10 degrees
  // leave about 4.02; a ball leaves 0, and a corner too large for the tool leaves less than 0.
  const double flat = tool.radius - spec.cornerRadius * cosine;
  // A tapered ball may also be given with the plain radius. Radius 5 at 10 degrees would leave a
  // flat of 0.076 and so fail the test below, but the named shape lets it through, and its corner
  // radius becomes 5 / cos(10°), about 5.077.
  const bool namedBall = spec.shape == TaperBall && bs_IsEqualTol(spec.cornerRadius, tool.radius, kPointTolerance);
  if (spec.cornerRadius <= kPointTolerance) {
    tool.shape = tapered ? TaperFlat : Flat;
    tool.cornerRadius = 0;
  } else if (namedBall || std::abs(flat) <= (tapered ? kTaperBallTolerance : kPointTolerance)) {
    tool.shape = tapered ? TaperBall : Ball;
    tool.cornerRadius = tool.radius / cosine;
  } else if (flat > 0) {
    tool.shape = tapered ? TaperCornerRadius : CornerRadius;
    tool.cornerRadius = spec.cornerRadius;
  } else {
    return Status::BadArgument;
  }
  tool.threadPitch = 0;
  SetTaper(tool);
  return Status::Ok;
}

Status MTOOL_BuildGeneral(const MillToolSpec &spec, MillToolValues &tool) {
  if (spec.diameter <= 0 || spec.taperAngle < 0) return Status::BadArgument;
  // The shank may be as wide as the ball, but not wider.
  if (spec.shape == MillToolShape::Lollipop && spec.shankDiameter > spec.diameter + kPointTolerance) {
    return Status::BadArgument;
  }
  tool.shape = spec.shape;
  tool.cornerRadius = spec.cornerRadius;
  tool.threadPitch = spec.threadPitch;
  return Status::Ok;
}

Status MTOOL_RebuildGeneral(const MillToolSpec &spec, MillToolValues &tool) {
  // MTOOL_BuildGeneral sets the corner radius that SetTaper reads.
  QX_TRY(MTOOL_BuildGeneral(spec, tool));
  SetTaper(tool);
  return Status::Ok;
}

// Building and rebuilding a parametric shape are the same.
struct Recipe {
  Status (*general)(const MillToolSpec &, MillToolValues &);
  double chordTolerance;
};

Status Build(const Recipe &recipe, const MillToolSpec &spec, MillToolRecord &tool) {
  if (!DimensionsAreSane(spec)) return Status::BadArgument;
  // Works on a copy of the values, so a failure leaves the tool untouched and data that the spec
  // lacks is kept.
  MillToolRecord built{MillToolValues(tool)};
  TakeDimensions(spec, built);
  if (built.inserts && built.insertWidth > built.radius) return Status::BadArgument;
  QX_TRY(MTOOL_IsParametricKind(spec.shape) ? MTOOL_BuildParametric(spec, built) : recipe.general(spec, built));
  QX_TRY(MTOOL_BuildOutline(recipe.chordTolerance, spec.profile, built));
  built.id = NextObjectId();
  // The spec's profile may point to this tool's own outline (MTOOL_SpecOf), so the old record has
  // to last until the new outline is made.
  tool = std::move(built);
  return Status::Ok;
}

}  // namespace

void MTOOL_Free(MillToolRecord *&tool) { delete std::exchange(tool, nullptr); }

bool MTOOL_IsParametricKind(MillToolShape shape) {
  using enum MillToolShape;
  // Relies on the order of the enumerators: a shape added between Flat and TaperCornerRadius would
  // count as parametric.
  return shape == Derive || (shape >= Flat && shape <= TaperCornerRadius && shape != Unnamed4);
}

void MTOOL_DeriveCornerTerms(MillToolValues &tool) {
  // Needs the sine and cosine from SetTaper and the final corner radius. The side touches the
  // corner arc at the tangent height: a corner radius of 1 at 10 degrees gives 1 - 0.174, about
  // 0.826.
  tool.cornerExtent = tool.baseRadius + tool.cornerRadius * (1 - tool.taperCosine);
  tool.tangentHeight = tool.cornerRadius * (1 - tool.taperSine);
  tool.taperLength = tool.fluteLength - tool.tangentHeight;
}

Status MTOOL_Create(const MillToolSpec &spec, Owned<MillToolRecord> &tool) {
  Owned<MillToolRecord> made = MakeOwned<MillToolRecord>();
  QX_TRY(Build({MTOOL_BuildGeneral, kNewChordTolerance}, spec, *made));
  tool = std::move(made);
  return Status::Ok;
}

Status MTOOL_Rebuild(const MillToolSpec &spec, MillToolRecord &tool) {
  return Build({MTOOL_RebuildGeneral, kRebuiltChordTolerance}, spec, tool);
}

MillToolSpec MTOOL_SpecOf(const MillToolRecord &tool) {
  // The profile is only borrowed, so the spec must not outlive the tool's outline. An Unset
  // direction becomes clockwise.
  return {.name = tool.name,
          .clockwise = tool.direction != SpindleDirection::CounterClockwise,
          .diameter = 2 * tool.radius,
          .cornerRadius = tool.cornerRadius,
          .fluteLength = tool.fluteLength,
          .totalLength = tool.totalLength,
          .taperAngle = tool.taperAngle,
          .inserts = tool.inserts,
          .insertWidth = tool.insertWidth,
          .shape = tool.shape,
          .shankDiameter = tool.shankDiameter,
          .threadPitch = tool.threadPitch,
          .profile = tool.shape == MillToolShape::UserDefined ? tool.exactOutline.get() : nullptr};
}

Owned<MillToolRecord> MTOOL_Copy(const MillToolRecord &tool) {
  Owned<MillToolRecord> copy = MakeOwned<MillToolRecord>(MillToolRecord{MillToolValues(tool)});
  // The copy gets an outline of its own, so either tool can be freed first.
  if (tool.exactOutline) copy->exactOutline = ring_Copy(*tool.exactOutline);
  copy->id = NextObjectId();
  return copy;
}

// Compares exactly, and leaves out the name, the lengths, the shank and the tool numbers. Tools
// that differ only in these count as equal.
bool MTOOL_Equal(const MillToolRecord &a, const MillToolRecord &b) {
  return a.direction == b.direction && a.shape == b.shape && a.radius == b.radius && a.cornerRadius == b.cornerRadius &&
         a.taperAngle == b.taperAngle && a.offsetAllowance == b.offsetAllowance && a.inserts == b.inserts &&
         a.insertWidth == b.insertWidth;
}

// A tapered tool with radius 0 and a largest radius of 10 gives a step of 2.5.
double MTOOL_ProjectionStep(const MillToolRecord &tool) {
  // A pointed tool has no radius at its tip to go by.
  return bs_IsEqual(tool.taperAngle, 0) ? tool.radius : std::max(tool.radius, MTOOL_LargestRadius(tool) / 4);
}

Status MTOOL_ResetShank(MillToolRecord &tool) {
  tool.shankDiameter = 2 * MTOOL_LargestRadius(tool);
  tool.coolant = Coolant::None;
  const bool outlineShowsShank = tool.shape == MillToolShape::Face || tool.shape == MillToolShape::Lollipop;
  // The outline is drawn from the new shank diameter, so that is set first. Other shapes keep the
  // outline they have.
  return outlineShowsShank ? MTOOL_BuildOutline(kRebuiltChordTolerance, nullptr, tool) : Status::Ok;
}
