/*
 * Collects what the projector finds along planned passes into pieces. Lay feeds a pass to the
 * projector, which hands each position to Take; Take adds it to the open piece, or ends the piece
 * where the tool misses. A piece stays open from one Lay to the next, so the caller must call
 * EndPiece before reading the finished pieces.
 */
#include "cfiles/strategies/rotary/RotaryPieces.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/cv.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/toolpath/clsbuild.h"

namespace {

double LengthOf(const RotaryPiece &piece) {
  double length = 0;
  for (std::size_t i = 1; i < piece.size(); ++i) length += Distance(piece[i - 1].tip, piece[i].tip);
  return length;
}

bool KeepsDirection(const Vec3 &a, const Vec3 &b) { return Distance(a, b) <= kZeroTolerance; }

// Whether a move to `next` only lengthens the last move of the piece: along the same line, without the table turning.
bool GoesStraightOn(const RotaryPiece &piece, const RotaryPose &next) {
  if (piece.size() < 2) return false;
  const RotaryPose &start = piece[piece.size() - 2];
  return KeepsDirection(start.direction, next.direction) &&
         cv_ClosestPointOnSegment(piece.back().tip, start.tip, next.tip).distance <= kZeroTolerance;
}

}  // namespace

RotaryLayer::RotaryLayer(const RotaryAxis &about, Projection &onto) : axis(about), projection(onto) {}

// The radius of the box's centre plus half its diagonal, so it encloses the box at every angle.
double RotaryLayer::PlanRadius() const {
  const BoundingBox &box = projection.geom->box;
  return axis.RadiusOf(bbox_Centre(box)) + Length(bbox_Size(box)) / 2;
}

Status RotaryLayer::Lay(std::span<const Vec3> pass) {
  if (pass.size() < 2) return Status::Ok;
  // Made at the first pass and kept, so later passes only change its source.
  if (!projector)
    QX_TRY(proj_CreateRotaryPassProjector(axis, projection, {}, std::bind_front(&RotaryLayer::Take, this), projector));
  // The source borrows the pass, which is enough because the run ends within this call. It returns
  // false along with the last point, so it needs a pass that isn't empty.
  proj_SetRotaryPassSource(
      [pass, taken = std::size_t(0)](Vec3 &next) mutable {
        next = pass[taken++];
        return taken < pass.size();
      },
      *projector);
  // Two points with one direction are a line along the axis, which has a run of its own.
  const bool alongAxis =
      pass.size() == 2 && KeepsDirection(axis.LineThrough(pass[0]).direction, axis.LineThrough(pass[1]).direction);
  return alongAxis ? proj_RunRotarySegment(*projector) : proj_RunRotaryPass(*projector);
}

void RotaryLayer::EndPiece() {
  if (LengthOf(piece) > 2 * projection.tolerances.Mean()) pieces.push_back(piece);
  piece.clear();
}

Status RotaryLayer::Take(const ToolPosition &position) {
  const RotaryPose pose{position.tip, position.direction};
  if (!position.valid) {
    EndPiece();
  } else if (GoesStraightOn(piece, pose)) {
    // Moving the end instead of adding a pose leaves a straight row of positions with just its two
    // ends.
    piece.back() = pose;
  } else if (piece.empty() || Distance(piece.back().tip, pose.tip) > kPointTolerance ||
             Distance(piece.back().direction, pose.direction) > kPointTolerance) {
    piece.push_back(pose);
  }
  return Status::Ok;
}

void Path4_WriteCuts(const RotaryPiece &piece, double height, ClsToolpath &toolpath) {
  cls_AddMotionType(MotionCode::Cut, toolpath);
  // The piece must hold at least one pose, or the subspan is undefined.
  for (const RotaryPose &pose : std::span(piece).subspan(1)) {
    cls_AddGotoAxis(pose.Raised(height).tip, pose.direction, toolpath);
  }
}
