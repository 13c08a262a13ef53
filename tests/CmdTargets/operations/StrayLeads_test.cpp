/*
 * Checks the messages a user gets when a profiling toolpath, or copies of one, would run into
 * neighbouring shapes. Each trial draws random shapes, makes the operation through a Sheet, and
 * compares the words from TakeMessages with an answer worked out separately. That answer comes
 * from the drawn sizes or from Shape's distances to points sampled along the traced toolpath.
 * Cases too near a limit to be certain are skipped or accepted either way. Counters at the end of
 * each test make sure that enough trials had something to report.
 */
#include "CmdTargets/operations/StrayLeads.h"

#include <cfloat>
#include <regex>

#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/operations/editor/ToolpathEditor.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/toolpath/tracer.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"

namespace {

constexpr double kToolRadius = 2;

// A rectangle or, if isRound, the circle in its box. For a circle the box must be square, as the
// radius is taken from the X size alone. Distances ignore Z.
struct Shape {
  Vec3 low, high;
  bool isRound = false;

  double DistanceTo(const Vec3 &p) const {
    if (isRound) return std::max(DistanceXY(p, Midpoint(low, high)) - (high.x - low.x) / 2, 0.0);
    const double dx = std::max({low.x - p.x, p.x - high.x, 0.0}), dy = std::max({low.y - p.y, p.y - high.y, 0.0});
    return std::hypot(dx, dy);
  }
  double DistanceToLine(const Vec3 &p) const {
    // Unlike DistanceTo, this also grows towards the middle: in a box from (0, 0) to (10, 10), the
    // point (2, 5) has 2 here and 0 there.
    if (DistanceTo(p) > 0) return DistanceTo(p);
    if (isRound) return (high.x - low.x) / 2 - DistanceXY(p, Midpoint(low, high));
    return std::min({p.x - low.x, high.x - p.x, p.y - low.y, high.y - p.y});
  }
  bool Holds(const Shape &other) const { return DistanceTo(other.low) + DistanceTo(other.high) == 0; }
  // How wide the ring round a hole in its middle is.
  std::optional<double> RingRound(const Shape &hole) const {
    const bool isRing = isRound && hole.isRound && Distance(Midpoint(low, high), Midpoint(hole.low, hole.high)) < 1e-6;
    // Both circles share a middle, so their left edges alone give the width: a radius of 10 around
    // one of 4 leaves 6.
    return isRing && Holds(hole) ? std::optional(hole.low.x - low.x) : std::nullopt;
  }
  Owned<Trace> Outline() const {
    return isRound ? Circle(Midpoint(low, high), (high.x - low.x) / 2) : Rectangle(low, high);
  }
};

// The ways of the leads, seen from above: what is level at their feeds.
std::vector<std::vector<Vec3>> LeadsOf(const ClsToolpath &toolpath) {
  std::vector<std::vector<Vec3>> leads;
  Vec3 from;
  bool goesOn = false;
  for (const Deed &deed : TraceRecords(toolpath)) {
    // A lead moves sideways at the engage or approach feed. A plunge straight down does not count,
    // and between two such moves it parts them into separate leads.
    const bool isLead =
        DistanceXY(from, deed.to) > 1e-3 && (deed.speed == kTracedFeeds.engage || deed.speed == kTracedFeeds.approach);
    if (isLead) {
      if (!goesOn) leads.emplace_back();
      for (const Vec3 &point : Samples(*WayTo(deed, from), 200)) leads.back().push_back(point);
    }
    goesOn = isLead;
    from = deed.to;
  }
  return leads;
}

// Parts side by side on a sheet, each with a window or boss, and some of all these profiled from outside or inside. A
// round one in the middle of a round part is the hole of a step, if the ring between is narrower than the tool.
TEST(StrayLeads, AreCountedAsAWalkAlongThemFindsThem) {
  Random random;
  int entered = 0;
  for (int trial = 0; trial < Trials(60); ++trial) {
    User user;
    PartModel part;
    CMopMan mopMan(part);
    part.currentTool = AddTool("flat:4", part);
    // The sheet is number 0. Part i then has number 2i + 1 and its window or boss 2i + 2, so eight
    // shapes follow it.
    std::vector<Shape> parts{{{-50, -50}, {250, 150}}};
    double left = 0;
    for (int i = 0; i < 4; ++i) {
      const bool isRound = random.Chance();
      const Vec3 low{left, random.Real(-5, 5)}, size{random.Real(15, 30), random.Real(15, 30)},
          high = low + (isRound ? Vec3{size.x, size.x} : size), middle = Midpoint(low, high);
      const double half = random.Real(2.5, 5);
      parts.push_back({low, high, isRound});
      if (random.Chance()) {
        parts.push_back({middle - Vec3{half, half}, middle + Vec3{half, half}, isRound});
      } else {
        parts.push_back({low + Vec3{5, 5}, low + Vec3{10, 10}, isRound});
      }
      left = high.x + random.Real(4.2, 14);
    }
    ObjectList curves, selected;
    for (const Shape &each : parts) {
      Owned<Trace> outline = each.Outline();
      if (random.Chance()) ring_Reverse(*outline);
      curves.push_back(&part.database.AddObject(part.database.CreateCurve(std::move(outline))));
    }
    std::vector<int> profiled{random.Int(1, 8)};
    const int another = random.Int(1, 8);
    // (n - 1) / 2 is the same for a part and its window, as with 3 and 4, so the two are not
    // profiled together.
    if ((another - 1) / 2 != (profiled[0] - 1) / 2) profiled.push_back(another);
    for (const int i : profiled) selected.push_back(curves[i]);
    part.database.SelectCurves(selected);
    const Status status =
        mopMan.DefineOperation(MopType::Profiling, Sheet(SheetOutcome::Generate, [](MopBlocks &blocks) {
                                 blocks.strategy->cut.roughDepth = blocks.strategy->cut.roughStepdown = 1;
                               }));
    ASSERT_OK(status) << user.TakeMessages();
    int expected = 0;
    bool isClose = false;
    for (const std::vector<Vec3> &lead : LeadsOf(*part.GetCurrentOperation()->toolpath)) {
      const auto nearest = [&](auto distance, int i) {
        double least = DBL_MAX;
        for (const Vec3 &point : lead) least = std::min(least, (parts[i].*distance)(point));
        // Near the tool's radius the sampling could decide either way, so the whole trial is
        // marked to be skipped. Profiled shapes are exempt, as the tool is meant to run along them
        // at about that distance.
        isClose |= std::abs(least - kToolRadius) < 0.05 && std::ranges::count(profiled, i) == 0;
        return least;
      };
      const auto toLine = &Shape::DistanceToLine;
      // A lead belongs to the profiled shape whose line it comes nearest to. With a single shape,
      // front and back are the same.
      const int own =
          nearest(toLine, profiled.front()) < nearest(toLine, profiled.back()) ? profiled.front() : profiled.back();
      bool enters = false;
      for (int i = 0; i < std::ssize(parts); ++i) {
        if (std::ranges::count(profiled, i) > 0) continue;
        const double ring = parts[own].RingRound(parts[i]).value_or(DBL_MAX);
        isClose |= std::abs(ring - 2 * kToolRadius) < 0.05;
        if (parts[i].Holds(parts[own])) {
          // A shape around the profiled one already has the lead within its area, so only nearness
          // to its line counts. The sheet, number 0, is left out.
          enters |= i > 0 && nearest(toLine, i) < kToolRadius;
        } else if (ring > 2 * kToolRadius) {
          // Where RingRound has no value, `ring` is DBL_MAX, so shapes that form no ring come here
          // too. A hole within a ring of 4 or less belongs to a step and is not counted.
          enters |= nearest(&Shape::DistanceTo, i) < kToolRadius;
        }
      }
      // A lead counts once, however many shapes it enters.
      expected += enters;
    }
    if (isClose) continue;
    const std::string said = user.TakeMessages();
    std::smatch count;
    const bool counts = std::regex_search(said, count, std::regex("isn't selected: (\\d+)"));
    EXPECT_EQ(counts ? std::stoi(count[1]) : 0, expected) << "trial " << trial << ' ' << said;
    entered += expected;
  }
  EXPECT_GT(entered, Trials(60) / 5);
}

// Two parts side by side, at times in the rectangle of their sheet. Both are cut out in one operation, or only one.
TEST(PartsBesideEachOther, AreAskedAboutWhereTheToolHasNoRoomBetween) {
  Random random;
  int joined = 0, cutInto = 0;
  for (int trial = 0; trial < Trials(100); ++trial) {
    User user;
    PartModel part;
    CMopMan mopMan(part);
    const double radius = random.Real(1, 5), allowance = random.Chance(0.3) ? 0.5 : 0, depth = 1;
    const double cutBefore = random.Chance(0.3) ? 2 : 0, below = std::min(cutBefore + depth, radius);
    const bool isBall = trial % 3 == 0;
    // A ball is narrower near its tip: with a radius of 5 and a cut 1 deep it is 2 * sqrt(1 * 9) =
    // 6 wide, where a flat tool takes 10. `below` stops at the radius, where the ball is widest.
    // The allowance moves the tool away from its own part and so towards the next.
    const double room = 2 * (isBall ? std::sqrt(below * (2 * radius - below)) : radius) + allowance;
    const bool areBothSelected = random.Chance(), areRound[] = {random.Chance(), random.Chance()};
    // Where a circle only touches, that is lost in rounding.
    const double touching = areBothSelected && (areRound[0] || areRound[1]) ? -0.001 : 0;
    const double gap =
        std::array{-3.0, touching, touching, random.Real(0.1, 0.9) * room, room, 1.5 * room}[random.Int(0, 5)];
    part.currentTool = AddTool((isBall ? "ball:" : "flat:") + std::to_string(2 * radius), part);
    const double sizes[] = {random.Real(8, 60), random.Real(8, 60)};
    if (std::abs(sizes[1] - 4 * radius) < 0.05) continue;  // the narrowest part that is asked about
    const Vec3 halves[] = {{sizes[0] / 2, sizes[0] / 2}, {sizes[1] / 2, sizes[1] / 2}};
    const Vec3 centres[] = {{}, {halves[0].x + gap + halves[1].x, 0}};
    ObjectList curves;
    for (int i = 0; i < 2; ++i) {
      const Shape shape{centres[i] - halves[i], centres[i] + halves[i], areRound[i]};
      curves.push_back(&part.database.AddObject(part.database.CreateCurve(shape.Outline())));
    }
    const Vec3 sheet{150, 100};
    if (random.Chance()) part.database.AddObject(part.database.CreateCurve(Rectangle(-sheet, sheet)));
    // What the cut leaves of the stock below it. A message is expected only under a tenth of the
    // whole depth: 0.25 is too much at a depth of 1, but counts as cut through at 3, where the
    // limit is 0.3.
    const double skin = std::array{0.0, 0.0, 0.08, 0.25, 2.0}[random.Int(0, 4)];
    SetBoxStock({-sheet - Vec3{0, 0, cutBefore + depth + skin}, sheet}, part);
    if (!areBothSelected) curves.resize(1);
    part.database.SelectCurves(curves);
    const auto setValues = [&](MopBlocks &blocks) {
      MopCutParams &cut = blocks.strategy->cut;
      cut.roughDepth = cut.roughStepdown = depth;
      cut.stock = allowance;
      cut.useGivenZ = cutBefore > 0;
      cut.givenZ = -cutBefore;
    };
    ASSERT_OK(mopMan.DefineOperation(MopType::Profiling, Sheet(SheetOutcome::Generate, setValues)));
    const std::string said = user.TakeMessages();
    const bool touch = areBothSelected && gap <= 0;
    const bool cuts =
        !areBothSelected && skin < (cutBefore + depth) / 10 && gap >= 0 && gap < room && sizes[1] >= 4 * radius;
    EXPECT_EQ(said.find("cross or touch") != std::string::npos, touch) << "trial " << trial << ' ' << said;
    EXPECT_EQ(said.find("beside the selected curves") != std::string::npos, cuts) << "trial " << trial << ' ' << said;
    joined += touch;
    cutInto += cuts;
  }
  EXPECT_GE(std::min(joined, cutInto), Trials(100) / 20);
}

// How near the tool comes to the line of a shape, or of its copies, when it cuts.
double NearestCut(const ClsToolpath &toolpath, const std::vector<Shape> &shapes, const std::vector<Movement> &places) {
  double nearest = DBL_MAX;
  Vec3 from;
  for (const Deed &deed : TraceRecords(toolpath)) {
    const std::vector<Vec3> points = Samples(*WayTo(deed, from), 200);
    // Set before rapid moves are skipped, as the next way starts where they end.
    from = deed.to;
    if (deed.speed == kRapidSpeed) continue;
    for (const Movement &place : places) {
      const Owned<Trace> seenFromThere = Polyline(points);
      // Instead of moving the shapes to the place, the path is moved back from it. The distances
      // are the same, and a Shape can only describe a box along the axes, not a turned one.
      movement_Apply(movement_Repeat(place, -1), *seenFromThere);
      for (const Vec3 &point : Positions(*seenFromThere)) {
        for (const Shape &shape : shapes) nearest = std::min(nearest, shape.DistanceToLine(point));
      }
    }
  }
  return nearest;
}

// A plate or a disc, some with a window, and its copies in a row, a grid, about a point or in a mirror. A toolpath that
// is only moved has none.
TEST(CopiesOfProfiles, AreAskedAboutWhereTheToolCutsIntoTheNext) {
  Random random;
  int asked = 0, unasked = 0;
  for (int trial = 0; trial < Trials(200); ++trial) {
    User user;
    PartModel part;
    CMopMan mopMan(part);
    const double radius = random.Real(1, 6), gap = random.Real(0.5, 6) * radius;
    part.currentTool = AddTool("flat:" + std::to_string(2 * radius), part);
    const Vec3 low{random.Real(-50, 50), random.Real(-50, 50)}, size{random.Real(20, 60), random.Real(20, 60)};
    const bool isRound = random.Chance();
    const Shape shape{low, low + (isRound ? Vec3{size.x, size.x} : size), isRound};
    std::vector<Shape> shapes{shape};
    const Vec3 middle = Midpoint(shape.low, shape.high), half = Vec3{1.2, 1.2} * radius;
    if (random.Chance() && 1.5 * half.x < shape.high.x - middle.x)
      shapes.push_back({middle - half, middle + half, true});
    const bool isInside = shapes.size() == 1 && random.Chance(0.3);
    ObjectList curves;
    for (const Shape &each : shapes) {
      Owned<Trace> outline = each.Outline();
      // Reversing the window puts its inside on the same hand as the outside of the plate, so one
      // cut side suits both. With isInside the plate itself is reversed. The size must be read
      // before push_back, as 0 marks the plate.
      if (isInside == (curves.size() == 0)) ring_Reverse(*outline);
      curves.push_back(&part.database.AddObject(part.database.CreateCurve(std::move(outline))));
    }
    part.database.SelectCurves(curves);
    const double width = random.Chance(0.3) ? random.Real(0, 2 * radius) : 0, stock = random.Chance(0.3) ? 0.3 : 0;
    const bool isAdvanced = random.Chance();
    const Status status = mopMan.DefineOperation(isAdvanced ? MopType::AdvancedProfiling : MopType::Profiling,
                                                 Sheet(SheetOutcome::Generate, [&](MopBlocks &blocks) {
                                                   MopCutParams &cut = blocks.strategy->cut;
                                                   cut.stock = stock;
                                                   cut.roughDepth = cut.roughStepdown = 1;
                                                   (isAdvanced ? cut.roughWidth : cut.totalCutWidth) = width;
                                                   (isAdvanced ? cut.roughStep : cut.cutStep) = radius;
                                                 }));
    ASSERT_OK(status) << user.TakeMessages();
    // Drops what was said while defining, so that the later search sees only the editor's
    // messages.
    user.TakeMessages();

    // The corner lies half a gap beyond the shape, so a copy turned or mirrored there ends up a
    // whole gap away, as one moved by `step` does.
    const Vec3 step = shape.high - shape.low + Vec3{gap, gap}, corner = shape.high + Vec3{gap, gap} / 2;
    const Movement movements[] = {MoveBy{{step.x, random.Real(-5, 5)}}, MoveBy{{0, -step.y}},
                                  RotateAbout{corner, kAxisZ, kPi / 2}, RotateAbout{corner, kAxisZ, -kPi},
                                  MirrorAt{MirrorPlane::YZ, corner}};
    // The highest value is one past the movements and selects the grid.
    const int kind = random.Int(0, std::ssize(movements));
    ToolpathEditor editor(part);
    editor.Load(part.GetCurrentOperation());
    std::vector<Movement> places{MoveBy{}};
    if (kind == std::ssize(movements)) {
      const ClsGrid grid{random.Int(1, 3), random.Int(1, 3), step.x, step.y};
      // Number 0 is the original, which is in `places` already. With 3 columns, i = 4 is column 1
      // in row 1.
      for (int i = 1; i < grid.columns * grid.rows; ++i)
        places.push_back(MoveBy{{i % grid.columns * grid.dx, i / grid.columns * grid.dy}});
      editor.InstanceXY(grid, random.Chance());
    } else {
      // A second mirroring would land on the original, so a mirror gets one copy at most. With no
      // copies the toolpath itself moves, and its new place is the only one.
      const int copies = random.Int(0, std::holds_alternative<MirrorAt>(movements[kind]) ? 1 : 3);
      for (int i = 1; i <= copies; ++i) places.push_back(movement_Repeat(movements[kind], i));
      if (copies == 0) places = {movements[kind]};
      editor.Transform(movements[kind], copies);
    }
    const bool isAsked = user.TakeMessages().find("cuts into the next one") != std::string::npos;
    // A path that only follows its shapes stays a radius away, which gives about 0, or less with
    // an allowance. With a radius of 3 and a nearest point at 2.5, the tool is 0.5 deep in a
    // shape. Between 0.01 and 0.1 either answer is accepted.
    const double depth = radius - NearestCut(*editor.GetToolpath(), shapes, places);
    const bool isWithinTolerance = depth > 0.01 && depth < 0.1;
    EXPECT_TRUE(isWithinTolerance || isAsked == (depth > 0.05)) << "trial " << trial << ": " << depth << " deep";
    ++(isAsked ? asked : unasked);
  }
  EXPECT_GT(std::min(asked, unasked), Trials(200) / 10);
}

}  // namespace
