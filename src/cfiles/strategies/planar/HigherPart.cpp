/*
 * Finds where a tool at a given level would run into the part above an operation's curves or into
 * what stands apart, and takes those places out of regions and passes. The constructor sorts the
 * triangles into two piles. SlicesFor turns each pile into slices, which are outlines with the
 * distance the axis must keep from them: one closed contour where that can be had, otherwise
 * shadows at several heights. The queries test traces against the slices, and KeepOff and CutOut
 * have Grow widen the outlines first. Results are kept in maps, so that repeated questions cost
 * little.
 */
#include "cfiles/strategies/planar/HigherPart.h"

#include <boost/polygon/polygon.hpp>
#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/passes/profile/TraceProfile.h"
#include "cfiles/strategies/planar/PartBeside.h"
#include "cfiles/strategies/planar/PolygonGrid.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TRACEArcFit.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"

namespace {

constexpr double kHair = 1e-5;
constexpr int kCornerSlices = 12;  // so that a ball enters a slope between two of them by less than 0.002 of its radius
constexpr std::size_t kMostSlices = 40;
constexpr double kSpared = 0.2;  // of the tolerance: by so much the tool may enter

// What the triangles of a round wall may stray from it.
double FacetTolerance() { return bs_GetTolerance(Tolerance::General); }

// By so much a wall that the tool only follows may be nearer.
double FollowingSlack() { return 0.8 * FacetTolerance(); }

// Above the tip.
double FullHeightOf(const MillToolRecord &tool) {
  // A tool that gets no wider above its corner has its full width at the corner radius. For a
  // plain flat one that is 0, and a single slice is enough. The others are followed up to just
  // past the flutes.
  const bool widens = tool.taperAngle > 0 || MTOOL_ShankRadius(tool) > tool.topRadius + kPointTolerance ||
                      !MTOOL_IsParametricKind(tool.shape);
  return widens ? tool.fluteLength + kHair : tool.cornerRadius;
}

// AppendSlices lets a higher slice replace a lower one, which counts on a tool that gets no
// narrower upwards. Lollipop and dovetail cutters do so behind their head.
bool CanBeJudged(const MillToolRecord &tool) {
  double radius = 0;
  return tool.shape != MillToolShape::Lollipop && tool.shape != MillToolShape::Dovetail &&
         MTOOL_CutRadiusAtHeight(tool, 0, radius) == Status::Ok;
}

// The union of convex figures, seen from above.
class Cover {
 public:
  // The diagonal of the box spans kPolygonGrid units and the origin is its middle, so what lies in
  // the box rounds to whole numbers of at most half that size.
  explicit Cover(const BoundingBox &box)
      : origin(InXY(bbox_Centre(box))), unit(std::max(LengthXY(bbox_Size(box)), kPointTolerance) / kPolygonGrid) {}

  void Add(const std::vector<Vec3> &corners) {
    std::vector<Point> points;
    for (const Vec3 &corner : corners) {
      const Vec3 place = (corner - origin) / unit;
      points.emplace_back(static_cast<int>(std::lround(place.x)), static_cast<int>(std::lround(place.y)));
    }
    if (points.size() > 2) area.insert(Polygon(points.begin(), points.end()));
  }

  // A region. Cracks between the triangles are left out.
  void TakeOutlines(double tolerance, TraceList &outlines, double &size) const {
    std::vector<boost::polygon::polygon_with_holes_data<int>> parts;
    area.get(parts);
    for (const auto &part : parts) {
      size += boost::polygon::area(part) * unit * unit;
      Append(part.begin(), part.end(), Orientation::CounterClockwise, tolerance, outlines);
      for (auto hole = part.begin_holes(); hole != part.end_holes(); ++hole) {
        Append(hole->begin(), hole->end(), Orientation::Clockwise, tolerance, outlines);
      }
    }
  }

 private:
  using Point = boost::polygon::point_data<int>;
  using Polygon = boost::polygon::polygon_data<int>;

  template <class Iterator>
  void Append(Iterator first, Iterator last, Orientation wanted, double tolerance, TraceList &outlines) const {
    // A border whose area is below the square of the tolerance is dropped, at 0.1 anything under
    // 0.01. The others get arcs fitted again, since triangles leave only chords of a round wall.
    std::vector<Vec3> points;
    for (; first != last; ++first) points.push_back(origin + Vec3{first->x() * unit, first->y() * unit, 0});
    if (points.size() < 3) return;
    if (points.front() != points.back()) points.push_back(points.front());
    Owned<Trace> outline = trace_MakePolyline(points);
    double size = 0;
    trace_Simplify(tolerance / 8, *outline);
    if (trace_GetArea(*outline, size) != Status::Ok || std::abs(size) < Square(tolerance)) return;
    if (trace_GetOrientation(*outline) != wanted) ring_Reverse(*outline);
    TRACEArcFit_FitTrace({std::max(tolerance / 8, FacetTolerance() / 2)}, *outline);
    trace_AppendToList(std::move(outline), outlines);
  }

  const Vec3 origin;
  const double unit;
  boost::polygon::polygon_set_data<int> area;
};

// Borders are counted whatever their orientation: a point in a hole lies in two and so outside,
// one on an island in that hole lies in three and so inside.
bool IsInside(const Vec3 &point, const TraceList &region) {
  const auto isAround = [&](const TraceListNode &border) {
    return trace_ClassifyPoint(point, *border.trace) == Containment::Inside;
  };
  return std::ranges::count_if(region, isAround) % 2 == 1;
}

bool IsClosedList(const TraceList &traces) {
  return std::ranges::all_of(traces, [](const TraceListNode &node) { return trace_IsClosedXY(*node.trace); });
}

}  // namespace

HigherPart::HigherPart(PlanarRun &planarRun, bool counts)
    : run(planarRun), tolerance(planarRun.tolerance), fullHeight(FullHeightOf(planarRun.job.tool)) {
  // Returning here leaves both piles empty with a top of -DBL_MAX, so no slice is made and nothing
  // is in the way.
  if (!counts || !CanBeJudged(run.job.tool)) return;
  const auto add = [](const Triangle &corners, Pile &pile) {
    const bool isUpright = !(tri_TwiceAreaXY(corners[0], corners[1], corners[2]) > 0);
    (isUpright ? pile.upright : pile.triangles).push_back(corners);
    const BoundingBox box = tri_Box(corners);
    pile.top = std::max(pile.top, box.max.z);
    pile.bottom = std::min(pile.bottom, box.min.z);
  };
  for (const Triangle &corners : run.apart) add(corners, apart);
  const Owned<Geom> part = path25_PartAbove(std::min(trace_GetListBoundingBox(run.curves).min.z, run.partFrom), run);
  if (!part) return;
  for (const MeshTriangle &triangle : part->meshes.front()->triangles) {
    if (triangle.IsLive()) add(mesh_GetTriangleCorners(triangle), all);
  }
}

BoundingBox HigherPart::Box() const {
  BoundingBox box;
  for (const Pile *pile : {&all, &apart}) {
    for (const Triangle &corners : pile->triangles) box = bbox_Union(box, tri_Box(corners));
  }
  return box;
}

// Once the full height of the tool lies no higher than the curve, going deeper brings nothing
// wider up against the part. With a full height of 3 and a curve at -2, a level at -4 may still
// grow, one at -5 not. What stands apart may be met at any depth.
bool HigherPart::MayGrow(const Place &place) const {
  return !apart.triangles.empty() ||
         (all.StandsAbove(JustAbove(place.curveTop)) && place.levelZ + fullHeight > place.curveTop);
}

// Just below a change the part reaches farthest for how wide the tool is there.
std::vector<double> HigherPart::HeightsOfChange(double from, double to, double levelZ, const Pile &pile) const {
  std::set<double> heights{from};
  for (const Triangle &corners : pile.triangles) {
    for (const Vec3 &corner : corners) {
      if (corner.z - kHair > from && corner.z - kHair < to) heights.insert(corner.z - kHair);
    }
  }
  if (pile.StandsAbove(to)) heights.insert(to);
  // A rounded corner widens where no corner of a triangle tells of it, hence these heights in
  // between. From 0 to a corner top of 6 they are 0.5, 1 and so on up to 5.5.
  const double cornerTop = std::min(levelZ + run.job.tool.cornerRadius, to);
  for (int i = 1; i < kCornerSlices && cornerTop > from; ++i) {
    heights.insert(from + (cornerTop - from) * i / kCornerSlices);
  }
  if (heights.size() <= kMostSlices) return {heights.begin(), heights.end()};
  std::vector<double> evenly;
  for (std::size_t i = 0; i <= kMostSlices; ++i) evenly.push_back(std::lerp(from, to, double(i) / kMostSlices));
  return evenly;
}

const HigherPart::Shadow &HigherPart::ShadowAbove(double height, Pile &pile) const {
  // Entries of a map don't move when others are added, so slices may keep pointers to a shadow and
  // Grow may use its address as a key.
  const auto [found, isNew] = pile.shadows.try_emplace(height);
  if (!isNew) return found->second;
  Cover cover(Box());
  for (const Triangle &corners : pile.triangles) cover.Add(tri_Above(height, corners));
  Shadow &shadow = found->second;
  cover.TakeOutlines(tolerance, shadow.outlines, shadow.area);
  shadow.index = CurveIndex(shadow.outlines);
  return shadow;
}

ClosedGround &HigherPart::GroundAbove(double height, Pile &pile) const {
  const auto found = pile.grounds.find(height);
  if (found != pile.grounds.end()) return found->second;
  std::vector<Triangle> above;
  for (const std::vector<Triangle> *triangles : {&pile.triangles, &pile.upright}) {
    for (const Triangle &corners : *triangles) {
      const std::vector<Vec3> rest = tri_Above(height, corners);
      // The rest of a triangle is convex, so a fan from its first corner covers it: four corners
      // give 0 1 2 and 0 2 3.
      for (std::size_t i = 2; i < rest.size(); ++i) above.push_back({rest[0], rest[i - 1], rest[i]});
    }
  }
  return pile.grounds.try_emplace(height, above, run).first->second;
}

bool HigherPart::AppendContour(const Place &place, Pile &pile, std::vector<Slice> &slices) const {
  // What is lower than the tip is in no one's way, so one map serves all levels.
  const double from = &pile == &apart ? pile.bottom - tolerance : JustAbove(place.curveTop);
  // As with slices, some distance must be left to keep.
  const double allowance = place.allowance - kSpared * tolerance;
  // The contour is drawn in by the inset and the distance gets the same added, so the axis keeps
  // to the allowance. The distance is thus at least two slacks, of which IsOnWay takes off one.
  // With a slack of 0.008 and an allowance of -0.002 the inset is 0.018 and the distance 0.016.
  const double inset = std::max(2 * FollowingSlack() - allowance, 0.0);
  const auto [found, isNew] = pile.contours.try_emplace({from, place.levelZ, inset});
  Contour &contour = found->second;
  if (isNew) {
    Shadow &closed = contour.closed;
    const Status status = GroundAbove(from, pile).At(place.levelZ, inset, closed.outlines, contour.byShank);
    contour.isKnown = status == Status::Ok;
    closed.index = CurveIndex(closed.outlines);
  }
  if (!contour.isKnown) return false;
  if (!contour.closed.outlines.empty()) slices.push_back({&contour.closed, allowance + inset, contour.byShank});
  return true;
}

void HigherPart::AppendSlices(double from, const Place &place, Pile &pile, std::vector<Slice> &slices) const {
  if (!pile.StandsAbove(from)) return;
  const double to = std::max(from, place.levelZ + fullHeight);
  const bool widens = to > from, hasContours = !place.inHole && MTOOL_IsParametricKind(run.job.tool.shape);
  if (widens && hasContours && AppendContour(place, pile, slices)) return;
  if (appsup_IsAbortRequested()) return;  // the next poll ends the work
  const std::size_t first = slices.size();
  const std::vector<double> heights = HeightsOfChange(from, to, place.levelZ, pile);
  const bool areEven = heights.size() > kMostSlices;
  for (std::size_t i = 0; i < heights.size(); ++i) {
    const Shadow &shadow = ShadowAbove(heights[i], pile);
    // Over an upright wall only the highest slice counts.
    if (slices.size() > first && slices.back().shadow->area - shadow.area <= Square(tolerance)) slices.pop_back();
    if (shadow.outlines.empty()) continue;
    // Between even heights the part may change unseen. Each shadow is therefore paired with the
    // height of the next one: the part at the bottom of a step, where it reaches farthest, against
    // the tool at the top, where it is widest.
    const double height = heights[areEven ? std::min(i + 1, heights.size() - 1) : i] - place.levelZ;
    double radius = 0;
    if (MTOOL_CutRadiusAtHeight(run.job.tool, height, radius) != Status::Ok) continue;
    slices.push_back(
        {&shadow, radius + place.allowance - kSpared * tolerance, MTOOL_IsShankWidest(run.job.tool, height)});
  }
}

const std::vector<HigherPart::Slice> &HigherPart::SlicesFor(const Place &place) {
  const auto [found, isNew] = slicesByPlace.try_emplace(place);
  std::vector<Slice> &slices = found->second;
  if (!isNew) return slices;
  Place atWall = place;
  // The facets of a wall would hold off a tool that follows it, so at least the slack comes off: a
  // hair of 0.002 with a slack of 0.008 takes off 0.008. What stands apart still gets the full
  // allowance.
  if (place.hair > 0) atWall.allowance -= std::max(place.hair, FollowingSlack());
  AppendSlices(JustAbove(std::max(place.curveTop, place.levelZ)), atWall, all, slices);
  AppendSlices(JustAbove(place.levelZ), place, apart, slices);
  return slices;
}

bool HigherPart::IsOnWay(const Slice &slice, const TraceList &traces) const {
  const TraceList &outlines = slice.shadow->outlines;
  const double distance = slice.distance - FollowingSlack();
  const auto isHit = [&](const TraceListNode &node) {
    // A trace that comes near no border lies wholly inside or wholly outside, so its first point
    // decides for the rest.
    return slice.shadow->index.IsNearer(*node.trace, distance) || IsInside(trace_FirstPosition(*node.trace), outlines);
  };
  return std::ranges::any_of(traces, isHit);
}

bool HigherPart::IsNear(const Slice &slice, const TraceList &traces) const {
  const auto isWithin = [&](const TraceListNode &outline) {
    return IsInside(trace_FirstPosition(*outline.trace), traces);
  };
  // A region may also go all round an outline without its own border coming near. Open passes
  // enclose nothing, so they skip that test.
  return IsOnWay(slice, traces) || (IsClosedList(traces) && std::ranges::any_of(slice.shadow->outlines, isWithin));
}

Status HigherPart::Grow(const Slice &slice, const TraceList *&ground) {
  // Noted before the look-up, so that ground taken from the map reports the shank too.
  run.heldOffByShank = run.heldOffByShank || slice.byShank;
  const auto [found, isNew] = grown.try_emplace({slice.shadow, slice.distance});
  ground = &found->second;
  if (!isNew) return Status::Ok;
  TraceList made;
  QX_TRY(traceoffset_OffsetRegion(-slice.distance, tolerance / 2, trace_TracesOf(slice.shadow->outlines), {}, made));
  traceoffset_SetClass(kPointClass1, made);
  found->second = std::move(made);
  return Status::Ok;
}

bool HigherPart::IsInTheWay(const Place &place, const TraceList &traces) {
  return std::ranges::any_of(SlicesFor(place), [&](const Slice &slice) { return IsNear(slice, traces); });
}

bool HigherPart::IsInTheWay(const Place &place, const Trace &trace) {
  TraceList traces;
  trace_AppendToList(trace_Copy(trace), traces);
  return IsInTheWay(place, traces);
}

bool HigherPart::IsApartOnWay(const Place &place, const TraceList &passes) {
  std::vector<Slice> slices;
  // Made anew at each call, as SlicesFor would mix in the other pile; shadows and contours still
  // come from their maps. Passes that merely go round something aren't on its way.
  AppendSlices(JustAbove(place.levelZ), place, apart, slices);
  return std::ranges::any_of(slices, [&](const Slice &slice) { return IsOnWay(slice, passes); });
}

double HigherPart::RoomAround(const Vec3 &axis, double cleared, const Place &place, double wanted) {
  double room = wanted;
  for (const Slice &slice : SlicesFor(place)) {
    const Shadow &shadow = *slice.shadow;
    const double nearest = IsInside(axis, shadow.outlines) ? 0 : shadow.index.NearestTo(axis).distance;
    // With the part 10 away and a distance of 6, the axis has 4 to go; with 12 cleared it has 6.
    // Inside an outline and with nothing cleared it gets -6.
    const double free = std::max(nearest, cleared) - slice.distance;
    if (free >= room) continue;
    room = free;
    run.heldOffByShank = run.heldOffByShank || slice.byShank;
  }
  return room;
}

Status HigherPart::KeepOff(const Place &place, TraceList &region) {
  for (const Slice &slice : SlicesFor(place)) {
    // Each slice meets what the earlier ones have left, and one that isn't near is skipped before
    // any offset is made.
    if (region.empty() || !IsNear(slice, region)) continue;
    const TraceList *ground = nullptr;
    TraceList kept;
    QX_TRY(Grow(slice, ground));
    QX_TRY(traceoffset_SubtractKeepingSlots(tolerance / 2, region, *ground, kept));
    region = std::move(kept);
  }
  return Status::Ok;
}

Status HigherPart::CutOut(const Place &place, TraceList &passes) {
  for (const Slice &slice : SlicesFor(place)) {
    if (passes.empty() || !IsNear(slice, passes)) continue;
    const TraceList *ground = nullptr;
    QX_TRY(Grow(slice, ground));
    // A piece is judged by its middle, since its ends may lie right on the border of the ground.
    TraceProfile_KeepPieces(
        *ground, [&](const Vec3 &middle) { return !IsInside(middle, *ground); }, passes);
  }
  return Status::Ok;
}
