/*
 * Turns traces into a Voronoi diagram and answers questions about places in it. vor_GetDiagram
 * measures the traces as elements and lays a grid round them; Build then strokes them as chords,
 * has these cut where they meet, adds a frame, and has cells built and edges measured, in that
 * order. Finished diagrams stay in one list shared by the whole module, and equal input gets the
 * held one back. The list owns them, so a pointer handed out is good only until its entry is
 * dropped.
 */
#include "VRONI/VorDiagram.h"

#include <algorithm>

#include "cfiles/base/host/appsup.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// The curves, with twice the reach all round, lie within this many steps of the origin; the frame half as far again.
constexpr std::int32_t kGridHalf = 1 << 28;
// Turning a corner in vor_BuildCells yields up to 5 * kFrameHalf = 2013265920, just under 2^31, so
// there is little room for a wider frame.
constexpr std::int32_t kFrameHalf = kGridHalf / 2 * 3;
constexpr std::size_t kRecentDiagrams = 4;

// Elements.

VorElement Measured(const TraceElement &source) {
  const FittedCurveXY curve = trace_FitElementXY(source);
  VorElement element{.start = InXY(source.Start()), .end = InXY(source.End())};
  element.openSide = source.startNode->data.flags & source.endNode->data.flags & kPointClass2;
  if (curve.straight) return element;
  element.centre = InXY(curve.arc.centre);
  element.radius = curve.arc.radius;
  element.sweep = source.kind == ElementKind::Circle ? kTwoPi : curve.Sweep();
  if (curve.arc.clockwise) element.sweep = -element.sweep;
  return element;
}

double LengthOf(const VorElement &element) {
  return element.IsLine() ? Distance(element.start, element.end) : element.radius * std::abs(element.sweep);
}

Vec3 PointAt(const VorElement &element, double t) {
  return element.centre + bs_RotateVector(element.start - element.centre, kAxisZ, element.sweep * t);
}

BoundingBox BoxOf(std::span<const Trace *const> traces) {
  BoundingBox box;
  for (const Trace *trace : traces) box = bbox_Union(box, trace_GetTightBox(*trace));
  return box;
}

// The grid.

void LayGrid(const BoundingBox &box, double reach, VorDiagram &diagram) {
  const double halfSide = std::max(bbox_Size(box).x, bbox_Size(box).y) / 2;
  // The smallest power of two with which halfSide + 2 * reach fits into kGridHalf steps. Half a
  // side of 40 and a reach of 30 need 100, so the step is 2^-21, which covers 128. A reach of 40
  // needs 120 and gets the same step, so HasSameInput can match the two.
  diagram.step = std::exp2(std::ceil(std::log2((halfSide + 2 * reach) / kGridHalf)));
  // On the grid itself, so that grid points are exact in the world too.
  const auto onGrid = [&](double x) { return std::round(x / diagram.step) * diagram.step; };
  diagram.origin = {onGrid(bbox_Centre(box).x), onGrid(bbox_Centre(box).y), 0};
  // Half the gap between box and frame: up to there a curve is nearer than the frame. With the
  // numbers above, (192 - 40) / 2 = 76, less one step.
  diagram.reach = (kFrameHalf * diagram.step - halfSide) / 2 - diagram.step;
}

int ChordCount(const VorElement &element, double sagitta) {
  if (element.IsLine()) return 1;
  // A chord over the angle a stands r * (1 - cos(a / 2)) off its arc, solved here for a. Radius 10
  // and sagitta 0.05 give about 0.2, so a circle gets ceil(31.4) = 32 chords.
  const double angle = 2 * std::acos(std::max(0.0, 1 - sagitta / element.radius));
  constexpr double kMostChords = 1e6;
  const double fewest = element.IsCircle() ? 8 : 1;
  return static_cast<int>(std::clamp(std::ceil(std::abs(element.sweep) / angle), fewest, kMostChords));
}

void StrokeElements(VorDiagram &diagram) {
  const double sagitta = std::max(diagram.tolerance / 8, diagram.step);  // the grid can't show less
  int number = 0;
  for (const VorElement &element : diagram.elements) {
    const int chords = ChordCount(element, sagitta);
    GridPoint from = diagram.OnGrid(element.start);
    for (int i = 1; i <= chords; ++i) {
      // The last chord takes the element's own end, so that neighbours meet in the same grid
      // point.
      const GridPoint to = diagram.OnGrid(i == chords ? element.end : PointAt(element, double(i) / chords));
      diagram.stroked.push_back({std::exchange(from, to), to, number});
    }
    ++number;
  }
  diagram.strokedBoxes = vor_IndexSegments(diagram.stroked);
}

void AddFrame(VorDiagram &diagram) {
  constexpr GridPoint corners[] = {
      {-kFrameHalf, -kFrameHalf}, {kFrameHalf, -kFrameHalf}, {kFrameHalf, kFrameHalf}, {-kFrameHalf, kFrameHalf}};
  for (int i = 0; i < 4; ++i) diagram.segments.push_back({corners[i], corners[(i + 1) % 4]});
}

Status Build(VorDiagram &diagram) {
  if (diagram.elements.empty()) return Status::Ok;
  StrokeElements(diagram);
  QX_TRY(vor_NodeSegments(diagram));
  if (appsup_CheckAbort()) return Status::Aborted;
  // Not before the noding, which looks up the element of each segment: the sides of the frame have
  // none.
  AddFrame(diagram);
  vor_BuildCells(diagram);
  vor_MeasureEdges(diagram);
  return Status::Ok;
}

// The diagrams that the module holds, the latest first.

struct HeldDiagram {
  // Held by pointer, so the address that callers have stays the same when entries move.
  Owned<VorDiagram> diagram;
  bool kept = false;
};

std::vector<HeldDiagram> &Held() {
  static std::vector<HeldDiagram> held;
  return held;
}

void ForgetAllBut(std::size_t recent) {
  std::size_t place = 0;
  // Entries are asked in order from the front, so `place` is the rank of each. Kept diagrams take
  // up places too.
  std::erase_if(Held(), [&](const HeldDiagram &held) { return place++ >= recent && !held.kept; });
}

// The grid counts too: a result must not depend on what was asked before.
bool HasSameInput(const VorDiagram &a, const VorDiagram &b) {
  return a.tolerance == b.tolerance && a.step == b.step && a.origin == b.origin && a.elements == b.elements;
}

Status HoldFirst(Owned<VorDiagram> wanted) {
  auto found = std::ranges::find_if(Held(), [&](HeldDiagram &held) { return HasSameInput(*held.diagram, *wanted); });
  if (found == Held().end()) {
    ForgetAllBut(kRecentDiagrams - 1);
    // A failed build adds nothing to the list, though older entries may be gone by now.
    QX_TRY(Build(*wanted));
    found = Held().insert(Held().end(), {std::move(wanted)});
  }
  std::rotate(Held().begin(), found, found + 1);
  return Status::Ok;
}

}  // namespace

Vec3 VorElement::TangentAt(const Vec3 &point) const {
  if (IsLine()) return UnitOrZero(end - start);
  // The left of the radius is the counter-clockwise way; a negative sweep flips it.
  return UnitOrZero(LeftOf(point - centre) * sweep);
}

GridPoint VorDiagram::OnGrid(const Vec3 &point) const {
  const auto steps = [&](double length) { return static_cast<std::int32_t>(std::lround(length / step)); };
  return {steps(point.x - origin.x), steps(point.y - origin.y)};
}

Vec3 VorDiagram::FootOn(const VorSite &site, const Vec3 &point) const {
  if (site.IsPoint()) return Position(PointOf(site));
  const Vec3 start = Position(segments[site.segment].start), along = Position(segments[site.segment].end) - start;
  // Not clamped, as for a point of the segment's cell the foot falls on the segment.
  // vor_NodeSegments drops segments without length, so the divisor isn't 0.
  return start + along * (DotXY(point - start, along) / DotXY(along, along));
}

bool VorDiagram::HasCurveWithin(double distance, const Vec3 &point) const {
  const Vec3 at = (point - origin) / step;
  const auto isNear = [&](const BoxIndex::Rect &r) {
    const Vec3 nearest{std::clamp(at.x, r.minX, r.maxX), std::clamp(at.y, r.minY, r.maxY), 0};
    return DistanceXY(at, nearest) * step < distance;
  };
  bool found = false;
  strokedBoxes.Search(isNear, [&](int i) {
    found = cv_ClosestPointOnSegment2D(point, Position(stroked[i].start), Position(stroked[i].end)).distance < distance;
    return !found;
  });
  return found;
}

bool VorDiagram::IsPrimary(int halfEdge) const {
  VorSite point = halfEdges[halfEdge].site, whole = halfEdges[vor_Twin(halfEdge)].site;
  if (point.IsPoint() == whole.IsPoint()) return true;
  if (whole.IsPoint()) std::swap(point, whole);
  // Compares places rather than segment numbers, so the end of a neighbour that starts there
  // counts as well.
  return PointOf(point) != segments[whole.segment].start && PointOf(point) != segments[whole.segment].end;
}

void vor_AppendElements(const Trace &trace, int number, bool inSecond, std::vector<VorElement> &elements) {
  const int first = static_cast<int>(elements.size());
  const bool closed = !trace.empty() && trace_GetGapXY(trace) < kPointTolerance;
  int last = -1;
  for (const TraceElement &source : trace_Elements(trace)) {
    VorElement element = Measured(source);
    if (last >= 0) element.start = elements[last].end;
    if (LengthOf(element) < kPointTolerance) continue;
    element.trace = number;
    element.inSecond = inSecond;
    element.closedTrace = closed;
    element.before = last;
    if (last >= 0) elements[last].after = last + 1;
    last = static_cast<int>(elements.size());
    elements.push_back(element);
  }
  if (!closed || last < 0) return;
  // Closes the ring. A lone circle becomes its own neighbour both ways.
  elements[last].end = elements[first].start;
  elements[last].after = first;
  elements[first].before = last;
}

Status vor_GetDiagram(double tolerance, double reach, std::span<const Trace *const> first,
                      std::span<const Trace *const> second, const VorDiagram *&diagram) {
  // Written as a negation so that NaN fails too.
  if (!(tolerance > 0 && reach >= 0 && std::isfinite(reach))) return Status::BadArgument;
  Owned<VorDiagram> wanted = MakeOwned<VorDiagram>();
  wanted->tolerance = tolerance;
  wanted->reach = DBL_MAX;
  int number = 0;
  for (const Trace *trace : first) vor_AppendElements(*trace, number++, false, wanted->elements);
  for (const Trace *trace : second) vor_AppendElements(*trace, number++, true, wanted->elements);
  for (const VorElement &element : wanted->elements) {
    // Must come before LayGrid, which can't derive a step from an endless size.
    if (!std::isfinite(LengthOf(element))) return Status::BadArgument;
  }
  if (!wanted->elements.empty()) LayGrid(bbox_Union(BoxOf(first), BoxOf(second)), reach, *wanted);
  QX_TRY(HoldFirst(std::move(wanted)));
  diagram = Held().front().diagram.get();
  return Status::Ok;
}

void vor_KeepDiagram(const VorDiagram &diagram, bool keep) {
  for (HeldDiagram &held : Held()) {
    if (held.diagram.get() == &diagram) held.kept = keep;
  }
}

void vor_FreeDiagrams() { ForgetAllBut(0); }

VorPlace vor_ClassifyPoint(const VorDiagram &diagram, const Vec3 &point) {
  // Without elements the step is still 0, and the next line divides by it.
  if (diagram.elements.empty()) return {};
  const Vec3 at = InXY(point - diagram.origin) / diagram.step;
  int windings[2] = {};
  diagram.strokedBoxes.ForEachOverlap({at, {DBL_MAX, at.y, 0}}, [&](int i) {
    const auto &[start, end, number] = diagram.stroked[i];
    const VorElement &element = diagram.elements[number];
    // Only chords with one end above the ray towards +x count. Of two that run up from y 0 to 5
    // and from 5 to 9, a ray at y 5 counts just the second, so a shared end isn't counted twice.
    if (!element.closedTrace || (start.y <= at.y) == (end.y <= at.y)) return;
    const bool upward = end.y > start.y;
    const bool onLeft = (end.x - start.x) * (at.y - start.y) > (end.y - start.y) * (at.x - start.x);
    // An upward chord with the point on its left, or a downward one with it on its right, lies
    // towards +x. Within an island that turns against its outer curve the sum is 1 - 1 = 0, so the
    // point is outside.
    if (onLeft == upward) windings[element.inSecond] += upward ? 1 : -1;
  });
  return {windings[0] != 0, windings[1] != 0};
}
