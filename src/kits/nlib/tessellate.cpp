/*
 * Turns a trimmed surface into triangles by way of trapezoids in the unit square. Sweep strokes
 * the loops into polygons and has them swept into pieces, Refine halves these until they are flat
 * enough, and Keep stores them and enters their corners in sets shared along common lines.
 * Triangulate must wait until the last piece is kept, because it puts the neighbours' corners on
 * the sides of a piece, which is what prevents cracks. This state builds up in one Tessellator,
 * which serves a single Run.
 */
#include "kits/nlib/tessellate.h"

#include <map>
#include <set>

#include "cfiles/base/host/appsup.h"
#include "kits/nlib/sampling.h"
#include "kits/nlib/trapezoids.h"

namespace {

constexpr std::size_t kMaxPieces = 1'000'000;
constexpr int kLeastDivisions = 4;

// Cuts the surface into triangles in the unit square, which stands for the parameter range.
class Tessellator {
 public:
  Tessellator(const NlibSurface &shape, double allowed, double mergeShare)
      : surface(shape), range(U_surpar(shape)), tolerance(allowed), merge(mergeShare) {
    for (const int direction : kSurfaceDirections) closed[direction] = U_issurc(surface, direction);
  }

  Status Run(std::span<const NlibLoop> loops, NlibTessellation &tessellation) {
    Trapezoids swept;
    QX_TRY(Sweep(loops, swept));
    // Pieces name their lines by index, so the lines must be in place before Refine reads them and
    // appends more.
    lines = std::move(swept.lines);
    for (const Trapezoid &piece : swept.pieces) QX_TRY(Refine(piece, 0));
    for (const Trapezoid &piece : flat) {
      if (appsup_CheckAbort()) return Status::Aborted;
      Triangulate(piece);
    }
    if (result.triples.empty()) return Status::NurbsFailed;
    tessellation = std::move(result);
    return Status::Ok;
  }

 private:
  using Corners = std::set<double>;  // of all pieces along one line

  double ToShare(double parameter, int axis) const {
    // Snaps to exactly 0 or 1, also from outside the range, because CornersAt compares the share
    // with 1 to find a seam. In the range 2..6 with a merge of 0.001, 5.999 is 0.99975 and becomes
    // 1.
    const double share = (parameter - range.min[axis]) / bbox_Size(range)[axis];
    return share < merge ? 0 : share > 1 - merge ? 1 : share;
  }
  Vec3 ToPlace(const Vec3 &point) const {
    return {std::lerp(range.min.x, range.max.x, point.x), std::lerp(range.min.y, range.max.y, point.y)};
  }

  void AppendStroked(const NlibCurve &curve, std::vector<Vec3> &polygon) const {
    // Breaks become points themselves, so no corner of the curve is cut off; the division between
    // them adds inner parameters only.
    const std::vector<double> breaks = nlib_Breaks(curve.knots);
    std::vector<double> parameters{breaks.front()};
    for (std::size_t i = 1; i < breaks.size(); ++i) {
      nlib_DivideTrimSpan(curve, surface, tolerance, breaks[i - 1], breaks[i], parameters);
      parameters.push_back(breaks[i]);
    }
    for (const double t : parameters) {
      const Vec3 place = nlib_PointAt(curve, t);
      if (IsFinite(place)) polygon.push_back({ToShare(place.x, kAlongU), ToShare(place.y, kAlongV)});
    }
  }

  // Sweeps the loops into trapezoids, which are cut at every knot, so that no crease or rib hides between the samples
  // of a piece.
  Status Sweep(std::span<const NlibLoop> loops, Trapezoids &swept) const {
    std::vector<std::vector<Vec3>> polygons;
    for (const NlibLoop &loop : loops) {
      polygons.emplace_back();
      for (const NlibCurve *curve : loop) AppendStroked(*curve, polygons.back());
    }
    std::vector<double> cuts[2];
    for (const int axis : kSurfaceDirections) {
      for (const double knot : nlib_KnotsInRange(U_surknt(surface, axis), 1)) cuts[axis].push_back(ToShare(knot, axis));
    }
    return nlib_SweepTrapezoids(polygons, cuts, merge, swept);
  }

  Vec3 PointOf(const Trapezoid &piece, double across, double up) const {
    const double x = std::lerp(piece.left, piece.right, across);
    return {x, std::lerp(lines[piece.bottom].YAt(x), lines[piece.top].YAt(x), up)};
  }

  Halving HalvingFor(const Trapezoid &piece) const {
    // Degrees 3 and 5 give 6 divisions and 7 * 7 = 49 samples. The counters below are double so
    // that i / divisions keeps its fraction.
    const int divisions = std::max({kLeastDivisions, surface.u.degree + 1, surface.v.degree + 1});
    PointGrid samples{divisions + 1, divisions + 1};
    for (double i = 0; i <= divisions; ++i) {
      for (double j = 0; j <= divisions; ++j) {
        samples.points.push_back(nlib_PointAt(surface, ToPlace(PointOf(piece, i / divisions, j / divisions))));
      }
    }
    const PatchSag sag = nlib_MeasureSag(samples);
    Halving halving = nlib_HalvingFor(sag, tolerance);
    // One cut at a time, in the direction that sags more; the halves are measured anew and may no
    // longer need the other.
    if (halving.along[kAlongU] && halving.along[kAlongV]) {
      halving.along[sag.along[kAlongU] < sag.along[kAlongV] ? kAlongU : kAlongV] = false;
    }
    return halving;
  }

  Status Refine(const Trapezoid &piece, int depth) {
    if (appsup_CheckAbort()) return Status::Aborted;
    if (flat.size() > kMaxPieces) return Status::NoSolution;
    // Halvings in u and in v count towards one depth of 40; a piece that deep is kept as it is.
    const Halving halving = depth < 2 * kMaxHalvings ? HalvingFor(piece) : Halving{};
    Trapezoid first = piece, second = piece;
    // HalvingFor leaves at most one direction set, so a piece that needs a cut in u but is no
    // wider than `merge` is kept whole.
    if (halving.along[kAlongU] && piece.right - piece.left > merge) {
      first.right = second.left = (piece.left + piece.right) / 2;
    } else if (halving.along[kAlongV]) {
      // The index that the line pushed next will have. Both halves name this line, so their
      // corners on it meet in one set.
      first.top = second.bottom = int(lines.size());
      lines.push_back({PointOf(piece, 0, 0.5), PointOf(piece, 1, 0.5), false});
    } else {
      Keep(piece);
      return Status::Ok;
    }
    QX_TRY(Refine(first, depth + 1));
    return Refine(second, depth + 1);
  }

  // The two sides of a seam are one line.
  Corners &CornersAt(int axis, double share) { return parallel[axis][closed[axis] && share == 1 ? 0 : share]; }
  // Level lines at the same height share a set whatever their index; a slanted line has a set of
  // its own.
  Corners &CornersOn(int line) {
    return lines[line].left.y == lines[line].right.y ? CornersAt(kAlongV, lines[line].left.y) : slanted[line];
  }

  void Keep(const Trapezoid &piece) {
    flat.push_back(piece);
    for (const int line : {piece.bottom, piece.top}) {
      for (const double x : {piece.left, piece.right}) {
        CornersOn(line).insert(x);
        CornersAt(kAlongU, x).insert(lines[line].YAt(x));
      }
    }
  }

  // `from`, and the corners strictly between it and `to`.
  static std::vector<double> Along(const Corners &corners, double from, double to) {
    // Leaves out `to`, with which the next side of the outline starts. Corners 0, 0.25, 0.5 and 1,
    // taken from 1 to 0, give 1, 0.5, 0.25.
    std::vector<double> found;
    const auto [low, high] = std::minmax(from, to);
    for (auto at = corners.upper_bound(low); at != corners.end() && *at < high; ++at) found.push_back(*at);
    if (from > to) std::ranges::reverse(found);
    found.insert(found.begin(), from);
    return found;
  }

  // Counter-clockwise, with the corners that its neighbours have on its sides.
  std::vector<Vec3> OutlineOf(const Trapezoid &piece) {
    const auto [left, right, bottom, top] = piece;
    const SweepLine &low = lines[bottom], &high = lines[top];
    std::vector<Vec3> outline;
    for (const double x : Along(CornersOn(bottom), left, right)) outline.push_back({x, low.YAt(x)});
    for (const double y : Along(CornersAt(kAlongU, right), low.YAt(right), high.YAt(right)))
      outline.push_back({right, y});
    for (const double x : Along(CornersOn(top), right, left)) outline.push_back({x, high.YAt(x)});
    for (const double y : Along(CornersAt(kAlongU, left), high.YAt(left), low.YAt(left))) outline.push_back({left, y});
    return outline;
  }

  // The number of the place at this point. Points that are nearly one above the other share a place: where two lines
  // meet, they agree on x but only nearly on y.
  int NumberOf(const Vec3 &point) {
    // Keys sort by x, then y, so only a place with exactly the same x can match. With a merge of
    // 0.001, (0.5, 0.3004) takes the number of (0.5, 0.3).
    const auto near = numbers.lower_bound({point.x, point.y - merge});
    if (near != numbers.end() && near->first <= std::pair(point.x, point.y + merge)) return near->second;
    result.places.push_back(ToPlace(point));
    return numbers[{point.x, point.y}] = int(result.places.size()) - 1;
  }

  void Triangulate(const Trapezoid &piece) {
    const std::vector<Vec3> outline = OutlineOf(piece);
    // Four corners fan out from the first into 2 triangles. With more, some lie along a side and a
    // fan from a corner could be flat there, so the middle becomes the hub: 6 corners give 6
    // triangles.
    const int hub = NumberOf(outline.size() == 4 ? outline.front() : PointOf(piece, 0.5, 0.5));
    for (std::size_t i = 0; i < outline.size(); ++i) {
      const int a = NumberOf(outline[i]), b = NumberOf(outline[(i + 1) % outline.size()]);
      // Corners share a number where the bottom and top lines meet; a triangle with two of them
      // would have no area.
      if (a != b && a != hub && b != hub) result.triples.insert(result.triples.end(), {hub, a, b});
    }
  }

  const NlibSurface &surface;
  const BoundingBox range;
  const double tolerance, merge;
  bool closed[2];
  // Only grows while pieces are refined, so the indices held in pieces and in `slanted` stay
  // valid.
  std::vector<SweepLine> lines;
  std::vector<Trapezoid> flat;
  std::map<double, Corners> parallel[2];  // on the lines of one x, and of one y
  std::map<int, Corners> slanted;
  // From a point in shares of the range to its index in result.places.
  std::map<std::pair<double, double>, int> numbers;
  NlibTessellation result;
};

}  // namespace

Status N_tessur(const NlibSurface &surface, std::span<const NlibLoop> loops, double tolerance, double mergeShare,
                NlibTessellation &tessellation) {
  return Tessellator(surface, tolerance, mergeShare).Run(loops, tessellation);
}
