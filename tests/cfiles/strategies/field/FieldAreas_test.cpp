/*
 * Checks how a mask over a height field is split into connected areas, outlined, related to the
 * level below and put in cutting order. Random masks are compared with a plain recursive flood
 * fill, which serves as the independent answer. Cutting order is checked on small drawings in
 * which a string is a level and a letter a column. Nodes on the rim of a field belong to no area,
 * so the drawings keep a blank at both ends.
 */
#include <map>
#include <set>

#include "cfiles/strategies/field/AreaOutline.h"
#include "support/check.h"
#include "support/random.h"

namespace {

using Node = std::pair<int, int>;

HeightMap FieldOf(int columns, int rows) {
  return {.heights = std::vector<float>(columns * rows), .nx = columns, .ny = rows};
}

std::set<Node> NodesOf(const FieldArea &area) {
  std::set<Node> nodes;
  area.ForEachNode([&](MapNode node) { nodes.emplace(node.i, node.j); });
  return nodes;
}

void Flood(Node node, const FieldMask &mask, const HeightMap &field, Neighbours neighbours, std::set<Node> &nodes) {
  // The rim test comes first because it also keeps the index inside the mask; the insertion comes
  // last, so that a refused node is not recorded and a known one ends the recursion.
  const auto [i, j] = node;
  const bool onRim = i < 1 || j < 1 || i > field.nx - 2 || j > field.ny - 2;
  if (onRim || !mask[field.IndexOf({i, j})] || !nodes.insert(node).second) return;
  // k runs over the 3 by 3 block around the node. Odd k are the four sides, such as 1 for (-1, 0);
  // even k are the corners, and 4 is the node itself, which ends at once.
  for (int k = 0; k < 9; ++k) {
    if (k % 2 == 1 || neighbours == Neighbours::Eight)
      Flood({i + k / 3 - 1, j + k % 3 - 1}, mask, field, neighbours, nodes);
  }
}

void ExpectOutlined(const FieldArea &area) {
  const std::set<Node> nodes = NodesOf(area);
  // Multisets, so that a border edge walked twice fails as surely as one left out.
  std::multiset<std::pair<Node, Node>> expected, walked;
  for (const auto &[i, j] : nodes) {
    for (const Node &next : {Node{i - 1, j}, {i + 1, j}, {i, j - 1}, {i, j + 1}}) {
      if (!nodes.contains(next)) expected.emplace(Node{i, j}, next);
    }
  }
  bool isOuter = true;
  for (const EdgeLoop &loop : path_OutlineArea(area)) {
    const auto middleOf = [](const BorderEdge &of) {
      return Vec3{0.5 * (of.inside.i + of.outside.i), 0.5 * (of.inside.j + of.outside.j)};
    };
    // Sums to twice the signed area: above 0 for the outer loop, which must come first, and below
    // 0 for the holes after it.
    double turn = 0;
    for (std::size_t k = 0; k < loop.size(); ++k) {
      const Vec3 from = middleOf(loop[k]), to = middleOf(loop[(k + 1) % loop.size()]);
      walked.emplace(Node{loop[k].inside.i, loop[k].inside.j}, Node{loop[k].outside.i, loop[k].outside.j});
      // Middles of successive edges are 1 apart along a straight side and about 0.71 round a
      // corner; more means that the loop jumps.
      EXPECT_LE(Distance(from, to), 1);
      turn += CrossXY(from, to);
    }
    EXPECT_EQ(turn > 0, std::exchange(isOuter, false));
  }
  EXPECT_EQ(walked, expected);
}

TEST(FieldAreas, OfRandomMasksAreWhatAFloodFindsAndAreOutlinedOnce) {
  Random random;
  for (int trial = 0; trial < 60; ++trial) {
    const HeightMap field = FieldOf(random.Int(1, 20), random.Int(1, 20));
    const Neighbours neighbours = trial % 2 ? Neighbours::Four : Neighbours::Eight;
    const double density = random.Real(0.2, 0.9);
    const auto atRandom = [&](std::size_t) { return random.Chance(density); };
    const FieldMask mask = path_MaskOf(field, atRandom);
    FieldAreas upper = path_FindAreas(mask, field, {neighbours}),
               lower = path_FindAreas(path_MaskOf(field, atRandom), field);
    path_RelateAreas(upper, lower);
    std::set<Node> all, found;
    // Floods from each node into one set, so this is the union of the areas whatever their number.
    for (int k = 0; k < field.nx * field.ny; ++k) Flood({k / field.ny, k % field.ny}, mask, field, neighbours, all);
    for (const FieldArea &area : upper) {
      std::set<Node> flooded;
      Flood(*NodesOf(area).begin(), mask, field, neighbours, flooded);
      EXPECT_EQ(NodesOf(area), flooded);
      ExpectOutlined(area);
      for (const FieldArea &other : lower) {
        // 0 or 1, however many nodes the two have in common: a related area must be listed exactly
        // once, in both directions.
        const int shares =
            std::ranges::any_of(NodesOf(other), [&](const Node &node) { return flooded.contains(node); });
        EXPECT_EQ(std::ranges::count(area.below, &other), shares);
        EXPECT_EQ(std::ranges::count(other.above, &area), shares);
      }
      // Empties flooded into found, so it has to follow the comparisons that read flooded.
      found.merge(flooded);
    }
    EXPECT_EQ(found, all);
  }
}

// Each level is a row of nodes; an area is named by its first letter and its level.
std::string Order(bool depthFirst, const std::vector<std::string> &levels) {
  FieldAreas all, above;
  for (int level = 0; level < std::ssize(levels); ++level) {
    // Three rows, of which only the middle one is off the rim.
    const HeightMap field = FieldOf(int(levels[level].size()), 3);
    const FieldMask mask = path_MaskOf(field, [&](std::size_t node) { return levels[level][node / 3] != ' '; });
    FieldAreas areas = path_FindAreas(mask, field, {.level = level});
    path_RelateAreas(above, areas);
    // Relations are pointers to areas, so the level above stays in its own list until the next
    // level has been related to it, and only then joins the rest.
    bslist_AppendList(std::exchange(above, std::move(areas)), all);
  }
  bslist_AppendList(std::move(above), all);
  std::string order;
  for (const FieldArea *area : path_OrderAreas(depthFirst, all)) {
    order += levels[area->level][area->low.i] + std::to_string(area->level + 1) + " ";
  }
  return order;
}

TEST(FieldAreas, AreCutPocketByPocketOrLevelByLevelAndNeverBeforeThoseAbove) {
  EXPECT_EQ(Order(true, {" A B ", " A B ", " A B "}), "A1 A2 A3 B1 B2 B3 ");
  // Each level begins where the one above ended, hence B2 before A2. In the next case J3 lies
  // under both pockets and has to wait for B2.
  EXPECT_EQ(Order(false, {" A B ", " A B ", " A B "}), "A1 B1 B2 A2 A3 B3 ");
  EXPECT_EQ(Order(true, {" A B ", " A B ", " JJJ "}), "A1 A2 B1 B2 J3 ");
  EXPECT_EQ(Order(true, {" JJJ C ", " A B C ", " A B   "}), "J1 A2 A3 B2 B3 C1 C2 ");
}

}  // namespace
