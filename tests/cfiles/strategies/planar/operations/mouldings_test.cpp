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
      const double wider = random.Chance(0.2) ? 0 : random.Real(0.2, 4), higher = random.Real(0.3, 6);
      corners.push_back(corners.back() + Vec3{wider, higher, 0});
    }
    corners.back().x += 1;
  }

  double Height() const { return corners.back().y; }
  double RadiusAt(double height) const {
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

  double Distance() const { return bit.RadiusAt(depth) - width; }
  // How much farther a tool goes into the part than the last level does, at any height below its top.
  double Excess(double toolDistance, double tip) const {
    double excess = -DBL_MAX;
    for (double height = 0; height < -tip; height += 0.1) {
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
    isInPart = isInPart != (trace_ClassifyPoint(place, *curve.trace) == Containment::Inside);
  }
  return isInPart ? -distance : distance;
}

std::string JobOf(const Moulding &moulding, Random &random) {
  const auto one = [&](std::initializer_list<const char *> texts) {
    return texts.begin()[random.Int(0, std::ssize(texts) - 1)];
  };
  std::string text = one({"region rect -40 -25 40 25\n", "region circle 0 0 30\n", "region rect -40 -25 40 25 8\n"});
  if (random.Chance()) text = text_Format("region random 60 %d oriented\n", random.Int(1, 9999));
  text += text_Format(
      "tool flat:20\noperation %s\ncut cutSide 0\ncut roughDepth %.17g\ncut roughStepdown %.17g\ncut stock %.17g\n",
      one({"Profiling", "AdvancedProfiling"}), moulding.depth, moulding.depth / random.Real(0.8, 6), -moulding.width);
  text += text_Format("entry leadsOnEveryLevel %d\nentry engageKind %s\nentry retractKind %s\nentry linkMode %d\n",
                      random.Int(0, 1), one({"0", "4", "5"}), one({"0", "4", "5"}), random.Int(0, 1));
  if (random.Chance())
    text +=
        "cut totalCutWidth 6\ncut cutStep 2.5\ncut roughWidth 4\ncut roughStep 2\ncut finishWidth 2\ncut finishStep "
        "1\n";
  return text + one({"", "placed\n"}) + one({"", "cut finishOnlyAtBottom 1\n"});
}

TEST(Profiling, NoLevelOfAMouldingCutsWhatTheLastLeaves) {
  Random random;
  for (int trial = 0; trial < Trials(200) && !HasFailure(); ++trial) {
    const Moulding moulding(random);
    const std::string text = JobOf(moulding, random);
    std::string bitText;
    for (const Vec3 &corner : moulding.bit.corners) bitText += text_Format("%g,%g ", corner.x, corner.y);
    SCOPED_TRACE(text + bitText);
    MillJob job = ReadJob(text);
    moulding.bit.Become(job.placement.scale, *job.tools.head->mill);
    if (ComputeJob(job)) continue;
    double nearest = DBL_MAX;
    for (const Move &move : MovesOf(job, 0.001)) {
      const double steps = std::ceil(Distance(move.from, move.to));
      for (double i = 0; i <= steps; ++i) {
        const Vec3 tip = Lerp(move.from, move.to, i / std::max(steps, 1.0));
        const double distance = DistanceFromPart(tip, job);
        ASSERT_LE(moulding.Excess(distance, tip.z), 0.05) << tip;
        if (tip.z < 0.001 - moulding.depth) nearest = std::min(nearest, distance);
      }
    }
    EXPECT_NEAR(nearest, moulding.Distance(), 0.05);
  }
}

}  // namespace
