// Seen from above, an edge's line passes the axis at a distance and rises with a slope. Places on it are measured
// uphill from the foot of the axis. The tip has one peak along the line; where that lies off the edge, the end nearest
// to it wins.
#include "cfiles/contact/drop/TPOSLIN.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/drop/TPOSVRT.h"

namespace {

constexpr int kMaxNewtonSteps = 100;
constexpr double kLastStepShare = 1e-7;  // of the place; the error after such a step is about its square

struct PassingLine {
  double distance, slope;

  // Where it leaves a circle about the axis; 0 when it misses it.
  double PlaceAt(double radius) const { return std::sqrt(std::max((radius - distance) * (radius + distance), 0.0)); }
  double RadiusAt(double place) const { return std::sqrt(Square(distance) + Square(place)); }
  // The sine of the angle at which a surface leans that rises as fast as the line, when the line runs at this cosine to
  // the surface's steepest ascent.
  double MatchingSine(double cosine) const { return slope / std::sqrt(Square(cosine) + Square(slope)); }
};

// The peak on a bull nose has no formula. It lies where the corner rises as fast as the line: at the one zero of
// `excess`, which grows with the place and, unlike the tip's own slope, stays tame at the rim.
double TPOSLIN_TorusLineSearch(const ToolFigure &tool, const PassingLine &line) {
  const double flat = tool.flatRadius, corner = tool.cornerRadius;
  double low = line.PlaceAt(flat), high = line.PlaceAt(flat + corner);
  double place = line.PlaceAt(flat + corner * line.MatchingSine(high / (flat + corner)));
  if (place == 0) place = std::min(high, line.slope * corner);
  for (int i = 0; i < kMaxNewtonSteps && place > 0; ++i) {
    const double radius = line.RadiusAt(place), cosine = place / radius;
    const double norm = Square(cosine) + Square(line.slope), out = corner * line.slope / std::sqrt(norm);
    const double excess = radius - flat - out;
    const double growth = cosine * (1 + out * Square(line.distance / radius) / (norm * radius));
    (excess > 0 ? high : low) = place;
    const double next = place - excess / growth;
    if (std::abs(next - place) <= kLastStepShare * place) return next;
    place = next > low && next < high ? next : (low + high) / 2;
  }
  return place;
}

double PeakOnEnd(const ToolFigure &tool, const PassingLine &line) {
  if (tool.cornerRadius == 0) return line.PlaceAt(tool.flatRadius);
  if (tool.flatRadius <= kZeroTolerance) return line.PlaceAt(tool.cornerRadius) * line.MatchingSine(1);
  return TPOSLIN_TorusLineSearch(tool, line);
}

// On a cone without ends; a line that is steeper than its side climbs it for ever.
double PeakOnCone(const ToolFigure &tool, const PassingLine &line) {
  const double cosine = line.slope * tool.taperTangent;
  return cosine < 1 ? line.distance * cosine / std::sqrt(1 - Square(cosine)) : HUGE_VAL;
}

double Peak(const ToolFigure &tool, const PassingLine &line) {
  if (tool.IsTapered()) {
    const double onCone = PeakOnCone(tool, line);
    if (line.RadiusAt(onCone) >= tool.sideRadius) return onCone;
  }
  return PeakOnEnd(tool, line);
}

std::optional<EdgeContact> AtEnd(const Vec3 &query, const ToolFigure &tool, const Vec3 &end, EdgeLocation location) {
  const std::optional<Contact> contact = TPOSVRT_VertexContact(query, tool, end);
  return contact ? std::optional(EdgeContact{*contact, location}) : std::nullopt;
}

}  // namespace

std::optional<EdgeContact> TPOSLIN_EdgeContact(const Vec3 &query, const ToolFigure &tool, const Vec3 &a,
                                               const Vec3 &b) {
  using enum EdgeLocation;
  const Vec3 way = b - a, toAxis = query - a;
  const double length = LengthXY(way), rise = std::abs(way.z);
  if (length < kZeroTolerance) return way.z > 0 ? AtEnd(query, tool, b, End) : AtEnd(query, tool, a, Start);
  const PassingLine line{std::abs(CrossXY(way, toAxis)) / length, rise / length};
  if (line.distance > tool.topRadius + kZeroTolerance) return std::nullopt;

  const double place = rise > kZeroTolerance ? std::min(Peak(tool, line), line.PlaceAt(tool.topRadius)) : 0;
  const double t = (DotXY(toAxis, way) / length + std::copysign(place, way.z)) / length;
  if (t <= 0) return AtEnd(query, tool, a, Start);
  if (t >= 1) return AtEnd(query, tool, b, End);
  const Vec3 point = a + way * t;
  return EdgeContact{{point, {query.x, query.y, point.z - tool.HeightAt(line.RadiusAt(place))}}, Inside};
}
