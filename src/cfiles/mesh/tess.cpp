/*
 * Cuts polygons into triangles by clipping ears, in two separate ways. tess_Triangulate finds a
 * plane, copies the corners into the ring of a TessWork and lets an EarClipper work there: it
 * clips one ear, tidies away flat corners, and repeats, noting triples that it hands out at the
 * end. tess_TriangulateTrace eats up the caller's own loop, seen from above and without tidying,
 * and appends each triangle as soon as it is found.
 */
#include "cfiles/mesh/tess.h"

#include <algorithm>

#include "cfiles/curves/cvX.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

using Corner = RingNode<TessVertex>;
using Numbers = ElemArray<std::int32_t>;

// The plane of a corner that is nearly straight would be that of the noise in its coordinates.
constexpr double kClearCornerSine = 1e-3;

// Takes the first corner whose sides are far enough from parallel. The normal points to where that
// corner looks convex, so a reflex corner gives a plane in which the polygon runs clockwise;
// TessWork::clockwise makes up for that. Fewer than three corners give no plane.
bool FindPlane(double leastSine, const ElemArray<Vec3> &points, const Numbers &polygon, CoordFrame &plane) {
  const int count = polygon.size();
  for (int i = 0; i < count; ++i) {
    const Vec3 &corner = points[polygon[i]];
    const Vec3 ahead = points[polygon[(i + 1) % count]] - corner,
               back = points[polygon[(i + count - 1) % count]] - corner;
    const Vec3 normal = Cross(ahead, back);
    // The length of the cross product is both lengths times the sine: for two sides of 10 and a
    // least sine of 1e-3, the second bound is 0.1.
    if (!(Length(normal) > std::max(kZeroTolerance, leastSine * Length(ahead) * Length(back)))) continue;
    const Vec3 x = UnitOrZero(ahead), z = UnitOrZero(normal);
    plane = {corner, {x, Cross(z, x), z}};
    return true;
  }
  return false;
}

// 1 when the point is to the left of a-b, -1 to the right, 0 when either the area or the sine between them is nil.
int Side(const Vec3 &a, const Vec3 &b, const Vec3 &point) {
  const Vec3 along = b - a, towards = point - a;
  const double cross = CrossXY(along, towards), lengths = DotXY(along, along) * DotXY(towards, towards);
  // For sides of 100 and 10, a cross product of up to 1000 tolerances counts as flat; when the
  // product of the lengths is below 1, the limit is one tolerance.
  if (Square(cross) <= Square(kZeroTolerance) * std::max(lengths, 1.0)) return 0;
  return cross > 0 ? 1 : -1;
}

bool IsStrictlyBetween(const Vec3 &a, const Vec3 &b, const Vec3 &point) {
  return Side(a, b, point) == 0 && DotXY(point - a, b - a) > 0 && DotXY(point - b, b - a) < 0;
}

const Vec3 &At(const Corner *corner) { return corner->data.position; }

class EarClipper {
 public:
  explicit EarClipper(TessWork &record) : work(record), corners(record.polygon.used) {}

  Status Run() {
    const Status status = ClipAll();
    // The triangles were noted in the order of clipping, and are handed out from the last to the first.
    work.realCount = static_cast<int>(ears.size());
    work.removedCount = static_cast<int>(removed.size());
    std::for_each(ears.rbegin(), ears.rend(), [&](const Triple &triple) { HandOut(triple); });
    // These must come last, because RealTriangles takes the first realCount triples.
    for (const Triple &triple : removed) HandOut(triple);
    return status;
  }

 private:
  using Triple = std::array<std::int32_t, 3>;

  Status ClipAll() {
    work.clockwise = TwiceArea() < 0;
    // The kinds depend on the direction just found, and Tidy and FindEar read them.
    for (Corner &corner : corners) Classify(&corner);
    QX_TRY(Tidy());
    while (work.vertexCount > 3) {
      Corner *ear = FindEar();
      if (!ear) return Status::Ok;
      NoteEar(ear);
      Drop(ear);
      QX_TRY(Tidy());
    }
    if (work.vertexCount == 3) NoteEar(corners.head);
    return Status::Ok;
  }

  double TwiceArea() const {
    double sum = 0;
    for (const Corner &corner : corners) sum += CrossXY(At(&corner), At(corner.next));
    return sum;
  }

  int Inwards() const { return work.clockwise ? -1 : 1; }

  void Classify(Corner *corner) const {
    // In a counter-clockwise polygon a corner is convex when the one before it lies to the left of
    // the side ahead, as (0, 1) does for the side from (0, 0) to (1, 0). Inwards turns the sign
    // for a clockwise one.
    const int turn = Side(At(corner), At(corner->next), At(corner->prev)) * Inwards();
    corner->data.kind = turn == 0 ? CornerKind::Flat : turn > 0 ? CornerKind::Convex : CornerKind::Reflex;
  }

  static bool IsFlat(const Corner &corner) { return corner.data.kind == CornerKind::Flat; }

  void Drop(Corner *corner) {
    Corner *before = corner->prev, *after = corner->next;
    ring_RemoveNode(corner, work.polygon);
    Classify(before);
    Classify(after);
    // Fewer than three corners are no polygon. The count then goes to 0 to end the loops, though
    // nodes may still be in the ring.
    if (--work.vertexCount < 3) work.vertexCount = 0;
  }

  void NoteEar(const Corner *ear) {
    // For the corners 4 5 6 with the ear at 5 this gives 4 6 5, against the polygon.
    ears.push_back({ear->prev->data.number, ear->next->data.number, ear->data.number});
  }

  void Remove(Corner *corner) {
    removed.push_back({corner->data.number, corner->next->data.number, corner->prev->data.number});
    Drop(corner);
  }

  void HandOut(const Triple &triple) {
    for (const std::int32_t number : triple) array_Append(number, work.triangles);
  }

  // Removes every flat corner that is doomed. Walks on until it has gone once round without a removal.
  template <class Doomed>
  void RemoveEach(Doomed &&doomed) {
    // It is the node after `before` that goes, so the walk keeps its footing. A removal can change
    // the kind of both neighbours, hence the count starts again.
    Corner *before = corners.head;
    for (int kept = 0; kept < work.vertexCount;) {
      if (IsFlat(*before->next) && doomed(before->next)) {
        Remove(before->next);
        kept = 0;
      } else {
        before = before->next;
        ++kept;
      }
    }
  }

  void RemoveNeedlessCorners() {
    // Repeats go first. Of corners at 0, 5, 5 and 10 on a line, neither 5 is strictly between its
    // neighbours until one of them is gone.
    RemoveEach([](const Corner *c) { return DistanceXY(At(c->prev), At(c)) <= kZeroTolerance; });
    RemoveEach([](const Corner *c) { return IsStrictlyBetween(At(c->prev), At(c->next), At(c)); });
  }

  // What is still flat is the tip of a spike. Of the first run of those only the last stays.
  Status ShortenFlatRun() {
    // If every corner were flat, the walk back below would not end.
    if (std::all_of(corners.begin(), corners.end(), IsFlat)) return Status::AlgorithmFailed;
    Corner *corner = corners.head;
    while (IsFlat(*corner)) corner = corner->prev;
    for (int left = work.vertexCount; left > 0 && !IsFlat(*corner); --left) corner = corner->next;
    std::vector<Corner *> doomed;
    for (; IsFlat(*corner) && IsFlat(*corner->next); corner = corner->next) doomed.push_back(corner);
    for (Corner *tip : doomed) {
      if (work.vertexCount > 0) Remove(tip);
    }
    return Status::Ok;
  }

  // Shortening a run of spikes can leave new needless corners, and removing those can make others
  // flat, so both repeat until the count stands still. A single tip may stay.
  Status Tidy() {
    RemoveNeedlessCorners();
    for (int before = 0; work.vertexCount > 0 && work.vertexCount != before;) {
      before = work.vertexCount;
      QX_TRY(ShortenFlatRun());
      if (work.vertexCount != before) RemoveNeedlessCorners();
    }
    return Status::Ok;
  }

  bool IsInwards(const Vec3 &a, const Vec3 &b, const Corner *corner) const {
    return Side(a, b, At(corner)) == Inwards();
  }

  // Whether the corner lies on the side a-b of an ear, and the polygon goes from there into it.
  bool EntersThrough(const Vec3 &a, const Vec3 &b, const Corner *corner) const {
    return IsStrictlyBetween(a, b, At(corner)) && (IsInwards(a, b, corner->prev) || IsInwards(a, b, corner->next));
  }

  bool IsEar(const Corner *ear) const {
    const Vec3 &p = At(ear->prev), &q = At(ear), &r = At(ear->next);
    for (const Corner *other = ear->next->next; other != ear->prev; other = other->next) {
      if (IsInwards(p, r, other)) continue;  // beyond the diagonal, as nearly all are
      if (IsInwards(p, q, other) && IsInwards(q, r, other) && IsInwards(r, p, other)) return false;
      if (EntersThrough(p, q, other) || EntersThrough(q, r, other)) return false;
      // What is left would touch itself there, and might have no ear.
      if (IsStrictlyBetween(r, p, At(other))) return false;
    }
    return true;
  }

  Corner *FindEar() const {
    for (Corner &corner : corners) {
      if (corner.data.kind == CornerKind::Convex && IsEar(&corner)) return &corner;
    }
    return nullptr;
  }

  TessWork &work;
  List<Corner> &corners;
  std::vector<Triple> ears, removed;
};

void Reset(TessWork &work) {
  // HandOut appends, so triangles left from the last polygon would come first in RealTriangles.
  ring_Clear(work.polygon);
  array_Clear(work.triangles);
  work.clockwise = false;
  work.vertexCount = work.realCount = work.removedCount = 0;
}

// Loops.

const Vec3 &At(const TraceNode *node) { return node->data.position; }

bool IsDiagonalCrossed(const TraceNode *ear) {
  const Vec3 &p = At(ear->prev), &r = At(ear->next);
  // Sides that touch p or r are left out: in a loop of six corners 0 to 5 with the ear at 1, only
  // 3-4 and 4-5 are tested.
  for (const TraceNode *from = ear->next->next; from != ear->prev && from->next != ear->prev; from = from->next) {
    const SegmentCrossings hit = cvX_IntersectSegments2D(r, p, At(from), At(from->next));
    if (hit.kind == SegmentRelation::Cross && !bs_IsEqual(hit.at[0].s, 0) && !bs_IsEqual(hit.at[0].s, 1)) return true;
  }
  return false;
}

bool IsOutside(const Vec3 &point, Trace &loop) {
  // The loop is closed just for the test and opened again, so that the walk in FindEar finds the
  // ring as it was.
  trace_CloseXY(loop);
  const Containment where = trace_ClassifyPoint(point, loop);
  trace_RemoveClosingPoint(loop);
  return where == Containment::Outside;
}

bool IsEar(const TraceNode *node, Trace &loop) {
  const Vec3 p = At(node->prev), q = At(node), r = At(node->next);
  if (std::min({Distance(p, q), Distance(q, r), DistanceXY(p, r)}) <= kZeroTolerance) return false;
  // A flat corner passes too: (0, 0), (1, 0), (2, 0) has the cross product 0 and gives a triangle
  // without area. The cheap test stands first, as the other two go through the loop.
  return CrossXY(r - q, p - q) >= -kZeroTolerance && !IsDiagonalCrossed(node) && !IsOutside(Midpoint(p, r), loop);
}

// Null when there is none. The loop is left open.
TraceNode *FindEar(Trace &loop) {
  // A second closing point would be taken away by IsOutside, under the feet of the walk.
  while (loop.used.head->next != loop.used.head && trace_IsClosedXY(loop)) trace_RemoveClosingPoint(loop);
  for (TraceNode &node : loop.used) {
    if (IsEar(&node, loop)) return &node;
  }
  return nullptr;
}

}  // namespace

void tess_Free(TessWork *&work) { delete std::exchange(work, nullptr); }

Status tess_Triangulate(const ElemArray<Vec3> &points, const Numbers &polygon, Owned<TessWork> &work) {
  const auto isPoint = [&](std::int32_t number) { return points.HasIndex(number); };
  if (points.empty() || !std::ranges::all_of(polygon, isPoint)) return Status::BadArgument;
  if (!work) work = MakeOwned<TessWork>();
  Reset(*work);
  CoordFrame plane;
  // Clear corners are tried first; a thin sliver that has none can still get a plane on the second
  // try.
  if (!FindPlane(kClearCornerSine, points, polygon, plane) && !FindPlane(0, points, polygon, plane)) {
    return Status::AlgorithmFailed;
  }
  for (const std::int32_t number : polygon) ring_Append(work->polygon, {InXY(ToLocal(plane, points[number])), number});
  work->vertexCount = polygon.size();
  return EarClipper(*work).Run();
}

void tess_TriangulateTrace(Trace &loop, Numbers &triangles) {
  if (ring_Count(loop) < 3) return;
  // With two points left, the neighbours of either are the same point, so IsEar refuses and the
  // loop ends. If no ear is found earlier, the remaining points stay without triangles.
  while (TraceNode *ear = FindEar(loop)) {
    for (const TraceNode *node : {ear, ear->next, ear->prev}) array_Append(tess_GetVertexNumber(node->data), triangles);
    ring_RemoveNode(ear, loop);
  }
}
