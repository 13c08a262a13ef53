/*
 * Turns a tool's dimensions into the half section that its rotation sweeps, drawn from the top of
 * the shank down to the tip. MTOOL_BuildOutline lets Draw choose a routine by shape, keeps a copy
 * with the arcs, and then has Stroke replace the arcs by chords. A user's profile first goes
 * through FromTipUp, and is then turned into the tool's axes, scaled to its radius and drawn chord
 * by chord. The radii and taper terms must be set beforehand, since the routines read them from
 * the tool. The tool's outlines are replaced only when all steps have succeeded.
 */
#include "cfiles/toolpath/tools/MTOOLOutline.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/tools/ToolOutline.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

// Angles on an arc of the outline.
constexpr double kWidest = kPi / 2, kLowest = kPi;

// Down to the top of the flutes, which are so wide there.
OutlinePen DrawShank(double fluteRadius, const MillToolRecord &tool, double taper = 0) {
  // A difference within the tolerance counts as none, and the flute radius is then used for both,
  // so no tiny step is drawn.
  const bool hasShoulder = std::abs(MTOOL_ShankRadius(tool) - fluteRadius) > kPointTolerance;
  const double shank = hasShoulder ? MTOOL_ShankRadius(tool) : fluteRadius;
  OutlinePen pen(shank, tool.totalLength);
  pen.Point(shank, tool.fluteLength, kFacingOut, kPointFluteTop);
  if (hasShoulder) {
    // A shank wider than the flutes overhangs them, so the step faces down; a narrower one leaves
    // the top of the head bare, facing up.
    const OutlineNormal shoulder = shank > fluteRadius ? kFacingDown : kFacingUp;
    pen.Turn(shoulder);
    pen.Point(fluteRadius, tool.fluteLength, shoulder);
  }
  // The pen needs a new normal only after a shoulder or for a sloping side. A straight tool of one
  // width goes on facing out.
  if (hasShoulder || taper != 0) pen.Turn(ConeNormal(taper));
  return pen;
}

// Inserts leave the middle of the tool open below their top.
void DrawHollow(double radius, double height, OutlinePen &pen) {
  // The inner wall faces the axis and ends at the roof, which faces down and runs to the axis.
  pen.Corner(radius, height, kFacingIn, kFacingDown);
  pen.Point(0, height, kFacingDown);
}

Owned<Trace> DrawFlat(const MillToolRecord &tool) {
  // The arc tangent of 0 is 0, so straight tools are drawn by the same lines as tapered ones.
  const double taper = std::atan(tool.taperTangent);
  OutlinePen pen = DrawShank(tool.topRadius, tool, taper);
  pen.Corner(tool.baseRadius, 0, ConeNormal(taper), kFacingDown);
  if (tool.inserts) {
    // With a base radius of 10 and inserts 3 wide, the bottom runs from 10 in to 7, then a wall
    // rises to height 3 and the roof leads to the axis.
    pen.Corner(tool.baseRadius - tool.insertWidth, 0, kFacingDown, kFacingIn);
    DrawHollow(tool.baseRadius - tool.insertWidth, tool.insertWidth, pen);
  } else {
    pen.Point(0, 0, kFacingDown);
  }
  return pen.Finish();
}

Owned<Trace> DrawBall(const MillToolRecord &tool) {
  const double taper = tool.taperAngle * kRadiansPerDegree;
  // The centre lies on the axis, one corner radius above the tip. The arc therefore ends on the
  // axis, and no bottom line is needed.
  const OutlinePen::Circle ball{0, tool.cornerRadius, tool.cornerRadius};
  OutlinePen pen = DrawShank(tool.topRadius, tool, taper);
  // Angles count from the top of the circle, so a taper starts the arc below its widest place,
  // where it is tangent to the cone. A corner radius of 5 and 30 degrees give 120 degrees: radius
  // 4.33 at height 2.5.
  pen.PointOn(ball, kWidest + taper);
  pen.Arc(ball, kWidest + taper, kLowest);
  return pen.Finish();
}

Owned<Trace> DrawBullNose(const MillToolRecord &tool) {
  const double taper = tool.taperAngle * kRadiansPerDegree, size = tool.cornerRadius;
  // The centre is set so that the corner meets the side at exactly `radius`. For radius 10, corner
  // 2 and 30 degrees it is at 8.268, and 8.268 + 2 * 0.866 = 10.
  const OutlinePen::Circle corner{tool.radius - size * tool.taperCosine, size, size};
  OutlinePen pen = DrawShank(tool.topRadius, tool, taper);
  pen.PointOn(corner, kWidest + taper);
  if (tool.inserts) {  // round ones: the corner goes on up the inside
    // The lowest point is passed as the inside of an arc that ends where the hollow begins. For a
    // straight tool of radius 10 and corner 2 it runs from (10, 2) through (8, 0) to (6, 2).
    pen.PointOn(corner, kLowest, kPointArcInterior);
    DrawHollow(corner.radius - size, size, pen);
  } else {
    pen.Arc(corner, kWidest + taper, kLowest);
    pen.Point(0, 0, kFacingDown);
  }
  return pen.Finish();
}

Owned<Trace> DrawFace(const MillToolRecord &tool) {
  // A shank narrower than the head gives a shoulder on top of it, at the flute length.
  OutlinePen pen = DrawShank(tool.baseRadius, tool);
  pen.Corner(tool.baseRadius, 0, kFacingOut, kFacingDown);
  pen.Point(0, 0, kFacingDown);
  return pen.Finish();
}

Status DrawDovetail(const MillToolRecord &tool, Owned<Trace> &outline) {
  const double angle = tool.taperAngle * kRadiansPerDegree, size = tool.cornerRadius;
  // The height left for the slanting side, between the upper end of the corner arc and the top of
  // the flutes.
  const double sideRise = tool.fluteLength - size * (1 + std::sin(angle));
  // The side leans inwards going up. With a base radius of 10, no corner, 45 degrees and flutes of
  // 4, the neck is 10 - 1 * 4 = 6; flutes of 10 would leave none.
  const double neck = tool.baseRadius - size * (1 - std::cos(angle)) - std::tan(angle) * sideRise;
  if (neck < kZeroTolerance) return Status::AlgorithmFailed;

  const OutlinePen::Circle corner{tool.baseRadius - size, size, size};
  OutlinePen pen(neck, tool.totalLength);
  pen.Point(neck, tool.fluteLength, kFacingOut, kPointFluteTop);
  pen.Turn(ConeNormal(-angle));
  pen.PointOn(corner, kWidest - angle);
  // A corner too small for an arc is a sharp edge, where only the normal changes.
  if (size > kPointTolerance) {
    pen.Arc(corner, kWidest - angle, kLowest);
  } else {
    pen.Turn(kFacingDown);
  }
  pen.Point(0, 0, kFacingDown);
  outline = pen.Finish();
  return Status::Ok;
}

// A ring about the axis, or a ball on it, under a neck.
void DrawLollipopHead(const OutlinePen::Circle &head, double neck, double fluteLength, OutlinePen &pen) {
  // A neck wider than the ring's centre line lands on the outer part of the arc; otherwise the arc
  // starts at the very top of the ring.
  const bool neckMeetsArc = neck > head.radius + kPointTolerance;
  const double start = neckMeetsArc ? std::asin(std::min((neck - head.radius) / head.size, 1.0)) : 0;
  // For a ball of radius 5 and a neck of radius 3 the sine is 0.6 and the cosine 0.8, so neck and
  // ball meet at height 5 * 1.8 = 9.
  const double top = head.size * (1 + std::cos(start));
  const bool allCuts = top <= fluteLength + kPointTolerance;

  pen.Point(neck, top, kFacingOut, allCuts ? kPointFluteTop : 0);
  // A neck inside the ring's centre line leaves a flat top between them, which faces up.
  if (neck < head.radius - kPointTolerance) pen.Turn(kFacingUp);
  pen.PointOn(head, start);
  // The angle at which the arc passes the flute length. Flutes of 7 on a ball of radius 5 give
  // acos(0.4), and 5 * (1 + 0.4) is 7 again. The arc is split there so that the flute top can be
  // marked.
  const double fluteTop = allCuts ? start : std::acos(std::max(fluteLength / head.size - 1, -1.0));
  pen.Arc(head, start, fluteTop);
  if (!allCuts) pen.MarkFluteTop();
  pen.Arc(head, fluteTop, kLowest);
}

Owned<Trace> DrawLollipop(const MillToolRecord &tool) {
  // A corner radius within the tolerance of the radius is replaced by it, which puts the centre
  // exactly on the axis.
  const bool isBall = bs_IsEqualTol(tool.cornerRadius, tool.radius, kPointTolerance);
  const double size = isBall ? tool.radius : tool.cornerRadius;
  const double neck = std::min(tool.shankDiameter / 2, tool.radius);
  OutlinePen pen(neck, tool.totalLength);
  if (size <= tool.radius) DrawLollipopHead({tool.radius - size, size, size}, neck, tool.fluteLength, pen);
  // A ring ends at its lowest point, away from the axis, and needs a flat bottom; a ball's arc is
  // already there.
  if (!isBall) pen.Point(0, 0, kFacingDown);
  return pen.Finish();
}

// From the tip up, and without a last line that only leads back to the axis.
Owned<Trace> FromTipUp(const Trace &profile) {
  Owned<Trace> copy = ring_Copy(profile);
  if (trace_LastPosition(*copy).y < trace_FirstPosition(*copy).y) ring_Reverse(*copy);
  TraceNode *last = bslist_GetLast(copy->used);
  const bool endsOnAxis = std::abs(last->data.position.x) <= kZeroTolerance;
  // The line goes only if more than two points are there. After an arc's interior point the last
  // point is the end of that arc, and must stay.
  if (endsOnAxis && ring_Count(*copy) > 2 && !last->prev->data.IsArcInterior()) ring_RemoveNode(last, *copy);
  return copy;
}

// The directions of the drawing that become X, Y and Z of the tool. Which way the plane's normal points depends on the
// first bend of the curve, and the user may have drawn either half: the tool must come out upright and at -X.
Status ToolAxesInDrawing(const Trace &profile, Matrix3 &axes) {
  bool planar = false;
  Vec3 normal;
  if (trace_IsPlanar(kPointTolerance, profile, planar, normal) != Status::Ok) {  // straight: a plain cone
    // A straight line lies in many planes, so the one that also holds X is taken. A line along X
    // itself gives no normal and is refused.
    normal = UnitOrZero(Cross(kAxisX, trace_LastPosition(profile) - trace_FirstPosition(profile)), kPointTolerance);
    planar = normal != Vec3{};
  }
  if (!planar) return Status::AlgorithmFailed;

  // In a drawing with normal +Z this gives X x Z = -Y. A profile whose top lies at larger Y then
  // counts as upside down, and the direction is flipped to +Y.
  const Vec3 tip = trace_FirstPosition(profile), up = Cross(kAxisX, normal);
  const bool upsideDown = Dot(trace_LastPosition(profile) - tip, up) < 0;
  const bool rightHalf = bbox_Centre(trace_GetBoundingBox(profile)).x > tip.x;
  axes = {rightHalf ? -kAxisX : kAxisX, -normal, upsideDown ? -up : up};
  return Status::Ok;
}

// Measured on chords: the box of an arc is only known to be large enough.
Status MeasureProfile(const Trace &profile, Vec3 &size) {
  const Owned<Trace> chords = ring_Copy(profile);
  QX_TRY(trace_StrokeArcsWithNormals(kPointTolerance, *chords));
  size = bbox_Size(trace_GetBoundingBox(*chords));
  return Status::Ok;
}

// From the top of the flutes down. Chords meet at an angle and may bend inwards, so each gets its own normal.
void DrawChords(const Trace &cutter, OutlinePen &pen) {
  for (const TraceElement &chord : trace_Elements(cutter)) {
    const Vec3 &upper = chord.Start(), &lower = chord.End();
    // Radii are at -X here, so the first term is how much narrower the chord gets going down, and
    // the second is its drop. From radius 10 at height 5 to radius 8 at height 0 they are 2 and 5.
    const OutlineNormal normal = SideNormal(lower.x - upper.x, upper.z - lower.z);
    pen.Turn(normal);
    pen.Point(-lower.x, lower.z, normal);
  }
}

Status DrawUserProfile(double tolerance, const Trace &profile, const MillToolRecord &tool, Owned<Trace> &outline) {
  CoordFrame frame{trace_FirstPosition(profile)};
  QX_TRY(ToolAxesInDrawing(profile, frame.axes));
  Owned<Trace> cutter = ring_Copy(profile);
  // FromTipUp made it run upwards, but the pen draws from the top down.
  ring_Reverse(*cutter);
  for (TracePoint &point : *cutter) {
    // Only the arc marks survive from the drawing. The frame starts at the tip, which therefore
    // comes to lie at zero.
    point = {.flags = point.flags & kPointArcInterior, .position = ToLocal(frame, point.position)};
  }

  Vec3 size;
  QX_TRY(MeasureProfile(*cutter, size));
  // The width of the half profile becomes the radius: 4 wide for a tool of radius 6 is scaled by
  // 1.5, and a height of 10 becomes 15. A profile without width keeps its size.
  const double scale = size.x > 0 ? tool.radius / size.x : 1, height = size.z * scale;
  for (TracePoint &point : *cutter) point.position *= scale;
  // Stroked after scaling, so that the tolerance holds at the size of the tool and not of the
  // drawing.
  QX_TRY(trace_StrokeArcsWithNormals(tolerance, *cutter));

  const Vec3 &top = trace_FirstPosition(*cutter);
  // A total length shorter than the scaled cutter would put the top of the shank below the flutes,
  // so twice the cutter's height is used instead.
  OutlinePen pen(-top.x, tool.totalLength < height ? 2 * height : tool.totalLength);
  pen.Point(-top.x, top.z, kFacingOut, kPointFluteTop);
  DrawChords(*cutter, pen);
  outline = pen.Finish();
  return Status::Ok;
}

Status Draw(double tolerance, const Trace *profile, const MillToolRecord &tool, Owned<Trace> &outline) {
  using enum MillToolShape;
  switch (tool.shape) {
    case Flat:
    case TaperFlat:
    case Thread: outline = DrawFlat(tool); break;
    case Ball:
    case TaperBall: outline = DrawBall(tool); break;
    case CornerRadius:
    case TaperCornerRadius: outline = DrawBullNose(tool); break;
    case Face: outline = DrawFace(tool); break;
    case Lollipop: outline = DrawLollipop(tool); break;
    case Dovetail: return DrawDovetail(tool, outline);
    case UserDefined: return profile ? DrawUserProfile(tolerance, *profile, tool, outline) : Status::NullReference;
    // The outline stays null and this is no failure; MTOOL_BuildOutline then clears both outlines
    // of the tool.
    default: break;
  }
  return Status::Ok;
}

// The points of an arc inherit the flags of its start, but only the first is the top of the flutes.
Status Stroke(double tolerance, Trace &outline) {
  QX_TRY(trace_StrokeArcsWithNormals(tolerance, outline));
  std::uint32_t seen = 0;
  for (TracePoint &point : outline) {
    // Dimensions that lead to an infinite or undefined coordinate show up here, before the outline
    // reaches the tool.
    if (!IsFinite(point.position)) return Status::BadArgument;
    // The first marked point passes while `seen` is still 0; from then on the mark is cleared from
    // each later point.
    point.flags &= ~seen;
    seen |= point.flags & kPointFluteTop;
  }
  return Status::Ok;
}

}  // namespace

double MTOOL_ProfileDiameter(const Trace &profile) {
  Vec3 size;
  // The profile is only half of the section, hence twice its width.
  return MeasureProfile(profile, size) == Status::Ok ? 2 * size.x : 0;
}

Status MTOOL_BuildOutline(double tolerance, const Trace *profile, MillToolRecord &tool) {
  const bool usesProfile = tool.shape == MillToolShape::UserDefined && profile && !profile->empty();
  // A copy is needed: the profile may be the one that MTOOL_SpecOf borrowed from this same tool,
  // whose `exactOutline` is replaced below. An empty profile stays null here, and Draw answers
  // NullReference.
  Owned<Trace> exact = usesProfile ? FromTipUp(*profile) : nullptr;
  Owned<Trace> outline;
  QX_TRY(Draw(tolerance, exact.get(), tool, outline));
  if (outline) {
    // Copied before Stroke, which turns the arcs into chords in place.
    if (!exact) exact = ring_Copy(*outline);
    QX_TRY(Stroke(tolerance, *outline));
  }
  tool.outline = std::move(outline);
  tool.exactOutline = std::move(exact);
  return Status::Ok;
}
