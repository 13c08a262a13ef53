/*
 * Turns a quadtree into a mesh of triangles on the surface. With trims or a seam, TrimmedMesher
 * balances the tree, hands the polygons of the face down to the leaves, collects all their corners
 * in a CornerIndex and triangulates leaf by leaf; otherwise the routines of the tree number its
 * corners and triangulate it. Balancing comes first in both ways, since the corners are taken from
 * the balanced leaves. Both end in MeshOf, which welds the sides of the range and sets the
 * caller's mesh only on success.
 */
#include <numeric>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/nurbs/LeafTriangles.h"
#include "cfiles/nurbs/NLIBQuadtree.h"
#include "cfiles/nurbs/TrimCell.h"

namespace {

constexpr double kAreaShare = 1e-6;       // by which the triangles may miss the area of the loops
constexpr double kRoundingShare = 1e-13;  // of the parameters, by which a cell may miss its middle

bool IsOnSide(const Vec3 &place, const BoundingBox &range) {
  BoundingBox core = range;
  bbox_Expand(core, bbox_Size(range) * -kSamePlaceShare);
  return !bbox_ContainsPoint2D(place, core);
}

// The triples, after vertices that meet were made one, and without the triangles that collapse. Along a seam and at a
// pole, places on the sides of the range meet in space.
VertexNumbers Welded(const BoundingBox &range, std::span<const Vec3> places, const ElemArray<MeshVertex> &vertices,
                     std::span<const int> triples) {
  // `merged` gives for each place the vertex that stands for it, and `firstOnSide` the first place
  // behind each number of the hash. If places 4 and 9 meet on a seam, merged[9] becomes 4, and
  // vertex 9 stays in the table without a triangle.
  std::vector<int> merged(places.size()), firstOnSide;
  std::iota(merged.begin(), merged.end(), 0);
  PointHash onSides(kPointTolerance, PointMatch::EachAxis);
  for (int i = 0; i < vertices.size(); ++i) {
    // Only sides are welded. Inner places that meet in space stay apart, or the sheets of a
    // surface that touches itself would be joined.
    if (!IsOnSide(places[i], range)) continue;
    const int found = onSides.FindOrAdd(vertices[i].position);
    if (found == std::ssize(firstOnSide)) firstOnSide.push_back(i);
    merged[i] = firstOnSide[found];
  }
  VertexNumbers kept;
  array_Reserve(kept, int(triples.size()));
  for (std::size_t i = 0; i < triples.size(); i += 3) {
    const int a = merged[triples[i]], b = merged[triples[i + 1]], c = merged[triples[i + 2]];
    // At a pole two corners of a triangle may become one vertex, which leaves it no area.
    if (a == b || b == c || c == a) continue;
    for (const int corner : {a, b, c}) array_Append(corner, kept);
  }
  return kept;
}

Status MeshOf(std::string_view name, const BoundingBox &range, std::span<const Vec3> places,
              ElemArray<MeshVertex> vertices, std::span<const int> triples, Owned<Mesh> &mesh) {
  VertexNumbers kept = Welded(range, places, vertices, triples);
  // The triangles are then taken unwelded. If the list is still empty after this, there were none
  // to begin with.
  if (kept.empty()) kept.elements.assign(triples.begin(), triples.end());  // the face is narrower than a weld
  if (kept.empty()) return Status::Degenerate;
  if (appsup_CheckAbort()) return Status::Aborted;
  Owned<Mesh> made;
  QX_TRY(MESHFaceSet_CreateMesh(name, kept, std::move(vertices), made));
  if (std::ranges::none_of(made->triangles, &MeshTriangle::IsLive)) return Status::Degenerate;
  mesh = std::move(made);
  return Status::Ok;
}

// All corners of all leaves, sorted along the lines of each axis. A side of a leaf takes up those that its neighbours
// have on it, so that there is no crack.
class CornerIndex {
 public:
  CornerIndex(const std::vector<TrimCell> &leaves, const NlibSurface &surface) {
    const BoundingBox range = U_surpar(surface);
    for (const int axis : kSurfaceDirections) {
      if (U_issurc(surface, axis)) {
        seamStart[axis] = range.min[axis];
        seamEnd[axis] = range.max[axis];
      }
      for (const TrimCell &leaf : leaves) {
        for (const TrimPolygon &polygon : leaf.polygons) {
          // Keys put the line first and the place on it second, so the corners of one line lie
          // together and in order. Lines are matched by exact equality, which is why SplitOf must
          // give neighbours the same number.
          for (const Vec3 &corner : polygon) sorted[axis].push_back(KeyOf(corner, axis));
        }
      }
      if (appsup_CheckAbort()) return;  // the caller asks too
      std::ranges::sort(sorted[axis]);
      sorted[axis].erase(std::unique(sorted[axis].begin(), sorted[axis].end()), sorted[axis].end());
    }
  }

  // Visits the corners strictly between the ends of a side that runs along an axis, in the side's direction.
  template <class Visit>
  void ForEachBetween(const Vec3 &from, const Vec3 &to, Visit &&visit) const {
    // The axis is the one across the side: a side of constant x runs in v and is looked up among
    // the lines of x. A slanted side lies on no such line and is left alone.
    const int axis = from.x == to.x ? kAlongU : kAlongV;
    if (from[axis] != to[axis]) return;
    const Key start = KeyOf(from, axis), end = KeyOf(to, axis);
    const auto first = std::ranges::upper_bound(sorted[axis], std::min(start, end));
    const auto last =
        std::find_if(first, sorted[axis].end(), [&](const Key &key) { return key >= std::max(start, end); });
    for (auto i = 0; i < last - first; ++i) {
      // Starting from `from` keeps the side's own line after a lookup across the seam. With u
      // closed from 0 to 1, a side at x = 1 from y = 0 to 0.5 finds the corner (0, 0.25) of the
      // opposite leaf and visits (1, 0.25).
      Vec3 place = from;
      // On a side that runs downwards the corners are read from the back, so that the ring keeps
      // its order.
      place[1 - axis] = (start < end ? first[i] : last[-1 - i]).second;
      visit(place);
    }
  }

 private:
  using Key = std::pair<double, double>;  // the line, and the place on it

  Key KeyOf(const Vec3 &place, int axis) const {
    // Only the line is folded onto the start of the seam. If the place on it were folded too, a
    // side that spans the whole closed direction would begin and end at the same key and find
    // nothing between.
    return {place[axis] == seamEnd[axis] ? seamStart[axis] : place[axis], place[1 - axis]};
  }

  std::vector<Key> sorted[2];
  Vec3 seamStart, seamEnd;  // two lines that are one
};

class TrimmedMesher {
 public:
  explicit TrimmedMesher(const NlibSurface &shape) : surface(shape), range(U_surpar(shape)), size(bbox_Size(range)) {}

  Status Run(std::string_view name, TrimCell face, QuadCell &root, Owned<Mesh> &mesh) {
    // Measured before the face is moved into HandDown, for comparison with the triangles.
    const auto [area, perimeter] = MeasureInShares(face);
    QX_TRY(QTREE_Subdivide(root));
    QX_TRY(HandDown(std::move(face), root));
    const CornerIndex corners(leaves, surface);
    numbers = PointHash(2 * kSamePlaceShare, PointMatch::EachAxis, int(leaves.size()) * 2);
    for (const TrimCell &leaf : leaves) {
      if (appsup_CheckAbort()) return Status::Aborted;
      std::vector<CornerRing> rings;
      // The numbers are shared by all leaves, so a corner common to two of them is the same vertex
      // in both.
      for (const TrimPolygon &polygon : leaf.polygons) rings.push_back(RingOf(polygon, corners));
      leaf_Triangulate(std::move(rings), vertices, triples);
    }
    // The second term allows the outline to shift by the snap all along its length. For a face
    // that is the whole range, area 1 and perimeter 4 allow 1e-6 + 8 * kSamePlaceShare. The
    // negated form rejects NaN as well. FacetWithin answers this status by tessellating from the
    // curves.
    if (!(std::abs(TriangleArea() - area) <= kAreaShare * area + 2 * kSamePlaceShare * perimeter)) {
      return kInconsistentTrims;
    }
    ElemArray<MeshVertex> table;
    array_Reserve(table, int(vertices.size()));
    for (const FaceVertex &vertex : vertices) {
      if (!IsFinite(vertex.position)) return Status::NurbsFailed;
      array_Append({vertex.position}, table);
    }
    return MeshOf(name, range, places, std::move(table), triples, mesh);
  }

 private:
  // In shares of the range one tolerance serves both directions, however unlike their parameters
  // are.
  Vec3 ShareOf(const Vec3 &place) const { return {(place.x - range.min.x) / size.x, (place.y - range.min.y) / size.y}; }

  std::pair<double, double> MeasureInShares(const TrimCell &face) const {
    double area = 0, perimeter = 0;
    for (const TrimPolygon &polygon : face.polygons) {
      // Clockwise holes count as negative: a hole of a quarter by a quarter of the range leaves 1
      // - 1/16.
      area += trim_SignedArea(polygon) / size.x / size.y;
      const Vec3 *last = &polygon.back();
      // `last` starts at the final corner, so that the closing side is counted too. The polygon
      // must not be empty.
      for (const Vec3 &corner : polygon) perimeter += Distance(ShareOf(*std::exchange(last, &corner)), ShareOf(corner));
    }
    return {area, perimeter};
  }

  double TriangleArea() const {
    double twice = 0;
    for (std::size_t i = 0; i < triples.size(); i += 3) {
      twice +=
          tri_TwiceAreaXY(vertices[triples[i]].share, vertices[triples[i + 1]].share, vertices[triples[i + 2]].share);
    }
    return twice / 2;
  }

  // Neighbours must be split at the very same number, and the cells of a tree agree only but for rounding.
  Vec3 SplitOf(const QuadCell &cell, const BoundingBox &exact) const {
    Vec3 centre = bbox_Centre(exact);
    for (const int axis : kSurfaceDirections) {
      const double rounding = kRoundingShare * (std::abs(range.min[axis]) + std::abs(range.max[axis]));
      // A centre within rounding of the middle becomes the exact middle of the range handed down.
      // One further off is a split at a break and is kept as it is.
      if (std::abs(cell.centre[axis] - centre[axis]) > rounding) centre[axis] = cell.centre[axis];
    }
    return centre;
  }

  Status HandDown(TrimCell part, const QuadCell &cell) {
    // A subtree outside the face yields no leaf, so its corners never reach the index.
    if (part.polygons.empty()) return Status::Ok;
    if (QTREE_IsLeaf(&cell)) {
      leaves.push_back(std::move(part));
      return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
    }
    const Vec3 centre = SplitOf(cell, part.range);
    return trim_ForEachPart(
        std::move(part), QTREE_IsSplitX(&cell), QTREE_IsSplitY(&cell), centre, size * kSamePlaceShare,
        [&](int corner, TrimCell ofChild) { return HandDown(std::move(ofChild), *QTREE_GetChild(corner, &cell)); });
  }

  int NumberOf(const Vec3 &place) {
    const int number = numbers.FindOrAdd(ShareOf(place));
    // A number equal to the count of places is a new one. Places and vertices must grow together
    // here, as the number is the index into both, and the surface is evaluated once for each.
    if (number == std::ssize(places)) {
      places.push_back(place);
      vertices.push_back({ShareOf(place), nlib_PointAt(surface, place)});
    }
    return number;
  }

  CornerRing RingOf(const TrimPolygon &polygon, const CornerIndex &corners) {
    CornerRing ring;
    ring.reserve(2 * polygon.size());
    const auto add = [&](const Vec3 &place) { ring.push_back(NumberOf(place)); };
    for (std::size_t i = 0; i < polygon.size(); ++i) {
      add(polygon[i]);
      // Corners of neighbours become corners of this ring as well. If a leaf has a side from 0 to
      // 1 and the leaf beyond it is split at 0.5, both sides are then triangulated through 0.5.
      corners.ForEachBetween(polygon[i], polygon[(i + 1) % polygon.size()], add);
    }
    return ring;
  }

  const NlibSurface &surface;
  const BoundingBox range;
  const Vec3 size;
  std::vector<TrimCell> leaves;
  // Replaced in Run once the leaves are known; nothing may be numbered before that.
  PointHash numbers{1, PointMatch::EachAxis};
  std::vector<Vec3> places;
  std::vector<FaceVertex> vertices;
  std::vector<int> triples;
};

}  // namespace

Status NLIBStroke_MeshQuadtree(std::string_view name, const NlibSurface &surface, QuadCell &root, Owned<Mesh> &mesh) {
  // The tree knows no neighbours across a seam.
  if (U_issurc(surface, kAlongU) || U_issurc(surface, kAlongV)) {
    // CornerIndex treats both sides of a seam as one line, so the whole range goes through it like
    // a trimmed face.
    return TrimmedMesher(surface).Run(name, trim_WholeCell(U_surpar(surface)), root, mesh);
  }
  int count = 0;
  ElemArray<double> coordinates;
  VertexNumbers triples;
  QX_TRY(QTREE_Subdivide(root));
  QX_TRY(QTREE_NumberCorners(root, count, coordinates));
  std::vector<Vec3> places;
  // The coordinates come in pairs, x and y of corner i at 2i and 2i + 1.
  for (int i = 0; i < count; ++i) places.push_back({coordinates[2 * i], coordinates[2 * i + 1]});
  if (appsup_CheckAbort()) return Status::Aborted;
  QX_TRY(QTREE_TriangulateLeaves(root, count, triples));
  return NlibInterface_MeshFromTessellation(name, surface, places, triples.elements, mesh);
}

Status NLIBStroke_MeshTrimmedQuadtree(std::string_view name, const NlibSurface &surface, const TraceList &loops,
                                      QuadCell &root, Owned<Mesh> &mesh) {
  return TrimmedMesher(surface).Run(name, trim_CellOfLoops(U_surpar(surface), loops), root, mesh);
}

Status NlibInterface_MeshFromTessellation(std::string_view name, const NlibSurface &surface,
                                          std::span<const Vec3> places, std::span<const int> triples,
                                          Owned<Mesh> &mesh) {
  ElemArray<MeshVertex> vertices;
  array_Reserve(vertices, int(places.size()));
  for (const Vec3 &place : places) {
    if (appsup_CheckAbort()) return Status::Aborted;
    if (!IsFinite(array_Append({nlib_PointAt(surface, place)}, vertices).position)) return Status::NurbsFailed;
  }
  return MeshOf(name, U_surpar(surface), places, std::move(vertices), triples, mesh);
}
