/*
 * Cuts profiles with random form tools that widen from the tip up, and checks that no level takes
 * away what the last one should leave. A job is read from text with a plain flat tool, the random
 * bit then takes that tool's place, and only after that is the job computed. The tests walk along
 * the resulting moves, measure the signed distance of the tip from the part and compare it with
 * the bit's radius at the height in question. One test covers tools that reach well over the
 * curve, the other small fits below half a millimetre.
 */
#include "cfiles/base/text/text.h"
#include "cfiles/strategies/judge/moves.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// Wider and wider from its tip up.
struct Bit {
  std::vector<Vec3> corners;  // the radius and the height

  explicit Bit(Random &random) : corners{{0, 0, 0}, {random.Chance() ? 0 : random.Real(0.5, 5), 0, 0}} {
    for (int i = random.Int(1, 5); i > 0; --i) {
      // One stretch in five is upright. Each is at least 0.3 high, so heights strictly increase
      // above the tip and RadiusAt never divides by zero.
      const double wider = random.Chance(0.2) ? 0 : random.Real(0.2, 4), higher = random.Real(0.3, 6);
      corners.push_back(corners.back() + Vec3{wider, higher, 0});
    }
    // Moves the top corner out by 1, so that the last stretch always slopes.
    corners.back().x += 1;
  }

  double Height() const { return corners.back().y; }
  double RadiusAt(double height) const {
    // Finds the first corner above the height and interpolates from the one before it: between (2,
    // 0) and (4, 6) a height of 3 gives radius 3. The height must not be negative, or there would
    // be no corner before. At 0 a flat tip gives its outer radius, and from the top up the last
    // radius holds.
    const auto above = std::ranges::find_if(corners, [&](const Vec3 &corner) { return corner.y > height; });
    if (above == corners.end()) return corners.back().x;
    const Vec3 &low = above[-1];
    return std::lerp(low.x, above->x, (height - low.y) / (above->y - low.y));
  }
  void Become(double scale, MillToolRecord &tool) const {
    const Owned<Trace> profile = Polyline(corners);
    ASSERT_OK(MTOOL_Rebuild({.diameter = 2 * corners.back().x * scale,
                             .fluteLength = Height() * scale,
                             .totalLength = 90 * scale,
                             .shape = MillToolShape::UserDefined,
                             .profile = profile.get()},
                            tool));
  }
};

struct Moulding {
  Bit bit;
  double depth, width;  // the tool reaches so far over the curve

  explicit Moulding(Random &random)
      : bit(random),
        depth(random.Real(0.5, 1) * bit.Height()),
        width(random.Real(0.05, 1) * (bit.RadiusAt(depth) - bit.RadiusAt(0))) {}

  // Where the tip runs on the last level: with a radius of 8 at the stock's top and a width of 3
  // over the curve, it is 5 away.
  double Distance() const { return bit.RadiusAt(depth) - width; }
  // How much farther a tool goes into the part than the last level does, at any height below its top.
  double Excess(double toolDistance, double tip) const {
    double excess = -DBL_MAX;
    for (double height = 0; height < -tip; height += 0.1) {
      // The same spot is seen from the tip of the last level: with depth 10, a tip at -4 and a
      // height of 1, it is 7 above that tip. Taking Distance from the radius there gives how far
      // the last level may reach into the part. The loop ends at z 0, so a tip above the stock
      // yields -DBL_MAX and passes.
      const double wanted = bit.RadiusAt(std::max(height + tip + depth, 0.0)) - Distance();
      excess = std::max(excess, bit.RadiusAt(height) - toolDistance - wanted);
    }
    return excess;
  }
};

// Below 0 in the part, which lies on the left of all curves.
double DistanceFromPart(const Vec3 &place, const MillJob &job) {
  double distance = DBL_MAX;
  bool isInPart = false;
  for (const TraceListNode &curve : job.AsWritten().curves) {
    distance = std::min(distance, trace_FindClosestElement(place, *curve.trace).distance);
    // Each curve around the place turns the answer over, so a place inside both an outline and a
    // window in it is not in the part.
    isInPart = isInPart != (trace_ClassifyPoint(place, *curve.trace) == Containment::Inside);
  }
  return isInPart ? -distance : distance;
}

std::string JobOf(const Moulding &moulding, Random &random) {
  const std::string odd = text_Format("region random 60 %d oriented", random.Int(1, 9999));
  const std::vector<std::string> choices[] = {
      {"region rect -40 -25 40 25", "region circle 0 0 30", "region rect -40 -25 40 25 8", odd},
      {"tool flat:20\noperation Profiling", "tool flat:20\noperation AdvancedProfiling"},
      {"", "cut totalCutWidth 6\ncut cutStep 2.5",
       "cut roughWidth 4\ncut roughStep 2\ncut finishWidth 2\ncut finishStep 1"},
      {"", "cut finishOnlyAtBottom 1"},
      {"", "entry leadsOnEveryLevel 0"},
      {"", "entry engageKind 4"},
      {"", "entry linkMode 1"},
      {"", "placed"}};
  std::string text;
  // Takes one line from each list, where an empty one leaves the default.
  for (const std::vector<std::string> &lines : choices) text += lines[random.Int(0, std::ssize(lines) - 1)] + "\n";
  // The negative stock lets the tool reach over the curve by the moulding's width. The stepdown
  // ranges from more than the whole depth, for a single level, to a sixth of it.
  return text + text_Format("cut roughDepth %.17g\ncut roughStepdown %.17g\ncut stock %.17g\n", moulding.depth,
                            moulding.depth / random.Real(0.8, 6), -moulding.width);
}

TEST(Profiling, NoLevelOfAMouldingCutsWhatTheLastLeaves) {
  Random random;
  for (int trial = 0; trial < Trials(40) && !HasFailure(); ++trial) {
    const Moulding moulding(random);
    if (moulding.width < 0.51) continue;  // a fit
    const std::string text = JobOf(moulding, random);
    SCOPED_TRACE(text + testing::PrintToString(moulding.bit.corners));
    MillJob job = ReadJob(text);
    moulding.bit.Become(job.placement.scale, *job.tools.head->mill);
    ASSERT_FALSE(ComputeJob(job));
    double nearest = DBL_MAX;
    for (const Move &move : MovesOf(job, 0.001)) {
      // Samples are at most 1 apart and include both ends. A move of no length is still tested
      // once, and the max below keeps it from dividing by zero.
      const double steps = std::ceil(Distance(move.from, move.to));
      for (double i = 0; i <= steps; ++i) {
        const Vec3 tip = Lerp(move.from, move.to, i / std::max(steps, 1.0));
        const double distance = DistanceFromPart(tip, job);
        ASSERT_LE(moulding.Excess(distance, tip.z), 0.05) << tip;
        if (tip.z < 0.001 - moulding.depth) nearest = std::min(nearest, distance);
      }
    }
    // Staying away from the part altogether would pass the check above, so the last level must
    // also come as near as it was asked to.
    EXPECT_NEAR(nearest, moulding.Distance(), 0.05);
  }
}

// A mill with a thicker shank, too, may be drawn.
TEST(Profiling, EachLevelKeepsToTheCurveWhereLittleIsTakenOffForAFit) {
  Random random;
  for (int trial = 0; trial < Trials(20) && !HasFailure(); ++trial) {
    const Bit bit(random);
    const double fit = random.Real(0, 0.49), stepdown = bit.Height() / random.Real(0.8, 6);
    const std::string text =
        text_Format("region circle 0 0 30\ntool flat:20\noperation Profiling\n%scut roughDepth %.17g\n",
                    random.Chance() ? "placed\n" : "", bit.Height()) +
        text_Format("cut roughStepdown %.17g\ncut stock %.17g\n", stepdown, -fit);
    SCOPED_TRACE(text + testing::PrintToString(bit.corners));
    MillJob job = ReadJob(text);
    bit.Become(job.placement.scale, *job.tools.head->mill);
    ASSERT_FALSE(ComputeJob(job));
    std::map<int, double> nearest;  // by the height in 0.001 mm
    for (const Move &move : MovesOf(job, 0.001)) {
      const bool isLevel = move.to.z < 0 && std::abs(move.from.z - move.to.z) < 0.001;
      if (!isLevel) continue;
      // Heights are rounded to whole thousandths, so that small differences do not split one level
      // in two. An entry that exists is kept, and only its distance may shrink.
      const auto known = nearest.try_emplace(static_cast<int>(std::lround(1000 * move.to.z)), DBL_MAX).first;
      known->second = std::min(known->second, DistanceFromPart(move.to, job));
    }
    EXPECT_FALSE(nearest.empty());
    // Here each level follows the curve with its own radius at the stock's top: a tip at z -2 has
    // the key -2000 and is held to RadiusAt(2) less the fit.
    for (const auto &[height, distance] : nearest) EXPECT_NEAR(distance, bit.RadiusAt(-0.001 * height) - fit, 0.05);
  }
}

}  // namespace
