// CADLine: lines that are normal or tangent to curves.
//
// Between two elements (see CADGeomCnstr_NearestElement) a line counts as endless and an arc as its whole circle. Those
// routines give all candidates, or none.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "cfiles/curves/FittedCurve.h"
#include "cfiles/trace/trace.h"

struct CandidateLine {
  Vec3 start, end;
};
using CandidateLines = std::vector<CandidateLine>;

// From `a` to `b`. Parallel lines have no end of common normals: the user places one with CADLine_CommonNormal.
CandidateLines CADLine_NormalTo2(const FittedCurve &a, const FittedCurve &b);
bool CADLine_AreParallel(const FittedCurve &a, const FittedCurve &b);
CandidateLine CADLine_CommonNormal(const FittedCurve &a, const FittedCurve &b, const Vec3 &cursor);

// From `a` to `b`. With a line it is the piece of that which is missing, up to the other element.
CandidateLines CADLine_TangentTo2(const FittedCurve &a, const FittedCurve &b);
// Lines that touch one element and meet the other at a right angle. Of a line and a circle, in either order, it is the
// circle that is touched.
CandidateLines CADLine_NormalTangent(const FittedCurve &touched, const FittedCurve &normalTo);

// Chooses, of the lines that the cursor is abreast of, the one whose middle is nearest.
std::optional<int> CADLine_ChooseCandidate(std::span<const CandidateLine> lines, const Vec3 &cursor);

// At one curve.

// The point that is nearest to the pick, with unit directions there. The normal lies in the curve's plane, that of a
// straight one square to `up`.
CurveFrame CADLine_FrameAt(const Trace &curve, const Vec3 &up, const Vec3 &pick);

enum class LineSnap { Free, Normal, Tangent };
// Within about 6 degrees of the foot's normal or tangent, `end` is turned onto that; seen from above the curve's plane,
// in which the length counts, too.
LineSnap CADLine_SnapEnd(const CurveFrame &foot, Vec3 &end);

enum class TangentSide { Right, Left };  // of an arc's centre, seen from the point and against the curve's normal

// To the first element that has a tangent from there. A line has one from points near its extension, and then the
// start is moved onto that.
std::optional<CandidateLine> CADLine_TangentFrom(const Vec3 &point, const Trace &curve, TangentSide side);
