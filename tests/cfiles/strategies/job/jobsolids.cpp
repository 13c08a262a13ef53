/*
 * Turns the words of a `solid` statement into triangle soups. TakeSolids handles the names that
 * stand for several bodies and hands the others to TakeSolid, which picks a builder by the first
 * word. Many shapes go through Loft, which stacks scaled copies of one outline; plates are
 * extruded from nested curves instead. Some builders write a statement themselves and parse it
 * again. Words only views its text, so that string must outlive it.
 */
#include "cfiles/strategies/job/jobsolids.h"

#include "cfiles/contact/dropping.h"
#include "cfiles/nurbs/NlibFacet.h"
#include "cfiles/strategies/job/jobregions.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/regions/TraceRegions.h"

namespace {

constexpr double kFacetSagitta = 0.01;
constexpr int kSphereTriangles = 1500;

// Statements like those of a job. The last two are parallel walls, 2 thick, with a slot 6.7 wide
// between them.
constexpr const char *kHardPart[] = {"box 0 0 -3 64 46 0",
                                     "prism 0 8 circle 12 34 5",
                                     "box 26 26 0 26.3 42 6",
                                     "box 35 38 0 35.3 38.3 7",
                                     "prism 0 5 star 51 33 5 8 3.5",
                                     "prism 0 6 polygon 20 3 36 15 34.8 16.6 18.8 4.6",
                                     "prism 0 6 polygon 14.78 9.96 26.78 18.96 25.58 20.56 13.58 11.56"};

// One level of a loft: the outline scaled about its centroid, at a height. A scale of 0 shrinks it
// to a point, which makes a cap.
struct Section {
  double scale, z;
};

// Joins each level to the next with two triangles for each side of the outline. With a
// counter-clockwise outline and levels from the bottom up, they face outwards. A cap is a fan
// about the centroid, so the whole outline has to be visible from there. Only the figure's first
// loop is used.
Soup Loft(const std::vector<Section> &profile, Words &words) {
  const Owned<Trace> outline = trace_StrokeArcs(kFacetSagitta, *TakeFigure(words).head->trace);
  const Vec3 centre = trace_GetCentroid(*outline);
  const auto at = [&](const Section &section, const Vec3 &point) {
    return centre + InXY(point - centre) * section.scale + kAxisZ * section.z;
  };
  Soup soup;
  for (std::size_t i = 1; i < profile.size(); ++i) {
    const Section &from = profile[i - 1], &to = profile[i];
    for (const TraceElement &side : trace_Elements(*outline)) {
      const Vec3 &a = side.Start(), &b = side.End();
      // Where a level is a point, one of the two triangles would have no area and is left out. A
      // prism on a rectangle thus has 4 + 8 + 4 = 16.
      if (from.scale > 0) soup.push_back({at(from, a), at(from, b), at(to, b)});
      if (to.scale > 0) soup.push_back({at(from, a), at(to, b), at(to, a)});
    }
  }
  return soup;
}

Soup TakeLoft(Words &words) {
  std::vector<Section> profile;
  while (words.AtNumber()) profile.push_back({words.Number(), words.Number()});
  return Loft(profile, words);
}

Soup TakePrism(Words &words) {
  const double bottom = words.Number(), top = words.Number();
  return Loft({{0, bottom}, {1, bottom}, {1, top}, {0, top}}, words);
}

Soup TakePlate(Words &words) {
  const double bottom = words.Number(), top = words.Number();
  // Takes figures up to the end of the statement, so nothing can follow them.
  TraceList figures;
  while (!words.AtEnd()) bslist_AppendList(TakeFigure(words), figures);
  return SoupOf(*ExtrudeCurves(figures, bottom, top, kFacetSagitta / 10));
}

Soup TakeWedge(Words &words) {
  const BoundingBox box = words.Box();
  const double farTop = words.Number();
  Soup soup = BoxSoup(box);
  for (Triangle &corners : soup) {
    for (Vec3 &corner : corners) {
      // Lowers or raises the top edge at the far x end: `wedge 0 0 0 10 5 4 1` slopes from z = 4
      // at x = 0 to z = 1 at x = 10.
      if (corner.x == box.max.x && corner.z == box.max.z) corner.z = farTop;
    }
  }
  return soup;
}

Soup TakeSphere(Words &words) {
  const Vec3 centre = words.Point();
  return Placed(SphereSoup(words.Number(), kSphereTriangles), {centre});
}

// A half disc is lofted upright and then laid along X with its flat side down. `barrel 40 10`
// fills x from 0 to 40, y from -10 to 10 and z from 0 to 10.
Soup TakeBarrel(Words &words) {
  const double length = words.Number(), radius = words.Number();
  const std::string half = text_Format("polygon %g 0 via 0 %g %g 0", radius, radius, -radius);
  Words figure(half);
  const Soup upright = Loft({{0, 0}, {1, 0}, {1, length}, {0, length}}, figure);
  return Placed(upright, {.axes = {kAxisY, kAxisZ, kAxisX}});
}

Soup TakeHills(Words &words) {
  const double size = words.Number(), count = words.Number();
  return HillsSoup(size, static_cast<int>(count), words.AtNumber() ? words.Number() : 0);
}

// It stands on z = 0 about the origin, with a foot that is sharp or a fillet.
Soup RandomBoss(Random &random) {
  const bool isSharp = random.Chance(0.3);
  const double half = random.Real(2, 8), fillet = isSharp ? 0 : random.Real(0.5, 6), top = fillet + random.Real(1, 6);
  const int facets = isSharp ? 1 : random.Int(5, 12);
  // The foot begins at z = -1, so that it reaches into the floor slab and leaves no seam at z = 0.
  std::vector<Section> profile{{0, -1}, {1 + fillet / half, -1}};
  for (int i = 0; i <= facets; ++i) {
    const double angle = kPi / 2 * i / facets;
    // A hollow quarter circle. Scales are relative to `half`, hence the division: with half 4 and
    // fillet 2, the side stands at 6 for z = 0, at about 4.59 for z = 0.59 and at 4 for z = 2.
    profile.push_back({1 + fillet * (1 - std::sin(angle)) / half, fillet * (1 - std::cos(angle))});
  }
  profile.insert(profile.end(), {{1, top}, {0, top}});
  const char *figure = random.Chance() ? "circle 0 0 %g" : "rect -%1$g -%1$g %1$g %1$g";
  const std::string outline = text_Format(figure, half);
  Words words(outline);
  return Loft(profile, words);
}

std::vector<Soup> TakeFloor(Words &words) {
  Random random(static_cast<std::uint64_t>(words.Number()));
  std::vector<Soup> solids{BoxSoup({{-30, -22, -3}, {30, 22, 0}})};
  // The wall stands along the low x edge, 1 to 5 thick and 3 to 9 high.
  if (random.Chance()) solids.push_back(BoxSoup({{-30, -22, -3}, {random.Real(-29, -25), 22, random.Real(3, 9)}}));
  for (int count = random.Int(1, 4); count > 0; --count) {
    const Soup boss = RandomBoss(random);
    solids.push_back(Placed(boss, random.FrameXY(20)));
  }
  return solids;
}

// Three rows of six, each somewhere in its own square.
std::vector<Soup> TakeCounterbores(Words &words) {
  constexpr double kSquare = 14, kWall = 1.2;
  constexpr struct {
    double hole, head;  // radii
  } kScrews[] = {{2.25, 4}, {2.75, 5}, {3.3, 5.5}};
  Random random(static_cast<std::uint64_t>(words.Number()));
  std::string holes = "-8 -4 rect -7 -7 77 35", heads = "-4 0 rect -7 -7 77 35";
  for (int i = 0; i < 18; ++i) {
    const auto &[hole, head] = kScrews[i % 3];
    // How far a head may move from the middle of its square. It stays half of `kWall` from the
    // border, so two neighbours are at least 1.2 apart. A head of radius 4 has a play of 6.4 - 4 =
    // 2.4.
    const double play = (kSquare - kWall) / 2 - head;
    const double x = i % 6 * kSquare + random.Real(-play, play), y = i / 6 * kSquare + random.Real(-play, play);
    holes += text_Format(" circle %g %g %g", x, y, hole);
    heads += text_Format(" circle %g %g %g", x, y, head);
  }
  Words below(holes), above(heads);
  // The plate with the narrow holes ends at z = -4, where the one with the wide heads begins.
  return {TakePlate(below), TakePlate(above)};
}

Soup TakeSolid(Words &words) {
  if (words.Take("box")) return BoxSoup(words.Box());
  if (words.Take("wedge")) return TakeWedge(words);
  if (words.Take("prism")) return TakePrism(words);
  if (words.Take("plate")) return TakePlate(words);
  if (words.Take("loft")) return TakeLoft(words);
  if (words.Take("sphere")) return TakeSphere(words);
  if (words.Take("barrel")) return TakeBarrel(words);
  // Turns x to Y, y to Z and z to X, so `lying prism 0 20 circle 0 0 5` is a rod along X.
  if (words.Take("lying")) return Placed(TakeSolid(words), {.axes = {kAxisY, kAxisZ, kAxisX}});
  if (words.Take("hills")) return TakeHills(words);
  Words::Fail("there is no solid \"" + words.Word() + "\"");
}

}  // namespace

std::vector<Soup> TakeSolids(Words &words) {
  if (words.Take("floor")) return TakeFloor(words);
  if (words.Take("counterbores")) return TakeCounterbores(words);
  if (!words.Take("hard")) return {TakeSolid(words)};
  std::vector<Soup> solids;
  for (const char *statement : kHardPart) {
    Words solid(statement);
    solids.push_back(TakeSolid(solid));
  }
  return solids;
}

// Sorts the loops into a tree by which lies in which, and extrudes that from `bottom` to `top`.
Owned<Geom> ExtrudeCurves(const TraceList &curves, double bottom, double top, double tolerance) {
  constexpr double kSurround = 1;
  TraceList regions;
  NestTree tree;
  Owned<Geom> geom;
  if (trace_PrepareRegions({}, 0, curves, regions) != Status::Ok) Words::Fail("the curves make no regions");
  tracenest_MakeNodes(regions, tree);
  tracenest_BuildTree(tree);
  BoundingBox box = tracenest_GetNodeListBoundingBox(tree);
  bbox_ExpandBy(box, kSurround);
  // Set after the widening, so that the box lies exactly at `bottom`.
  box.min.z = box.max.z = bottom;
  if (geom_CreateExtrudedStock(top, tolerance, tree, box, geom) != Status::Ok) Words::Fail("nothing to extrude");
  return geom;
}
