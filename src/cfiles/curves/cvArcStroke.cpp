/*
 * Turns arcs and circles into points joined by chords. The number of chords comes from the
 * tolerance, the radius and the size of the sweep; then one radius is turned step by step about
 * the centre to give the points, still in the plane of the arc. For curves in space a second pass
 * carries them to the world, and where three points define the curve the given ends are put in
 * last, because the mapping may disturb them.
 */
#include "cfiles/curves/cvArcStroke.h"

namespace {

constexpr int kMinCircleChords = 5, kMinArcChords = 15, kAmpleChords = 99;
// Enough for a circle of 20 m radius within 0.001 mm; it bounds what a tolerance near 0 can cost.
constexpr int kMaxChords = 10000;

int Within(double count, int least, int most) {
  // Compared before the cast, as a double too large for an int can't be converted; NaN fails both
  // tests and gives `least`.
  return count >= most ? most : count >= least ? static_cast<int>(count) : least;
}

// Three times what the tolerance needs while that is cheap, and beyond that no more than it needs.
int ChordCount(double tolerance, double radius, double sweep, int least) {
  constexpr double kChordsPerRadian = 0.75;
  const int ample = Within(std::sqrt(radius / (tolerance / 2)) * sweep * kChordsPerRadian, least, kAmpleChords);
  if (!(tolerance > 0)) return ample;
  // A chord of angle a strays from its arc by about radius * a * a / 8. For a full circle at
  // tolerance 0.01, radius 1 needs 23 chords and gets the ample 66; radius 100 needs 223 and gets
  // just those, as ample stops at 99.
  return Within(std::ceil(sweep * std::sqrt(radius / (8 * tolerance))), ample, kMaxChords);
}

// Each radius is the one before it, turned, so a curve costs two sines, not one a point.
void FillArc(const Vec3 &centre, double radius, double startAngle, double sweep, int chords, ElemArray<Vec3> &points) {
  array_Clear(points);
  if (chords < 1) return;
  const double cosine = std::cos(sweep / chords), sine = std::sin(sweep / chords);
  Vec3 radial = cvArc_PointAtAngle(cvArc_Circle({}, radius), startAngle);
  for (int k = 0; k <= chords; ++k) {
    array_Append(centre + radial, points);
    radial = radial * cosine + LeftOf(radial) * sine;
  }
  // The repeated turns add up rounding, so the last point could miss the first by a little.
  if (bs_IsEqual(sweep, kTwoPi)) points.back() = points[0];
}

void MapToWorld(const CoordFrame &frame, ElemArray<Vec3> &points) {
  for (Vec3 &point : points) point = ToWorld(frame, point);
}

// The ends are set exactly, since traces are joined and closed by equal points.
void SetEnds(const Vec3 &first, const Vec3 &last, ElemArray<Vec3> &points) {
  points[0] = first;
  points.back() = last;
}

}  // namespace

ElemArray<Vec3> &cvArc_GetPointBuffer() {
  static ElemArray<Vec3> buffer;
  array_Reserve(buffer, kAmpleChords + 1);
  return buffer;
}

void cvArc_CirclePoints(double radius, const Vec3 &centre, int count, ElemArray<Vec3> &points) {
  FillArc(centre, radius, 0, kTwoPi, count, points);
}

void cvArc_StrokeCircle(double tolerance, double radius, const Vec3 &centre, ElemArray<Vec3> &points) {
  cvArc_CirclePoints(radius, centre, ChordCount(tolerance, radius, kTwoPi, kMinCircleChords), points);
}

void cvArc_StrokeCircleToWorld(double tolerance, const Arc &circle, const CoordFrame &frame, ElemArray<Vec3> &points) {
  cvArc_StrokeCircle(tolerance, circle.radius, circle.centre, points);
  MapToWorld(frame, points);
}

void cvArc_StrokeArc(double tolerance, const Vec3 &centre, double radius, double startAngle, double sweep,
                     ElemArray<Vec3> &points) {
  // A negative sweep runs clockwise; only its size counts for the chords.
  FillArc(centre, radius, startAngle, sweep, ChordCount(tolerance, radius, std::abs(sweep), kMinArcChords), points);
}

void cvArc_StrokeArcToWorld(double tolerance, const Arc &arc, const CoordFrame &frame, ElemArray<Vec3> &points) {
  cvArc_StrokeArc(tolerance, arc.centre, arc.radius, arc.startAngle, cvArc_Sweep(arc), points);
  MapToWorld(frame, points);
}

Status cvArc_StrokeThrough3Points(double tolerance, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3,
                                  ElemArray<Vec3> &points) {
  Arc arc;
  CoordFrame frame;
  const Status fit = cvArc_Through3Points(p1, p2, p3, arc, frame);
  if (fit == Status::Collinear) {
    array_Clear(points);
    for (const Vec3 &end : {p1, p3}) array_Append(end, points);
    return Status::Ok;
  }
  QX_TRY(fit);
  cvArc_StrokeArcToWorld(tolerance, arc, frame, points);
  SetEnds(p1, p3, points);
  return Status::Ok;
}

Status cvArc_StrokeCircleThrough3Points(double tolerance, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3,
                                        ElemArray<Vec3> &points) {
  Arc circle;
  CoordFrame frame;
  QX_TRY(cvArc_CircleThrough3Points(p1, p2, p3, circle, frame));
  // Not the circle routine, which starts at angle 0: this one starts at the angle of p1, so
  // setting the ends moves them by no more than rounding.
  cvArc_StrokeArcToWorld(tolerance, circle, frame, points);
  SetEnds(p1, p1, points);
  return Status::Ok;
}
