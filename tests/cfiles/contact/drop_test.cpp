// The drop cutter and the projected line against the brute-force drop, for every shape of tool on every hard part.
#include "cfiles/base/text/text.h"
#include "cfiles/contact/bruteforce.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"

namespace {

constexpr double kFluteLength = 12;  // shorter than the parts are high, so that the top rim is touched too
constexpr double kPartSize = 40;
constexpr int kPlacings = 3;

// As it is, turned about Z, and far from the origin.
Soup PlacedPart(int number, Random &random) {
  // Number 25 is kind 25 % 11 = 3 in placing 25 / 11 = 2, the far one.
  const Soup soup = HardPart(number, random);
  const int placing = number / kHardPartCount;
  return placing == 0 ? soup : Placed(soup, random.FrameXY(placing == 1 ? 50 : 20000));
}

std::string Told(const Vec3 &place) { return text_Format("%.17g %.17g", place.x, place.y); }

class Scene {
 public:
  // The judge gets its triangles back from the rig's geometry, so that both work on the same
  // corners. The tool must be declared before the rig and the judge, which are built from it.
  Scene(const char *toolText, const Soup &soup, double tolerance, Random &dice)
      : tool(ParseTool(toolText, kFluteLength)),
        rig(soup, *tool, {tolerance, tolerance}),
        judge(*tool, SoupOf(*rig.geom)),
        random(dice) {
    // The margin beyond the reach lets some places miss the part altogether.
    bbox_ExpandBy(area = rig.geom->box, judge.Reach() + 1);
  }

  Vec3 AnyPlace() { return {random.Real(area.min.x, area.max.x), random.Real(area.min.y, area.max.y), 0}; }

  // Some run along an edge: over it, or just a radius beside it.
  std::pair<Vec3, Vec3> AnyLine() {
    const ElemArray<MeshEdge> &edges = rig.geom->meshes.front()->edges;
    const MeshEdge &edge = edges[random.Int(0, edges.size() - 1)];
    const Vec3 along = UnitOrZero(InXY(edge.End() - edge.Start()), 1e-9);
    // An upright edge has no direction in XY and gives the zero vector; it gets a random line, as
    // do seven in ten of the others.
    if (along == Vec3{} || random.Chance(0.7)) return {AnyPlace(), AnyPlace()};
    const Vec3 through = InXY(edge.Start()) + Vec3{-along.y, along.x, 0} * (random.Int(-1, 1) * judge.Reach());
    return {through - along * 20, through + along * 20};
  }

  testing::AssertionResult IsRight(const ToolPosition &position) const {
    const double error = judge.ErrorOf(TipHeightOf(position), position.query);
    // Written as a negation so that an error that is not a number fails too. The limit is 4e-6.
    if (!(std::abs(error) <= 1e-7 * kPartSize)) {
      return testing::AssertionFailure() << "off by " << error << " at " << Told(position.query) << ", kind "
                                         << int(position.element.kind);
    }
    return position.valid ? TouchesAtItsContact(position) : testing::AssertionSuccess();
  }

  const Owned<MillToolRecord> tool;
  DropRig rig;
  const BruteForceDrop judge;

 private:
  testing::AssertionResult TouchesAtItsContact(const ToolPosition &position) const {
    const double distance = DistanceXY(position.tip, position.contact), height = position.contact.z - position.tip.z;
    // Near the rim of a round corner the surface is so steep that a tiny error in distance is a
    // large one in height: with a corner of 3, the last 1e-6 before the rim rises by 0.0024. So
    // the height is compared with the profile a little further in and a little further out.
    const bool onTool = distance < judge.Reach() + 1e-6 && height > judge.HeightAt(distance - 1e-6) - 1e-5 &&
                        height < judge.HeightAt(distance + 1e-6) + 1e-5;
    if (onTool && std::abs(Length(position.normal) - 1) < 1e-9 && position.normal.z >= 0 &&
        DotXY(position.normal, position.tip - position.contact) >= 0) {
      return testing::AssertionSuccess();
    }
    return testing::AssertionFailure() << "contact " << position.contact << " with normal " << position.normal
                                       << " for the tip " << position.tip;
  }

  Random &random;
  BoundingBox area;
};

// Elements are the same when they are the same object in the mesh; the kind tells which of the
// pointers to compare.
bool TouchTheSame(const ToolPosition &a, const ToolPosition &b) {
  const auto address = [](const MeshElement &element) -> const void * {
    if (element.kind == MeshElementKind::Facet) return element.triangle;
    return element.kind == MeshElementKind::Edge ? static_cast<const void *>(element.edge) : element.vertex;
  };
  return address(a.element) == address(b.element);
}

// A place on the prepared line at which the touched element changes, if its ends touch different ones.
std::optional<Vec3> ChangeBetween(Vec3 a, Vec3 b, DropRig &rig, Random &random) {
  // Both places must lie on the line that the rig has prepared.
  ToolPosition atA = rig.At(a), atB = rig.At(b);
  if (TouchTheSame(atA, atB)) return std::nullopt;
  // Bisection that keeps the two ends on different elements. A middle that touches a third element
  // may replace either end, and chance decides, so that all the changes along the way can be
  // found. After 42 halvings a stretch of 40 has shrunk to about 1e-11.
  for (int i = 0; i < 42; ++i) {
    const ToolPosition middle = rig.At(Midpoint(atA.query, atB.query));
    (TouchTheSame(middle, atA) || (!TouchTheSame(middle, atB) && random.Chance()) ? atA : atB) = middle;
  }
  return atA.query;
}

using EveryTool = testing::TestWithParam<const char *>;

TEST_P(EveryTool, DropsAsBruteForceDoes) {
  Random random;
  // A pair is two checked drops, hence the half. The 1 added leaves at least one pair for a part
  // when few trials are wanted.
  const int pairsOnPart = Trials(100'000) / 2 / (kHardPartCount * kPlacings) + 1;
  for (int number = 0; number < kHardPartCount * kPlacings; ++number) {
    SCOPED_TRACE("part " + std::to_string(number));
    Scene scene(GetParam(), PlacedPart(number, random), random.Magnitude(0.001, 1), random);
    // Counts the pairs that were checked, not the attempts: two places on the same element give no
    // change to test.
    for (int pairs = 0; pairs < pairsOnPart;) {
      const auto [from, to] = scene.AnyLine();
      const auto onLine = [&] { return Lerp(from, to, random.Real(0, 1)); };
      scene.rig.Prepare(from, to);
      for (int i = 0; i < 10; ++i) {
        const std::optional<Vec3> change = ChangeBetween(onLine(), onLine(), scene.rig, random);
        if (!change) continue;
        // Just beside a change the wrong element is most easily chosen, so one drop of the pair
        // goes there, at a distance of 1e-9 to 0.01 to either side.
        const Vec3 beside =
            *change + UnitOrZero(random.Chance() ? to - from : from - to) * random.Magnitude(1e-9, 0.01);
        // A step of up to 0.01 past an end of the line lands within 0.01 of that end, so this also
        // drops the places outside the prepared line.
        if (std::min(Distance(beside, from), Distance(beside, to)) < 0.01) continue;
        ASSERT_TRUE(scene.IsRight(scene.rig.At(beside)));
        ASSERT_TRUE(scene.IsRight(scene.rig.At(onLine())));
        ++pairs;
      }
      // Comes after the loop, because Drop replaces the prepared line.
      ASSERT_TRUE(scene.IsRight(scene.rig.Drop(scene.AnyPlace())));
    }
  }
}

// The worst of forty drops on the straight move; next to its ends a wall may be cut by the tolerance.
double DeepestCut(const ToolPosition &from, const ToolPosition &to, const BruteForceDrop &judge, double tolerance) {
  // Half the tolerance as a share of the move: for 0.01 and a move of 0.05 it is 0.1, and the
  // drops go from 0.1 to 0.9. A move no longer than the tolerance gives 0.5 or more and isn't
  // looked into.
  const double margin = tolerance / 2 / DistanceXY(from.query, to.query);
  double deepest = 0;
  for (int i = 0; i < 40 && margin < 0.5; ++i) {
    const double share = margin + (1 - 2 * margin) * i / 39;
    const std::optional<double> tip = judge.TipAt(Lerp(from.query, to.query, share), -3 * kRimDoubt);
    // Between two touching positions the tip moves straight, and what the part demands above that
    // line is cut. If an end touches nothing there is no such line, and any contact on the way
    // counts as infinitely deep.
    if (tip) deepest = std::max(deepest, from.valid && to.valid ? *tip - Lerp(from.tip, to.tip, share).z : HUGE_VAL);
  }
  return deepest;
}

TEST_P(EveryTool, CutsNothingBetweenThePositionsOfALine) {
  constexpr double kTolerance = 0.01;
  Random random;
  for (int number = 0; number < kHardPartCount + 2; ++number) {
    SCOPED_TRACE("part " + std::to_string(number));
    Soup soup = number < kHardPartCount ? HardPart(number, random) : PostsSoup(random, 40, 60);
    // The first of the two extra parts has its posts on a floor at 0; the last has none, so the
    // tool loses contact between posts.
    if (number == kHardPartCount) soup = soup + BoxSoup({{-40, -40, -1}, {40, 40, 0}});
    Scene scene(GetParam(), soup, kTolerance, random);
    for (int pieces = 0; pieces < Trials(number < kHardPartCount ? 700 : 3000);) {
      const auto [from, to] = scene.AnyLine();
      const ElemArray<ToolPosition> &positions = scene.rig.Project(from, to);
      ASSERT_TRUE(IsNear(positions[0].query, from, 0));
      ASSERT_TRUE(IsNear(positions.back().query, to, 1e-6));
      for (int i = 1; i < positions.size(); ++i, ++pieces) {
        ASSERT_TRUE(scene.IsRight(positions[i]));
        // Positions may coincide but must not run back along the line.
        ASSERT_GE(Dot(positions[i].query - positions[i - 1].query, to - from), 0);
        ASSERT_LE(DeepestCut(positions[i - 1], positions[i], scene.judge, kTolerance), kTolerance * 1.001)
            << "from " << Told(positions[i - 1].query) << " to " << Told(positions[i].query);
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Drop, EveryTool, testing::ValuesIn(kToolsOfEveryShape));

}  // namespace
