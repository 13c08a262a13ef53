/*
 * Mills random threads and holds the computed moves against the thread's own geometry. A Thread
 * both writes the job as text and predicts where the tool's centre must run, so the two rest on
 * the same numbers. The first test splits the moves by feed into cuts and the links between them,
 * each with its own check; the second puts a solid beside an external thread and watches the
 * tool's distance from it.
 */
#include "cfiles/base/text/text.h"
#include "cfiles/strategies/judge/moves.h"
#include "support/check.h"
#include "support/random.h"

namespace {

constexpr double kToolRadius = 3, kTop = 4;
// Moves are told apart by feed alone: within 1 of 600 is a cut, above 0 and below 499 a way in,
// and the rest are other links. Job sets plungeFeed to 100 and retractFeed to 550 to fit these
// bounds.
constexpr double kCutFeed = 600, kDepartureFeed = 500;

struct Thread {
  bool external, left, conventional, records;
  int turns, steps;
  double diameter, pitch, startAngle, width;
  std::string leads;

  double Length() const { return turns * pitch; }
  // Radius of the tool's centre in a step, counted from 0; the last step ends one tool radius from
  // the thread's diameter. An external thread of diameter 20 and width 0.9 in 3 steps gives 13.6,
  // 13.3 and 13, an internal one 6.4, 6.7 and 7.
  double RadiusOf(int step) const {
    return diameter / 2 + (external ? 1 : -1) * (kToolRadius + width * (steps - 1 - step) / steps);
  }
  std::string Job() const {
    return text_Format(
        "region circle 0 0 %.17g z %g\ntool thread:6:1\n%s\noperation ThreadMilling\nfeeds plungeFeed 100\nfeeds "
        "retractFeed 550\ncut threadType "
        "%d\ncut threadHand "
        "%d\ncut cutDirection %d\n"
        "cut threadDiameter %.17g\ncut threadLength %.17g\ncut leadCount %d\ncut startAngle %.17g\ncut multipleSteps "
        "1\ncut stepoverMode 0\ncut passCount %d\ncut threadWidth %.17g\n%s",
        diameter / 2, kTop, records ? "helix records" : "", external, left, conventional, diameter, Length(), turns,
        startAngle, steps, width, leads.c_str());
  }
};

Thread RandomThread(Random &random) {
  const int arcs = random.Chance() ? 5 : 0, lines = random.Chance() ? 3 : 0;
  const double length = random.Real(0, 8);
  // The values follow the order of Thread's fields. Their ranges keep an internal path off the
  // axis: 8 / 2 - 3 - 0.9 * 2 / 3 leaves 0.4 at the least.
  return {random.Chance(),
          random.Chance(),
          random.Chance(),
          random.Chance(),
          random.Int(1, 9),
          random.Int(1, 3),
          random.Real(8, 30),
          random.Chance() ? 17.0 / 7 : random.Real(0.5, 3),
          random.Real(-360, 360),
          random.Real(0.1, 0.9),
          text_Format("entry engageKind %d\nentry retractKind %d\nentry approachMode %d\nentry departureMode %d\nentry "
                      "approachLineLength %f\nentry departureLineLength %f\nentry edgeClearance %f\n%s",
                      arcs, arcs, lines, lines, length, length, random.Real(0.1, 4), random.Chance() ? "placed" : "")};
}

// Every point of the cut lies on the thread, and the cut covers it once, the right way round.
void ExpectHelix(const Thread &thread, double radius, std::span<const Move> cut) {
  double turned = 0;
  for (const Move &move : cut) {
    // One pitch of depth is one turn from the start angle at the top; a left thread turns
    // counterclockwise as it sinks.
    const double angle =
        thread.startAngle * kRadiansPerDegree + (thread.left ? 1 : -1) * (kTop - move.to.z) / thread.pitch * kTwoPi;
    ASSERT_TRUE(IsNear(move.to, {radius * std::cos(angle), radius * std::sin(angle), move.to.z}, 0.01));
    // The signed turn about the axis, right only while a move spans less than half a turn.
    turned += std::atan2(CrossXY(move.from, move.to), DotXY(move.from, move.to));
  }
  const bool counterClockwise = thread.external == thread.conventional;
  EXPECT_NEAR(turned / kTwoPi, counterClockwise ? thread.turns : -thread.turns, 1e-3);
  const auto [low, high] = std::minmax(cut.front().from.z, cut.back().to.z);
  EXPECT_NEAR(low, kTop - thread.Length(), 1e-4);
  EXPECT_NEAR(high, kTop, 1e-4);
}

void ExpectClearOfTheGroove(const Thread &thread, double radius, const Move &move) {
  // Room counts from the cut's radius towards air: outwards for an external thread, towards the
  // axis for an internal one.
  const double toAir = thread.external ? 1 : -1, room = (LengthXY(move.to) - radius) * toAir;
  if (std::min(move.from.z, move.to.z) > kTop + 1e-3) return;
  EXPECT_GE(room, -1e-3) << move.to;
  // A level move may lead into or out of the groove. One that changes height must stand a full
  // pitch off, or on the axis when the path's radius is less than that.
  if (std::abs(move.from.z - move.to.z) < 1e-4) return;
  EXPECT_GE(room + 1e-3, thread.external ? thread.pitch : std::min(thread.pitch, radius)) << move.to;
  EXPECT_LT(DistanceXY(move.from, move.to), 1e-4);
}

TEST(ThreadMilling, KeepsPitchHandAndDirectionAndLeavesTheGrooveBeforeItLifts) {
  Random random;
  for (int trial = 0; trial < Trials(200) && !HasFailure(); ++trial) {
    const Thread thread = RandomThread(random);
    SCOPED_TRACE(thread.Job());
    MillJob job = ReadJob(thread.Job());
    ASSERT_FALSE(ComputeJob(job));
    EXPECT_EQ(ProgramText(job).find("HELIX/") != std::string::npos, thread.records);
    const std::vector<Move> moves = MovesOf(job, 0.01);
    const auto cuts = [](const Move &move) { return std::abs(move.feed - kCutFeed) < 1 && move.from != move.to; };
    int step = 0;
    for (auto move = moves.begin(); move != moves.end();) {
      if (cuts(*move)) {
        const auto end = std::find_if_not(move, moves.end(), cuts);
        // The exchange hands over the run from move to end and steps the iterator past it. An
        // unbroken run counts as one step, so other moves must part the steps.
        ExpectHelix(thread, thread.RadiusOf(step++), {std::exchange(move, end), end});
      } else {
        // A way in belongs to the step to come, and the others to the last.
        const bool entering = move->feed > 0 && move->feed < kDepartureFeed - 1;
        ExpectClearOfTheGroove(thread, thread.RadiusOf(entering ? step : std::max(step - 1, 0)), *move++);
      }
    }
    EXPECT_EQ(step, thread.steps);
    EXPECT_GT(moves.back().to.z, kTop);
  }
}

// A block beside the boss, or the rim of a recess round it; both no higher than the boss.
struct Neighbour {
  BoundingBox block;
  double recess = 0;  // the radius, if it is one

  std::string Solid() const {
    const auto &[low, high] = block;
    if (recess > 0) return text_Format("solid plate %g %g rect -90 -90 90 90 circle 0 0 %g\n", low.z, high.z, recess);
    return text_Format("solid box %g %g %g %g %g %g\n", low.x, low.y, low.z, high.x, high.y, high.z);
  }
  double DistanceFrom(const Vec3 &place) const {
    if (recess > 0) return recess - LengthXY(place);
    const double x = std::max({block.min.x - place.x, place.x - block.max.x, 0.0});
    return std::hypot(x, std::max({block.min.y - place.y, place.y - block.max.y, 0.0}));
  }
};

Neighbour RandomNeighbour(const Thread &thread, Random &random) {
  // Hundredths survive the six digits of %g, so the solid in the job has the size that is measured
  // here.
  const auto rounded = [](double length) { return std::round(length * 100) / 100; };
  const double ground = kTop - thread.Length(), top = random.Chance() ? kTop : random.Real(ground + 0.1, kTop);
  const double away = thread.diameter / 2 + random.Magnitude(0.3, 5) * kToolRadius;
  if (random.Chance()) return {{{0, 0, ground}, {0, 0, top}}, rounded(away)};
  const Vec3 size{rounded(random.Magnitude(0.5, 12)), rounded(random.Magnitude(0.5, 12)), 0};
  // Half the diagonal is added so that the box keeps its gap to the boss in whichever direction it
  // lies.
  const double angle = random.Real(0, kTwoPi), out = away + Length(size) / 2;
  const Vec3 low{rounded(out * std::cos(angle) - size.x / 2), rounded(out * std::sin(angle) - size.y / 2), 0};
  return {{low + kAxisZ * ground, low + size + kAxisZ * top}};
}

TEST(ThreadMilling, SparesWhatStandsBesideItsBoss) {
  Random random;
  for (int trial = 0; trial < Trials(100) && !HasFailure(); ++trial) {
    Thread thread = RandomThread(random);
    thread.external = true;
    thread.width = random.Real(0.1, 8);
    const Neighbour neighbour = RandomNeighbour(thread, random);
    // What the widest step needs: its radius, a pitch to leave the groove and the tool's own
    // radius.
    const double ground = neighbour.block.min.z, reach = thread.RadiusOf(0) + thread.pitch + kToolRadius;
    const std::string text = text_Format("solid box -90 -90 %g 90 90 %g\nsolid prism %g %g circle 0 0 %g\n", ground - 9,
                                         ground, ground, kTop, thread.diameter / 2) +
                             neighbour.Solid() + thread.Job();
    SCOPED_TRACE(text);
    MillJob job = ReadJob(text);
    const bool isCut = !ComputeJob(job), hasRoom = neighbour.DistanceFrom({}) > reach + 0.1;
    double lowest = kTop;
    for (const Move &move : isCut ? MovesOf(job, 0.01) : std::vector<Move>()) {
      for (const Vec3 &place : {move.from, Midpoint(move.from, move.to), move.to}) {
        lowest = std::min(lowest, place.z);
        if (place.z > neighbour.block.max.z - 0.05) continue;
        ASSERT_GT(neighbour.DistanceFrom(place), kToolRadius - 0.03) << place;
      }
    }
    // With room the cut must reach the ground. Without it this compares ground with itself, so a
    // job that can't be computed passes too.
    EXPECT_NEAR(hasRoom ? lowest : ground, ground, 0.001);
  }
}

}  // namespace
