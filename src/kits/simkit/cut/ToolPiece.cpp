#include "kits/simkit/cut/ToolPiece.h"

namespace simkit {
namespace {

constexpr double kSameShare = 1e-9;     // of the tool's length
constexpr double kOverlapShare = 0.25;  // of the height of the piece that is reached into, or of the radius there
constexpr double kStraight = 1e-9;

// A stretch of the outline that rises.
struct Side {
  SectionPoint low, high;

  SectionDistance Cone() const {
    const double length = std::hypot(high.radius - low.radius, high.height - low.height);
    const double outward = (high.height - low.height) / length, upward = (low.radius - high.radius) / length;
    return {-outward * low.radius - upward * low.height, outward, upward};
  }
};
using Run = std::vector<Side>;

// From the outline's last lowest point on, without flats and without what lies below something earlier.
std::vector<Side> RisingSides(std::span<const SectionPoint> outline, double same) {
  const auto lowest = std::min_element(outline.rbegin(), outline.rend(),
                                       [](SectionPoint a, SectionPoint b) { return a.height < b.height; });
  std::vector<Side> sides;
  SectionPoint from = *lowest;
  for (const SectionPoint to : std::span(lowest.base(), outline.end())) {
    if (to.height > from.height + same) sides.push_back({from, to});
    from = {to.radius, std::max(from.height, to.height)};
  }
  return sides;
}

bool GoesOnConvex(const Side &below, const Side &above, double same) {
  return std::abs(below.high.radius - above.low.radius) <= same &&
         above.Cone().upward >= below.Cone().upward - kStraight;
}

std::vector<Run> ConvexRuns(const std::vector<Side> &sides, double same) {
  std::vector<Run> runs;
  for (const Side &side : sides) {
    if (runs.empty() || !GoesOnConvex(runs.back().back(), side, same)) runs.emplace_back();
    runs.back().push_back(side);
  }
  return runs;
}

// How far a side that ends at the radius `own` may be drawn on into the neighbouring side, which begins at the radius
// `other`. Both widen by so much for each unit of height in that direction.
double Overlap(double own, double ownWidening, double other, const Side &into, double otherWidening, double same) {
  if (own > other + same) return 0;
  const double reach = kOverlapShare * std::min(into.high.height - into.low.height + own * kOverlapShare, own);
  const double gain = ownWidening - otherWidening;
  return gain > 0 ? std::clamp((other - own) / gain, 0.0, reach) : reach;
}

double Widening(const Side &side) {
  return (side.high.radius - side.low.radius) / (side.high.height - side.low.height);
}

// A straight side in several stretches is one cone: equal ones would mislead the search.
void AddCone(const SectionDistance &cone, ToolPiece &piece) {
  std::vector<SectionDistance> &cones = cone.upward <= kStraight ? piece.lowerCones : piece.upperCones;
  const auto isParallel = [&](const SectionDistance &other) {
    return std::hypot(cone.outward - other.outward, cone.upward - other.upward) <= kStraight;
  };
  if (cones.empty() || !isParallel(cones.back())) cones.push_back(cone);
}

ToolPiece PieceOf(const Run &run, const Run *below, const Run *above, double same) {
  const Side &first = run.front(), &last = run.back();
  ToolPiece piece{.bottom = first.low.height, .top = last.high.height};
  if (below) {
    const Side &into = below->back();
    const double reach = Overlap(first.low.radius, -Widening(first), into.high.radius, into, -Widening(into), same);
    piece.bottom = std::max(piece.bottom - reach, below->front().low.height);
  }
  if (above) {
    const Side &into = above->front();
    const double reach = Overlap(last.high.radius, Widening(last), into.low.radius, into, Widening(into), same);
    piece.top = std::min(piece.top + reach, above->back().high.height);
  }
  piece.radius = std::max(first.low.radius + (piece.bottom - first.low.height) * Widening(first),
                          last.high.radius + (piece.top - last.high.height) * Widening(last));
  AddCone({piece.bottom, 0, -1}, piece);
  for (const Side &side : run) {
    AddCone(side.Cone(), piece);
    piece.radius = std::max({piece.radius, side.low.radius, side.high.radius});
  }
  AddCone({-piece.top, 0, 1}, piece);
  return piece;
}

}  // namespace

std::vector<ToolPiece> RoundedCylinder(double length, double radius, const RoundedEnd &end) {
  const bool positive = length > 0 && radius > 0 && end.flat >= 0 && end.corner >= 0 && end.sine >= 0 && end.cosine > 0;
  if (!positive || !std::isfinite(length + radius + end.flat + end.corner)) return {};
  return {{.radius = std::max(radius, end.flat + end.corner * end.cosine),
           .top = std::max(length, end.corner),
           .end = end}};
}

std::vector<ToolPiece> PiecesOfOutline(std::span<const SectionPoint> outline) {
  double length = 0;
  for (const SectionPoint point : outline) {
    if (!std::isfinite(point.radius + point.height)) return {};
    length = std::max(length, std::abs(point.height));
  }
  if (length == 0) return {};
  const double same = kSameShare * length;
  const std::vector<Run> runs = ConvexRuns(RisingSides(outline, same), same);
  std::vector<ToolPiece> pieces;
  for (std::size_t k = 0; k < runs.size(); ++k) {
    ToolPiece piece =
        PieceOf(runs[k], k > 0 ? &runs[k - 1] : nullptr, k + 1 < runs.size() ? &runs[k + 1] : nullptr, same);
    if (piece.radius > same) pieces.push_back(std::move(piece));
  }
  return pieces;
}

}  // namespace simkit
