/*
 * Changes the records of a toolpath in place. MapPoints sends positions and circle centres through
 * a point map and marks the toolpath as edited. Directions are not points, so turning and
 * mirroring go over the records again for circle axes, tool axes and compensation sides. Scaling
 * by equal factors keeps the kinds of the records, while unequal factors first replace arcs and
 * windings by points and only then map these.
 */
#include "cfiles/toolpath/edit/clstransform.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/edit/clscleanup.h"
#include "cfiles/toolpath/tools/MTOOL.h"

namespace {

// Positions and centres.
template <class Map>
void MapPoints(ClsToolpath &toolpath, Map &&map) {
  for (ClsRecord &record : toolpath.records) {
    if (record.IsPosition()) record.position() = map(record.position());
    if (record.HasCircle()) record.circle().centre = map(record.circle().centre);
  }
  cls_MarkEdited(toolpath);
}

// The axis along which a mirror turns things round.
std::optional<int> NormalOf(MirrorPlane plane) {
  switch (plane) {
    case MirrorPlane::XY: return 2;
    case MirrorPlane::XZ: return 1;
    case MirrorPlane::YZ: return 0;
    default: return std::nullopt;
  }
}

// 0 - v and not -v, so that no -0.000000 shows in a program.
Vec3 Flipped(Vec3 v, int axis) {
  v[axis] = 0 - v[axis];
  return v;
}

// Removes the records that describe helices and spirals, but leaves their points.
void DissolveWindings(ClsToolpath &toolpath) {
  ClsModes modes;
  const auto describesWinding = [&](const ClsRecord &record) {
    // Note follows the blocks from record to record, so it has to see the kept records too and
    // stands first in the condition. Hole cycles also form blocks, and these stay.
    return modes.Note(record) == ClsRole::Block && record.kind != ClsKind::Cycle && !record.IsKeyword("CYCLE");
  };
  bslist_RemoveIf(describesWinding, toolpath.records);
}

}  // namespace

void cls_Translate(ClsToolpath &toolpath, Vec3 vector) {
  MapPoints(toolpath, [&](const Vec3 &point) { return point + vector; });
}

void cls_Rotate(ClsToolpath &toolpath, Vec3 point, const Vec3 &axis, double angle) {
  if (angle == 0) return;
  const Matrix3 turn = bs_AxisAngleMatrix(std::cos(angle), std::sin(angle), axis);
  // Turns about `point` instead of the origin: a quarter turn about Z through (1, 0, 0) takes (2,
  // 0, 0) to (1, 1, 0).
  MapPoints(toolpath, [&](const Vec3 &old) { return point + turn * (old - point); });
  for (ClsRecord &record : toolpath.records) {
    if (record.HasCircle()) record.circle().axis = turn * record.circle().axis;
    if (record.kind == ClsKind::GotoAxis) record.gotoAxis().axis = turn * record.gotoAxis().axis;
  }
}

void cls_Mirror(ClsToolpath &toolpath, MirrorPlane plane, Vec3 point) {
  const std::optional<int> normal = NormalOf(plane);
  if (!normal) return;
  MapPoints(toolpath, [&](Vec3 old) {
    old[*normal] = 2 * point[*normal] - old[*normal];
    return old;
  });
  // A tool axis is only reflected, but a circle's axis also gives the sense of turning and is
  // negated as well. Mirrored in YZ, a circle about +Z gets -Z; mirrored in XY, it keeps +Z.
  for (ClsRecord &record : toolpath.records) {
    // A mirror turns counter-clockwise into clockwise.
    if (record.HasCircle()) record.circle().axis = Vec3{} - Flipped(record.circle().axis, *normal);
    if (record.kind == ClsKind::GotoAxis) record.gotoAxis().axis = Flipped(record.gotoAxis().axis, *normal);
    if (plane != MirrorPlane::XY) cls_SwapCutcomSide(record);
  }
}

void cls_ScaleRecord(double factor, ClsRecord &record) {
  if (record.IsPosition()) record.position() = record.position() * factor;
  if (record.HasCircle()) record.circle().centre = record.circle().centre * factor;
  if (record.HasCircle()) record.circle().radius *= factor;
  if (record.kind == ClsKind::Helix || record.kind == ClsKind::Spiral) {
    record.helix() = {record.helix().first * factor, record.helix().second * factor};
  }
}

Status cls_Scale(ClsToolpath &toolpath, Vec3 factors) {
  for (double *factor : {&factors.x, &factors.y, &factors.z}) *factor = *factor > 0 ? *factor : 1;
  if (factors.x == factors.y && factors.y == factors.z) {
    for (ClsRecord &record : toolpath.records) cls_ScaleRecord(factors.x, record);
    cls_MarkEdited(toolpath);
    return Status::Ok;
  }
  // Scaling enlarges the chord error of the points made here: with a largest factor of 4, arcs are
  // stroked to a quarter of the tolerance. The 1.0 keeps the tolerance from growing when the
  // factors shrink the toolpath.
  const double magnification = std::max({1.0, factors.x, factors.y, factors.z});
  QX_TRY(cls_StrokeCircles(bs_GetTolerance(Tolerance::General) / magnification, toolpath));
  DissolveWindings(toolpath);
  MapPoints(toolpath, [&](const Vec3 &old) { return Vec3{old.x * factors.x, old.y * factors.y, old.z * factors.z}; });
  return Status::Ok;
}

void cls_ShiftByCornerRadius(bool down, const MillToolRecord &tool, ClsToolpath &toolpath) {
  if (!(tool.cornerRadius > kZeroTolerance)) return;
  const double up = down ? -tool.cornerRadius : tool.cornerRadius;
  cls_Translate(toolpath, kAxisZ * up);
  for (ClsRecord &record : toolpath.records) {
    // The translation went along Z; this turns it into a shift along the tool. With radius 2,
    // upwards, and the axis (1, 0, 0), Z + 2 and then (2, 0, -2) add up to (2, 0, 0).
    if (record.kind == ClsKind::GotoAxis) record.position() += (record.gotoAxis().axis - kAxisZ) * up;
  }
}
