// The geometry of the arc that a CIRCLE record describes between two positions.
//
// An arc whose ends coincide, seen along its axis, is a full turn. Where the end lies at another height or radius than
// the start, the difference is spread evenly over the arc, which makes it a helix. A circle without an axis, or with a
// number that is not finite, is Degenerate.
#pragma once

#include "cfiles/base/containers/array.h"
#include "cfiles/base/status.h"
#include "cfiles/toolpath/cls.h"

struct ClsArcPath {
  Vec3 hub;            // on the axis, at the height of the start
  Vec3 radial, ahead;  // from the hub to the start, and that turned a quarter turn
  Vec3 drift;          // from the start, turned by the whole sweep, to the end
  double sweep = 0;    // radians, above 0 and up to 2 pi

  // From 0 at the start to 1 at the end.
  Vec3 PointAt(double share) const;
};

Status cls_ArcPath(const ClsCircle &circle, const Vec3 &start, const Vec3 &end, ClsArcPath &path);

// The circle about which start, through and end follow one another counter-clockwise.
Status cls_CircleThrough3Points(const Vec3 &start, const Vec3 &through, const Vec3 &end, ClsCircle &circle);

// Half-way along the direction of travel. AlgorithmFailed for an arc that starts on its axis; for a record, NoValidData
// when it has no position before or after it.
Status cls_CircleArcMidPoint(const Vec3 &start, const Vec3 &end, const ClsCircle &circle, Vec3 &midpoint);
Status cls_ArcMidPoint(const ClsToolpath &toolpath, ClsRecord &circleRecord, Vec3 &midpoint);

// Both replace the points by the start, the points between equal steps, and the end. The first takes at least three
// steps, and so many that no chord is farther from the arc than the tolerance; BadArgument when that is not above 0 or
// would take millions.
Status cls_StrokeCircleArc(double tolerance, const ClsCircle &circle, const Vec3 &start, const Vec3 &end,
                           ElemArray<Vec3> &points);
inline constexpr int kClsFixedArcSteps = 100;
Status cls_StrokeCircleArcFixed(const ClsCircle &circle, const Vec3 &start, const Vec3 &end, ElemArray<Vec3> &points);

// The way from one position record to the next.
struct ClsMove {
  ClsRecord *from = nullptr;  // null on the way to the first position, which is never an arc
  ClsRecord *arc = nullptr;   // the CIRCLE record; null for a straight move
  ClsRecord *to = nullptr;
};

// The move that starts at a position record; `to` is null at the last.
ClsMove cls_MoveFrom(const ClsToolpath &toolpath, ClsRecord &position);

// Follows a walk over the records and puts the moves together, whatever stands between a CIRCLE and its ends:
//
//   ClsMoveFinder finder;
//   for (const ClsRecord &record : toolpath.records) {
//     if (const std::optional<ClsMove> move = finder.Take(record)) ...
class ClsMoveFinder {
 public:
  std::optional<ClsMove> Take(const ClsRecord &record) {
    // The move hands out the records without const, as the list routines do: the toolpath's own const decides.
    ClsRecord *taken = const_cast<ClsRecord *>(&record);
    if (record.kind == ClsKind::Circle && from) arc = taken;
    if (!record.IsPosition()) return std::nullopt;
    return ClsMove{std::exchange(from, taken), std::exchange(arc, nullptr), taken};
  }

 private:
  ClsRecord *from = nullptr, *arc = nullptr;
};

// The two strokings for a move that is an arc.
Status cls_StrokeMove(double tolerance, const ClsMove &move, ElemArray<Vec3> &points);
Status cls_StrokeMoveFixed(const ClsMove &move, ElemArray<Vec3> &points);
