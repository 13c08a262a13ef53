/*
 * Links passes by going straight out to the clearance radius, along the axis, round it in small
 * steps, and straight in again. The station and the angle never change in the same transfer, and
 * both change only at the clearance radius. That radius therefore has to be computed before the
 * first link is written.
 */
#include "cfiles/strategies/rotary/RotaryLinks.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

constexpr double kTurnStep = 5 * kRadiansPerDegree;
constexpr double kLeastOffsetShare = 0.01;  // of the part's radius

void Move(FeedClass kind, const RotaryPose &to, ClsToolpath &toolpath) {
  cls_AddLinkGotoAxis(kind, to.tip, to.direction, toolpath);
}

RotaryPose ClearPose(const Vec3 &place, const Vec3 &direction, const RotaryLinks &links) {
  return {links.axis.FootOf(place) + direction * links.clearanceRadius, direction};
}

void Transfer(const RotaryPose &from, const RotaryPose &to, const RotaryLinks &links, ClsToolpath &toolpath) {
  // The station changes first, with the old direction kept, so the turn that follows happens at
  // the target's station.
  if (std::abs(Dot(to.tip - from.tip, links.axis.direction)) > kPointTolerance)
    Move(FeedClass::Transfer, ClearPose(to.tip, from.direction, links), toolpath);
  const double turn = Path4_TurnBetween(from.direction, to.direction, links.axis);
  // A turn of 12 degrees takes 3 steps of 4. The small tolerance keeps rounding from adding a
  // step, and no turn gives no steps.
  const double steps = std::ceil((std::abs(turn) - kZeroTolerance) / kTurnStep);
  for (int i = 1; i <= steps; ++i) {
    const Vec3 direction = Path4_Turned(from.direction, turn * i / steps, links.axis);
    Move(FeedClass::Transfer, ClearPose(to.tip, direction, links), toolpath);
  }
}

// With 40 of room and an engage length of 5, it plunges 35 and engages the last 5. An engage
// length that fills the room leaves out the plunge.
void Descend(const RotaryPose &to, const RotaryLinks &links, ClsToolpath &toolpath) {
  const double room = Dot(ClearPose(to.tip, to.direction, links).tip - to.tip, to.direction);
  if (!(links.engageLength > kPointTolerance)) return Move(FeedClass::Plunge, to, toolpath);
  if (links.engageLength < room) Move(FeedClass::Plunge, to.Raised(links.engageLength), toolpath);
  Move(FeedClass::Engage, to, toolpath);
}

std::optional<double> ChosenRadius(const MopClearanceParams &clearance, double part, double stock, double offset) {
  switch (clearance.clearanceMode) {
    case ClearanceMode::Automatic: return std::max(part, stock) + offset;
    case ClearanceMode::AbovePart: return part + clearance.partOffset;
    case ClearanceMode::AboveStock: return stock + clearance.stockOffset;
    case ClearanceMode::Absolute: return clearance.clearanceZ;
  }
  return std::nullopt;
}

}  // namespace

double Path4_RadiusOf(const Geom &part, const RotaryAxis &axis) {
  double radius = 0;
  for (const Owned<Mesh> &mesh : part.meshes) {
    for (const MeshVertex &vertex : mesh->vertices) {
      // Vertices that aren't live must not push the radius out.
      if (vertex.IsLive()) radius = std::max(radius, axis.RadiusOf(vertex.position));
    }
  }
  return radius;
}

Status Path4_ComputeClearanceRadius(const RotaryJob &job, double partRadius, double toolRadius, double &radius) {
  const double stockRadius = bbox_IsValid(job.boxes.stock) ? job.axis.RadiusOf(job.boxes.stock) : partRadius;
  // With a part radius of 50, no larger stock and a tool radius of 0.2, the offset is 0.5. A
  // chosen radius of 40 is below 50, so 50.5 is taken instead, and the division makes it about
  // 50.55. The chord of a 5 degree step then still clears 50.5 in its middle.
  const double offset = std::max(toolRadius, kLeastOffsetShare * partRadius), least = std::max(partRadius, stockRadius);
  const std::optional<double> chosen = ChosenRadius(job.clearance, partRadius, stockRadius, offset);
  if (!chosen) return Status::BadClearance;
  // The simulation takes the steps of a turn as chords.
  radius = (*chosen >= least ? *chosen : least + offset) / std::cos(kTurnStep / 2);
  return Status::Ok;
}

void Path4_LinkTo(const RotaryLinks &links, const std::optional<RotaryPose> &to, ClsToolpath &toolpath) {
  // An empty toolpath has nothing to retract from, so it starts right above the target.
  if (const ClsRecord *last = cls_LastPositionRecord(toolpath)) {
    const RotaryPose clear = ClearPose(last->position(), last->gotoAxis().axis, links);
    Move(FeedClass::Retract, clear, toolpath);
    if (to) Transfer(clear, *to, links, toolpath);
  } else if (to) {
    Move(FeedClass::Transfer, ClearPose(to->tip, to->direction, links), toolpath);
  }
  if (to) Descend(*to, links, toolpath);
}

// Positive is a right-handed turn about the axis, as Path4_Turned takes it: about X, from Y to Z
// is +90 degrees.
double Path4_TurnBetween(const Vec3 &from, const Vec3 &to, const RotaryAxis &axis) {
  return std::atan2(Dot(Cross(from, to), axis.direction), Dot(from, to));
}

// Holds only for a direction square to the axis, as the term along the axis is left out.
Vec3 Path4_Turned(const Vec3 &direction, double angle, const RotaryAxis &axis) {
  return direction * std::cos(angle) + Cross(axis.direction, direction) * std::sin(angle);
}
