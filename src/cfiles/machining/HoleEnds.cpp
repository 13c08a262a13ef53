#include "cfiles/machining/HoleEnds.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/curves/cvX.h"
#include "cfiles/mesh/MetalBelow.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

constexpr int kDirections = 16;
// A wall that runs round a hole within this many of its radii is the wall of a groove in the hole.
constexpr double kGrooveReach = 1.5;

double HeightTolerance() { return bs_GetTolerance(Tolerance::General); }
// How far behind a wall, or above a floor, the part is looked at. The chords of a mesh and fitted circles don't reach
// so far, even where they are off the axis.
double Margin() { return 3 * HeightTolerance() + holeends_AxisTolerance(); }

// One of the directions round an axis. None of them is a direction in which meshes usually have their edges.
Vec3 InDirection(int i) {
  const double angle = kTwoPi * (i + 0.3) / kDirections;
  return {std::cos(angle), std::sin(angle), 0};
}

struct Face {
  Triangle corners;
  Vec3 normal;
};

struct Axis {
  std::vector<int> ends;  // from the top
  BoundingBox reach;
  std::vector<Face> faces;  // of the part, within reach
};

struct Overhead {
  bool isInside = false;  // the part
  bool isRoofed = false;  // by something below the given top
};

// Looks up from a place. Faces overhead that look up count against those that look down. This tells inside from outside
// even where bodies overlap, or all faces are the wrong way round.
Overhead LookUp(const std::vector<Face> &faces, const Vec3 &place, double top) {
  int turns = 0;
  bool isRoofed = false;
  for (const auto &[corners, normal] : faces) {
    if (!tri_ContainsPointXY(place, corners)) continue;
    const std::optional<Vec3> over = tri_PlaneHeightAt(place, corners[0], normal);
    if (!over || over->z <= place.z) continue;
    turns += normal.z > 0 ? 1 : -1;
    isRoofed |= over->z < top;
  }
  return {turns != 0, isRoofed};
}

// Whether a level way leads through the face.
bool IsOnWay(const Face &face, const Vec3 &from, const Vec3 &to) {
  std::vector<Vec3> cut;  // by the level
  for (int i = 0; i < 3; ++i) {
    const Vec3 &a = face.corners[i], &b = face.corners[(i + 1) % 3];
    if ((a.z > from.z) != (b.z > from.z)) cut.push_back(Lerp(a, b, (from.z - a.z) / (b.z - a.z)));
  }
  return !cut.empty() && cvgeom_IntersectSegments2D(from, to, cut[0], cut[1]).kind == SegmentRelation::Cross;
}

// A hole that is followed down from end to end, with the radii that it has had so far.
struct Descent {
  double top, narrowest, widest;

  explicit Descent(const HoleEnd &end) : top(end.centre.z), narrowest(end.radius), widest(end.radius) {}
  void Pass(const HoleEnd &end) {
    narrowest = std::min(narrowest, end.radius);
    widest = std::max(widest, end.radius);
  }

  // Whether the hole is out of the part just above an end, as between the arms of a fork: there the part isn't beside
  // the hole, but only higher up.
  bool IsOutAbove(const HoleEnd &end, const std::vector<Face> &faces) const {
    int open = 0;
    for (int i = 0; i < kDirections; ++i) {
      const auto placeAt = [&](double radius) { return end.centre + InDirection(i) * radius + kAxisZ * Margin(); };
      const Vec3 side = placeAt(narrowest + Margin()), far = placeAt(kGrooveReach * widest + Margin());
      const Overhead above = LookUp(faces, side, top);
      if (above.isInside) continue;
      const bool isRoofed = above.isRoofed || LookUp(faces, placeAt(widest + Margin()), top).isRoofed;
      const auto isWall = [&](const Face &face) { return IsOnWay(face, side, far); };
      open += isRoofed && std::ranges::none_of(faces, isWall);
    }
    return open >= kDirections / 4;
  }
};

std::vector<Axis> FindAxes(const std::vector<HoleEnd> &ends) {
  std::vector<Axis> axes;
  PointHash places(holeends_AxisTolerance(), PointMatch::DistanceXY);
  for (int i = 0; i < std::ssize(ends); ++i) {
    const std::size_t place = places.FindOrAdd(ends[i].centre);
    if (place == axes.size()) axes.emplace_back();
    axes[place].ends.push_back(i);
  }
  for (Axis &axis : axes) {
    std::ranges::stable_sort(axis.ends, std::greater(), [&](int i) { return ends[i].centre.z; });
    if (axis.ends.size() < 2) continue;
    for (const int i : axis.ends) {
      BoundingBox around{ends[i].centre, ends[i].centre};
      bbox_ExpandBy(around, kGrooveReach * ends[i].radius + 2 * Margin());
      axis.reach = bbox_Union(axis.reach, around);
    }
  }
  return axes;
}

void GatherFaces(const Geom &part, std::vector<Axis> &axes) {
  std::vector<BoundingBox> boxes;
  for (const Axis &axis : axes) boxes.push_back(axis.reach);
  const BoxIndex index(boxes);
  for (const Owned<Mesh> &mesh : part.meshes) {
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (!triangle.IsLive()) continue;
      const Triangle corners = mesh_GetTriangleCorners(triangle);
      index.ForEachOverlap(tri_Box(corners), [&](int i) { axes[i].faces.push_back({corners, triangle.normal}); });
    }
  }
}

void KeepUpper(const Geom *part, const HoleCut &cut, std::vector<HoleEnd> &ends) {
  std::vector<HoleEnd> wide = ends;  // as they are cut
  for (HoleEnd &end : wide) end.radius = std::max(end.radius, cut.width / 2);
  std::vector<Axis> axes = FindAxes(wide);
  if (axes.size() == ends.size()) return;
  if (part) GatherFaces(*part, axes);
  std::vector<bool> isLower(ends.size());
  for (const Axis &axis : axes) {
    Descent hole(wide[axis.ends[0]]);
    for (const int i : axis.ends) {
      const HoleEnd &end = wide[i];
      hole.Pass(end);
      if (end.centre.z > hole.top - HeightTolerance()) continue;
      isLower[i] = end.centre.z > hole.top - cut.depth + HeightTolerance() || !hole.IsOutAbove(end, axis.faces);
      if (!isLower[i]) hole = Descent(end);
    }
  }
  std::size_t i = 0;
  std::erase_if(ends, [&](const HoleEnd &) { return isLower[i++]; });
}

// What a circle is.

// The part over one place on the level of a circle.
struct Column {
  Vec3 place;
  int turnsAbove = 0, turnsBelow = 0;  // of the faces over what lies just above the level, and just below it
  bool isCovered = false;

  void Meet(const Triangle &corners, const Vec3 &normal) {
    if (!tri_ContainsPointXY(place, corners)) return;
    const std::optional<Vec3> face = tri_PlaneHeightAt(place, corners[0], normal);
    if (!face || face->z <= place.z - Margin()) return;
    const int turn = normal.z > 0 ? 1 : -1;
    turnsBelow += turn;
    if (face->z <= place.z + Margin()) return;
    turnsAbove += turn;
    isCovered = true;
  }
};

// The rings round a circle's centre on which the part is looked at. The last two lie within the width of the cut: a
// hollow boss may stand wholly inside it.
enum ProbeRing { kMiddle, kInside, kOutside, kInCut, kDeepInCut, kRings };

double RadiusOf(ProbeRing ring, double circle, double cut) {
  constexpr double kChords = 0.04;  // so far coarse meshes reach into it
  constexpr double kDeep = 0.7;
  const auto inside = [](double radius) { return std::max((1 - kChords) * radius - Margin(), 0.0); };
  switch (ring) {
    case kInside: return inside(circle);
    case kOutside: return circle + Margin() / 2;
    case kInCut: return inside(cut);
    case kDeepInCut: return inside(kDeep * cut);
    default: return Margin();
  }
}

// What most places of a ring have in common.
struct Surroundings {
  bool isSolidAbove, isSolidBelow, isCovered;
  bool isTouched;  // by what covers a part of it

  explicit Surroundings(std::span<const Column> ring) {
    const auto most = [&](auto &&holds) { return std::ranges::count_if(ring, holds) > kDirections / 2; };
    isSolidAbove = most([](const Column &column) { return column.turnsAbove != 0; });
    isSolidBelow = most([](const Column &column) { return column.turnsBelow != 0; });
    isCovered = most(&Column::isCovered);
    isTouched = std::ranges::count_if(ring, &Column::isCovered) >= kDirections / 8;
  }
  bool IsSolid() const { return isSolidAbove && isSolidBelow; }
};

enum class Beginning { Hole, OwnFloor, UnderPart };

constexpr double kNarrowShare = 0.7;    // tap drills are wider than that, holes under counterbores narrower
constexpr double kSpottedShare = 0.88;  // of the width of a thread: most tap drills are narrower

Beginning Judge(std::span<const Column> columns, double circle, double width) {
  const auto ring = [&](ProbeRing which) { return Surroundings(columns.subspan(which * kDirections, kDirections)); };
  const Surroundings middle = ring(kMiddle), inside = ring(kInside), outside = ring(kOutside);
  if (middle.IsSolid() && inside.IsSolid() && outside.IsSolid()) return Beginning::Hole;
  if (middle.isCovered) return Beginning::UnderPart;
  const bool isOpen = !inside.isSolidAbove && !outside.isSolidAbove;
  const bool givesPlace = !inside.isSolidAbove && inside.isSolidBelow && width < kNarrowShare * 2 * circle;
  if (!isOpen && !givesPlace) return Beginning::OwnFloor;
  return ring(kInCut).isTouched || ring(kDeepInCut).isTouched ? Beginning::UnderPart : Beginning::Hole;
}

std::vector<Column> ColumnsAround(const HoleEnd &end, const HoleCut &cut) {
  std::vector<Column> columns;
  for (int ring = 0; ring < kRings; ++ring) {
    const double radius = RadiusOf(static_cast<ProbeRing>(ring), end.radius, cut.width / 2);
    const Vec3 middle = end.centre + kAxisZ * (ring < kInCut ? 0 : std::max(-cut.wideDepth, 0.0));
    for (int i = 0; i < kDirections; ++i) columns.push_back({middle + InDirection(i) * radius});
  }
  return columns;
}

std::vector<std::vector<Column>> LookAround(const std::vector<HoleEnd> &ends, const HoleCut &cut, const Geom &part) {
  std::vector<std::vector<Column>> columns;
  std::vector<BoundingBox> boxes;
  for (const HoleEnd &end : ends) {
    columns.push_back(ColumnsAround(end, cut));
    BoundingBox &box = boxes.emplace_back();
    if (!end.isCircle) continue;
    bbox_AddPoint(box, end.centre);
    bbox_ExpandBy(box, std::max(end.radius, cut.width / 2) + Margin());
  }
  mesh_ForEachFaceOver(part, boxes, [&](int i, const Triangle &face, const Vec3 &normal) {
    const BoundingBox box = tri_Box(face);
    for (Column &column : columns[i]) {
      if (bbox_ContainsPoint2D(column.place, box)) column.Meet(face, normal);
    }
  });
  return columns;
}

std::vector<Beginning> JudgeAll(const Geom &part, const HoleCut &cut, const std::vector<HoleEnd> &ends) {
  const std::vector<std::vector<Column>> columns = LookAround(ends, cut, part);
  std::vector<Beginning> found;
  for (std::size_t i = 0; i < ends.size(); ++i) {
    found.push_back(ends[i].isCircle ? Judge(columns[i], ends[i].radius, cut.width) : Beginning::Hole);
  }
  return found;
}

// The places of the ends. If one of several curves at a place begins a hole, the others don't matter.
class HolePlaces {
 public:
  void Add(const Vec3 &centre, Beginning beginning) {
    const std::size_t place = places.FindOrAdd(centre);
    beginnings.resize(places.size(), beginning);
    beginnings[place] = std::min(beginnings[place], beginning);
  }
  Beginning At(const Vec3 &centre) const { return beginnings[places.Find(centre)]; }
  std::vector<Vec3> Holes() const {
    std::vector<Vec3> holes;
    for (int i = 0; i < places.size(); ++i) {
      if (beginnings[i] == Beginning::Hole) holes.push_back(places[i]);
    }
    return holes;
  }
  int Count(Beginning beginning) const { return static_cast<int>(std::ranges::count(beginnings, beginning)); }
  bool HasOnly(Beginning beginning) const { return Count(beginning) == places.size(); }

  // Counts the holes that begin at the bottom of the part, and so would go into the table.
  int CountAtBottomOf(const BoundingBox &part) const {
    int count = 0;
    for (int i = 0; i < places.size(); ++i) {
      const Vec3 &place = places[i];
      const bool isAtBottom = place.z <= part.min.z + HeightTolerance() && bbox_ContainsPoint2D(place, part);
      count += isAtBottom && beginnings[i] == Beginning::Hole;
    }
    return bbox_Size(part).z > HeightTolerance() ? count : 0;
  }

 private:
  PointHash places{holeends_AxisTolerance(), PointMatch::Distance};
  std::vector<Beginning> beginnings;
};

void TellOf(const HolePlaces &places, const BoundingBox &part) {
  const int underPart = places.Count(Beginning::UnderPart);
  if (places.HasOnly(Beginning::UnderPart)) {
    remarks_AddDoubt(
        "The part covers all selected holes: %1.  The tool goes through the part.  Select holes that are open from "
        "above over the whole width of the cut.",
        underPart);
  } else if (underPart > 0) {
    remarks_Add({0, "Holes that are left out, because the part covers them: %1.", {std::to_string(underPart)}});
  }
  remarks_AddDoubt(
      "Holes that begin at their own floor or lower end: %1.  The tool goes deeper from there.  Select the curve at "
      "the upper end of the hole, or the curve of its chamfer.",
      places.Count(Beginning::OwnFloor));
  remarks_AddDoubt(
      "Holes that begin at the bottom of the part: %1.  The tool goes into whatever is under the part.  Select the "
      "curves at the upper ends of the holes.",
      places.CountAtBottomOf(part));
}

// Whether the holes seem to be spotted only: the typed depth is less than the point is long.
bool SpotsWithTip(const HoleCut &cut) { return cut.addsToolTip && cut.wideDepth < cut.depth - cut.wideDepth; }

// The radii at which the tool must not meet the part, as it would meet the boss round a narrower hole. If holes are
// only to be spotted, a drill as wide as their thread would remove the metal for the thread. To see that, the part is
// also looked at farther out.
std::vector<double> LookedRadii(const HoleCut &cut) {
  const double radius = cut.width / 2, withinEdge = bs_IsMetric() ? 1 : 0.04;
  std::vector radii{std::max(std::min(kNarrowShare * radius, radius - withinEdge), Margin())};
  if (SpotsWithTip(cut)) radii.push_back(std::max(kSpottedShare * radius, Margin()));
  return radii;
}

// Counts the holes in which the tool meets metal of the part, its tip aside. A hole doesn't count if the part is solid
// right below its curve: such a part just doesn't show the hole.
int CountWithMetal(const Geom &part, const HoleCut &cut, const std::vector<Vec3> &holes) {
  const std::vector<double> radii = LookedRadii(cut);
  std::vector<SinkingCircle> circles;
  for (const Vec3 &hole : holes) {
    circles.push_back({hole, 2 * Margin(), Margin()});
    for (const double radius : radii) circles.push_back({hole, cut.wideDepth, radius});
  }
  const std::vector<double> metal = mesh_MetalBelow(part, circles);
  const auto isWorthIt = [](double length) { return length > holeends_WorthAQuestion(); };
  int count = 0;
  for (auto at = metal.begin(); at != metal.end(); at += 1 + std::ssize(radii)) {
    count += *at < Margin() && std::any_of(at + 1, at + 1 + std::ssize(radii), isWorthIt);
  }
  return count;
}

const char *TextOfCutsIntoPart(const HoleCut &cut) {
  if (cut.onlyMarks) {
    return "Holes that are less deep or narrower in the part than the tool makes them: %1.  The tool would cut into "
           "the part.  Type how deep the tool should mark the holes.";
  }
  return cut.addsToolTip
             ? "Holes that are less deep or narrower in the part than the tool makes them: %1.  The tool would cut "
               "into the part.  Type the depth of the holes, and check the diameter.  To spot the holes, switch off "
               "\"Add Tool tip to Drill Depth\", and switch it on again to drill them."
             : "Holes that are less deep or narrower in the part than the tool makes them: %1.  The tool would cut "
               "into the part.  Type the depth of the holes, and check the diameter.";
}

void DoubtDepths(const Geom &part, const HoleCut &cut, const std::vector<Vec3> &holes) {
  if (cut.wideDepth > holeends_WorthAQuestion())
    remarks_AddDoubt(TextOfCutsIntoPart(cut), CountWithMetal(part, cut, holes));
}

void LeaveOutCovered(const Geom &part, const HoleCut &cut, std::vector<HoleEnd> &ends) {
  HolePlaces places;
  const std::vector<Beginning> beginnings = JudgeAll(part, cut, ends);
  for (std::size_t i = 0; i < ends.size(); ++i) places.Add(ends[i].centre, beginnings[i]);
  TellOf(places, part.box);
  if (places.HasOnly(Beginning::UnderPart)) return;
  DoubtDepths(part, cut, places.Holes());
  std::erase_if(ends, [&](const HoleEnd &end) { return places.At(end.centre) == Beginning::UnderPart; });
}

// A drawing only tells how wide the holes are.

// Asks about holes that seem only to be spotted or marked, but would become much wider than they are drawn. True if
// there are any.
bool DoubtSpots(const HoleCut &cut, const std::vector<HoleEnd> &ends) {
  if (!(SpotsWithTip(cut) || cut.onlyMarks)) return false;
  const double narrow = (cut.onlyMarks ? kNarrowShare : kSpottedShare) * cut.width;
  const auto isNarrow = [&](int i) { return ends[i].isCircle && 2 * ends[i].radius < narrow; };
  const auto areNarrow = [&](const Axis &axis) { return std::ranges::all_of(axis.ends, isNarrow); };
  const auto count = std::ranges::count_if(FindAxes(ends), areNarrow);
  remarks_AddDoubt(cut.onlyMarks
                       ? "Holes that are drawn much narrower than the tool makes them: %1.  Type how deep the tool "
                         "should mark the holes."
                       : "Holes that are drawn much narrower than the tool makes them: %1.  To spot the holes, switch "
                         "off \"Add Tool tip to Drill Depth\", and switch it on again to drill them.",
                   count);
  return count > 0;
}

// The most by which the widths of two holes may differ if one tool serves both.
double MostApartOfOneSize(double width) {
  constexpr double kShare = 0.05;
  return std::max(kShare * width, bs_IsMetric() ? 0.25 : 0.01) + kPointTolerance;
}

// Asks about holes that are narrower than the cut if others have its width: it seems that holes of all sizes were
// selected for a tool that suits one size.
void DoubtSizes(const HoleCut &cut, std::vector<HoleEnd> ends) {
  std::erase_if(ends, [](const HoleEnd &end) { return !end.isCircle; });
  const double apart = MostApartOfOneSize(cut.width);
  const auto missing = [&](int i) { return cut.width - 2 * ends[i].radius; };
  int narrower = 0;
  bool haveWidth = false;
  for (const Axis &axis : FindAxes(ends)) {
    narrower += std::ranges::all_of(axis.ends, [&](int i) { return missing(i) > apart; });
    haveWidth |= std::ranges::any_of(axis.ends, [&](int i) { return std::abs(missing(i)) <= apart; });
  }
  if (!haveWidth || narrower == 0) return;
  remarks_AddDoubt({0,
                    "Holes that are drawn narrower than %1, and would become that wide: %2.  \"Select Holes\" can "
                    "select only the holes between two radii.",
                    {text_Format("%.4g", cut.width), std::to_string(narrower)}});
}

// Asks about holes that would become wider than they are drawn. `upper` are the selected ends at which a hole begins.
void DoubtWidths(const HoleCut &cut, const std::vector<HoleEnd> &upper, const std::vector<HoleEnd> &selected) {
  if (cut.wideDepth <= holeends_WorthAQuestion() || DoubtSpots(cut, upper)) return;
  if (!cut.thread) DoubtSizes(cut, selected);
}

void DoubtOffAxis(const std::vector<HoleEnd> &ends) {
  remarks_AddDoubt(
      "Closed curves that are neither level nor round: %1.  Their middle may be beside the axis of the hole.  Select "
      "the circle at the upper end of the hole.",
      std::ranges::count_if(ends, &HoleEnd::isOffAxis));
}

// Threads.

// Whether a thread would go deep into the wall. Holes are drawn as wide as the core of their thread or as the whole
// thread, and pipe taps differ from these by up to 2.16 pitches.
bool IsFarOff(const HoleThread &thread, double cutWidth, double drawnWidth) {
  constexpr double kMostPitches = 2.2;
  const double intoWall = thread.isExternal ? drawnWidth - cutWidth : cutWidth - drawnWidth;
  return intoWall > kMostPitches * thread.pitch + HeightTolerance();
}

void DoubtThread(const HoleThread &thread, double width, const std::vector<HoleEnd> &ends) {
  std::vector<double> farOff;
  for (const HoleEnd &end : ends) {
    if (end.isCircle && IsFarOff(thread, width, 2 * end.radius)) farOff.push_back(2 * end.radius);
  }
  if (farOff.empty()) return;
  const auto [narrowest, widest] = std::ranges::minmax(farOff);
  remarks_AddDoubt({0,
                    thread.isExternal ? "The diameter of the thread is %1, and the widest selected boss has a diameter "
                                        "of %2.  The tool would go deep into the boss."
                                      : "The diameter of the thread is %1, and the narrowest selected hole has a "
                                        "diameter of %2.  The tool would go deep into the wall of the hole.",
                    {text_Format("%.4g", width), text_Format("%.4g", thread.isExternal ? widest : narrowest)}});
}

}  // namespace

double holeends_WorthAQuestion() { return bs_IsMetric() ? 0.5 : 0.02; }

double holeends_AxisTolerance() { return 2 * bs_GetTolerance(Tolerance::General); }

std::vector<Vec3> holeends_FindHoles(const Geom *part, const HoleCut &cut, std::vector<HoleEnd> ends) {
  const std::vector<HoleEnd> selected = ends;
  KeepUpper(part, cut, ends);
  DoubtOffAxis(ends);
  if (part) {
    LeaveOutCovered(*part, cut, ends);
  } else {
    DoubtWidths(cut, ends, selected);
  }
  if (cut.thread) DoubtThread(*cut.thread, cut.width, ends);
  std::vector<Vec3> centres;
  PointHash seen(holeends_AxisTolerance(), PointMatch::Distance);
  for (const HoleEnd &end : ends) {
    const int known = seen.size();
    const bool isDouble = seen.FindOrAdd(end.centre) < known;
    if (!isDouble || !cut.skipsDoubles) centres.push_back(end.centre);
  }
  return centres;
}

void holeends_PutUpperFirst(double reach, std::span<Vec3> holes) {
  PointHash places(reach, PointMatch::DistanceXY);
  std::vector<int> earlier;
  for (Vec3 &hole : holes) {
    places.FindAll(hole, earlier);
    for (const int index : earlier) {
      if (holes[index].z >= hole.z) continue;
      std::swap(holes[index], hole);
      places.Move(index, holes[index]);
    }
    places.Add(hole);
  }
}
