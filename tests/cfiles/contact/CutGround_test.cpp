/*
 * Makes the same cuts in two grounds, one whole and one told which places will be asked about, and
 * expects equal tip heights there. WatchOnly comes before the first cut, and Leave gives up one
 * place at a time between cuts.
 */
#include "cfiles/contact/stock/CutGround.h"

#include "support/check.h"
#include "support/random.h"

namespace {

TEST(CutGround, ShowsTheSameWhereItIsWatchedAsWithoutThat) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const double diameter = random.Real(2, 20), corner = random.Chance() ? diameter * random.Real(0.1, 0.5) : 0;
    Owned<MillToolRecord> tool;
    ASSERT_OK(MTOOL_Create({.diameter = diameter, .cornerRadius = corner, .fluteLength = 30, .totalLength = 50}, tool));
    const ToolFoot foot(*tool, 12);
    CutGround whole(2, foot), watched(2, foot);
    std::vector<Vec3> places(random.Int(0, 5));
    for (Vec3 &place : places) place = random.Point(40);
    // A place listed twice has to be left twice: after the first Leave, the other entry must still
    // get the right answer.
    if (places.size() > 1 && random.Chance()) places.back() = places[0];
    watched.WatchOnly(places);
    std::span<const Vec3> asked = places;
    const auto leaveLast = [&] {
      watched.Leave(asked.back());
      asked = asked.first(asked.size() - 1);
    };
    for (int i = 0; i < 20; ++i) {
      const Vec3 from = random.Point(40), to = random.Point(40);
      for (CutGround *ground : {&whole, &watched}) ground->Cut({from.x, from.y, -5}, {to.x, to.y, from.z / 4});
      // Exact equality, as watching may save work but not change a result.
      for (const Vec3 &place : asked) ASSERT_EQ(watched.TipAt(place), whole.TipAt(place));
      if (!asked.empty() && random.Chance(0.2)) leaveLast();
    }
    while (!asked.empty()) leaveLast();
    // Nothing is kept where nobody asks any more.
    for (const Vec3 &place : places) EXPECT_EQ(watched.TipAt(place), CutGround(2, foot).TipAt(place));
  }
}

}  // namespace
