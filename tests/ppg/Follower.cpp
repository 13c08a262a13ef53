/*
 * Runs a post's NC output on a simulated machine and compares the resulting motions with those of
 * the CL program. CutsAsAsked hands both lists to Follower, which takes the asked motions in order
 * and consumes machine motions for each: several may answer one curve, and none a move to where
 * the tool already stands. A difference beyond the tolerances throws, and CutsAsAsked turns the
 * exception into a failure with the listing. TurnsAsAsked has a walk of its own, since there the
 * table turns and points are turned back before they are compared.
 */
#include "ppg/Follower.h"

#include <cmath>
#include <stdexcept>

#include "cfiles/base/geometry/bs.h"
#include "ppg/posting.h"
#include "support/files.h"

Machinery::Machinery(Owned<PostDefinition> post, bool startsAtZero) : definition(std::move(post)) {
  // Read through the member, because post has been moved from by now.
  const PostDefinition &d = *definition;
  machine = {.metric = d.GENERAL_Units != 0,
             .absoluteCentres = d.CIRCLE_ArcCenterCoordinate == kCenterAbsolute,
             .modalCentres = d.CIRCLE_Modal != 0,
             .startsAtZero = startsAtZero,
             .countsMicrons = d.MOTION_ScaleFactorX == 1000,
             .tableTurnsBack = d.GENERALMOTION_ScaleFactor < 0};
  // Microns and millimetres come out alike: 3 decimals at scale 1 give 0.001, and so do 0 decimals
  // at scale 1000.
  digit = std::pow(0.1, d.MOTION_NumOfDecimalPlaces) / std::abs(d.MOTION_ScaleFactorX);
  directions = {std::copysign(1, d.MOTION_ScaleFactorX), std::copysign(1, d.MOTION_ScaleFactorY), 1};
  feedDigit = std::pow(0.1, d.FEEDRATE_NumOfDecimalPlaces);
}

OwnPost::OwnPost(const std::string &name) : Machinery(ReadPost(SourcePath("tests/ppg/posts/" + name + ".spm"))) {
  if (name == "comma") UseDecimalComma();
}

// Runs for each OwnPost, with a comma or not, so that posts written afterwards have points again.
OwnPost::~OwnPost() { post_SetDecimalChar("."); }

void OwnPost::UseDecimalComma() {
  post_SetDecimalChar(",");
  machine.decimalComma = true;
}

namespace {

// Follows the machine's motions along those that the CL program asks for; throws where they part.
class Follower {
 public:
  Follower(const Machinery &chosen, std::vector<Motion> made)
      : setup(chosen), digit(setup.digit), motions(std::move(made)) {
    // Blocks that turn only the table go here too, since they start and end at the same point.
    std::erase_if(motions, [](const Motion &m) { return m.kind == Motion::Line && m.start == m.end; });
  }

  void Follow(const std::vector<Motion> &wanted) {
    for (const Motion &motion : wanted) {
      asked = &motion;
      motion.kind == Motion::Line ? Line() : motion.kind == Motion::Curve ? Curve() : Hole();
      SettleTie();
    }
    Check(next == motions.size(), "the machine goes on");
  }

 private:
  // Rounding to the last digit shifts a coordinate by up to half of it. At a digit of 0.001 the
  // tolerance is 0.0005001, so that an exact half still passes.
  bool Same(const Vec3 &a, const Vec3 &b) const { return bs_PointsEqualTol(a, b, 0.5001 * digit); }
  bool NextIsLineTo(const Vec3 &point) const {
    return next < motions.size() && motions[next].kind == Motion::Line && Same(motions[next].end, point);
  }

  // Consumes one machine motion. The reference stays good while next advances, because motions
  // keeps its size after the constructor. With a feedDigit of 0.1 the usual slack lets a feed
  // differ by 0.051.
  const Motion &Take(double feedSlack = 0.51) {
    Check(next < motions.size(), "the machine has stopped");
    const Motion &made = motions[next++];
    const MachineState &is = made.state, &should = asked->state;
    Check(std::abs(is.feed - should.feed) <= feedSlack * setup.feedDigit, "another feed");
    Check(is.spindle == should.spindle && is.coolant == should.coolant && is.tool == should.tool,
          "spindle, coolant or tool");
    at = made.end;
    return made;
  }

  // A move may come to nothing only where the tool is already there.
  bool IsThere(const Vec3 &point) const {
    // Before the first motion, and after a tool change unless the machine starts at zero, the
    // place does not count and the move has to be written.
    const bool sameTool = next > 0 && (motions[next - 1].state.tool == asked->state.tool || setup.machine.startsAtZero);
    return sameTool && Same(at, point);
  }

  // A point halfway between two digits is reached on either.
  void SettleTie() {
    while (NextIsLineTo(asked->end) && Same(motions[next].start, asked->end)) at = motions[next++].end;
  }

  // From hole to hole the tool may cross higher than it is asked to.
  bool CrossesAbove(const Vec3 &point) const {
    const bool betweenHoles = next > 0 && next < motions.size() && motions[next - 1].kind == Motion::Hole &&
                              motions[next].kind == Motion::Hole;
    // The asked move is then skipped without touching at, which keeps the true, greater height.
    return betweenHoles && asked->state.feed == 0 && Same(InXY(at), InXY(point)) && at.z > point.z;
  }

  void Line() {
    if (IsThere(asked->end) || CrossesAbove(asked->end)) return;
    Check(NextIsLineTo(asked->end), "no straight move to there");
    Take();
  }

  // The loop needs both of its conditions. A full circle ends where it starts, so the place alone
  // would stop it at angle 0, and the angle alone is known only to within the slack. Two half
  // circles give pi, then two pi, and there it stops.
  void Curve() {
    if (!IsThere(asked->start) && NextIsLineTo(asked->start)) Take();
    Check(IsThere(asked->start), "the curve starts elsewhere");
    // Three digits of arc as an angle: 0.003 at radius 10 is 0.0003 radians.
    const double slack = 3 * digit / std::min(Radius(asked->start), Radius(asked->end));
    double angle = 0;
    while (angle < asked->sweep - slack || !Same(at, asked->end)) angle = Along(Take(), angle);
    Check(angle < asked->sweep + slack, "a turn too many");
  }

  double Radius(const Vec3 &point) const { return Length(Cross(point - asked->centre, asked->axis)); }

  // Gives the angle that the machine has reached on the curve. Ends, centre and radius are each rounded.
  double Along(const Motion &made, double angle) {
    // atan2 follows steps of less than half a turn only. A full circle in one block makes 45
    // degrees a step.
    constexpr int kSamples = 8;
    Check(made.kind != Motion::Hole, "a hole");
    for (int i = 1; i <= kSamples; ++i) {
      const double share = 1.0 * i / kSamples;
      const Vec3 point =
          made.kind == Motion::Line ? Lerp(made.start, made.end, share) : made.PointAt(made.sweep * share);
      const Vec3 a = Cross(asked->PointAt(angle) - asked->centre, asked->axis),
                 b = Cross(point - asked->centre, asked->axis);
      angle += std::atan2(Dot(Cross(a, b), asked->axis), Dot(a, b));
      // On a flat circle the way per radian equals the radius, so steepness is 2 and the limit 2.5
      // digits times doubt. On a helix an error in the angle shifts the height as well, and the
      // limit grows.
      const double steepness = 1 + Distance(asked->PointAt(angle + 1e-3), asked->PointAt(angle)) / 1e-3 / Radius(point);
      Check(Distance(point, asked->PointAt(angle)) < 1.25 * digit * steepness * made.doubt, "off the curve");
    }
    return angle;
  }

  void Hole() {
    // A start that is not finite means that the tool comes from the reference point. This move is
    // consumed without Take, so its feed and state are not compared. With feedFrom 3, a hole at
    // height 0 and a digit of 0.001 it may end no lower than 2.998.
    if (next < motions.size() && !IsFinite(motions[next].start)) {
      const Motion &down = motions[next++];
      Check(down.end.z >= std::max(asked->feedFrom, asked->end.z + digit) - 2 * digit, "a new tool comes down too far");
    }
    const Motion &made = Take(5);  // a tap's feed is speed times a pitch of six decimals
    Check(made.kind == Motion::Hole && made.cycle == asked->cycle, "another cycle");
    Check(Same(InXY(made.end), InXY(asked->end)), "a hole elsewhere");
    for (const auto value : {&Motion::feedFrom, &Motion::bottom, &Motion::q, &Motion::dwell}) {
      Check(std::abs(made.*value - asked->*value) <= 1.001 * digit, "height, peck, shift or dwell");
    }
    // Take left at on the hole's programmed end, but the tool has withdrawn to left.
    at.z = made.left;
    if (setup.machine.startsAtZero && !Same(at, asked->end) && NextIsLineTo(asked->end)) at = motions[next++].end;
  }

  void Check(bool holds, const char *what) const {
    if (holds) return;
    const std::string last = next > 0 ? motions[next - 1].source : "the start";
    throw std::runtime_error(what + (" at " + asked->source + ", at or after " + last));
  }

  // Only a reference, so the Machinery has to outlive the Follower. It stands before digit, which
  // is initialised from it.
  const Machinery &setup;
  const double digit;
  std::vector<Motion> motions;
  std::size_t next = 0;
  Vec3 at;
  const Motion *asked = nullptr;
};

// As a machine has to move whose axes point the other way.
std::vector<Motion> Mirrored(std::vector<Motion> motions, const Vec3 &directions) {
  const auto mirrored = [&](const Vec3 &v) { return Vec3{v.x * directions.x, v.y * directions.y, v.z * directions.z}; };
  const double turned = directions.x * directions.y * directions.z;
  for (Motion &motion : motions) {
    motion.start = mirrored(motion.start);
    motion.end = mirrored(motion.end);
    motion.centre = mirrored(motion.centre);
    // Mirroring one axis reverses the sense of a turn: with X reversed the axis (0, 0, 1) becomes
    // (0, 0, -1). With X and Y both reversed turned is 1 and it stays.
    motion.axis = mirrored(motion.axis) * turned;
  }
  return motions;
}

}  // namespace

testing::AssertionResult CutsAsAsked(const Machinery &setup, const std::string &cl) {
  const Posted posted = Post(*setup.definition, cl);
  try {
    if (posted.errors + posted.warnings > 0 || !posted.notes.empty()) throw std::runtime_error("errors or warnings");
    Follower(setup, RunNc(posted.nc, setup.machine))
        .Follow(Mirrored(RunCl(cl, setup.machine.metric), setup.directions));
  } catch (const std::exception &fault) {
    return testing::AssertionFailure() << posted.listing << fault.what();
  }
  return testing::AssertionSuccess();
}

namespace {

// Over the part, which turns about X: the way of the tip in a minute.
double SpeedOverPart(const Motion &from, const Motion &to, const Vec3 &centre) {
  constexpr int kSteps = 500;
  const auto onPart = [&](double share) {
    const double table = std::lerp(from.table, to.table, share);
    return bs_RotateVector(Lerp(to.start, to.end, share) - centre, kAxisX, -table * kRadiansPerDegree);
  };
  double length = 0;
  for (int i = 0; i < kSteps; ++i) length += Distance(onPart(1.0 * i / kSteps), onPart((i + 1.0) / kSteps));
  // An inverse-time feed is one over the minutes taken: a way of 10 at F2 takes half a minute,
  // which is 20 a minute.
  return length * to.state.feed;
}

}  // namespace

testing::AssertionResult TurnsAsAsked(const Machinery &setup, const std::string &cl, const Vec3 &centre) {
  const Posted posted = Post(*setup.definition, cl);
  const auto failure = [&](const std::string &what) { return testing::AssertionFailure() << posted.listing << what; };
  // Warnings pass here, unlike in CutsAsAsked.
  if (posted.errors > 0) return failure("errors");
  const std::vector<Motion> made = RunNc(posted.nc, setup.machine);
  auto next = made.begin();
  for (const Motion &asked : RunCl(cl, setup.machine.metric)) {
    const auto back = [&](const Vec3 &v) { return bs_RotateVector(v, kAxisX, -next->table * kRadiansPerDegree); };
    const auto isThere = [&] {
      return Distance(centre + back(next->end - centre), asked.end) < 2 * setup.digit &&
             (asked.toolAxis == Vec3{} || Distance(back(kAxisZ), asked.toolAxis) < 2e-5);
    };
    for (; next != made.end() && !isThere(); ++next) {
      if (next->start != next->end) return failure(asked.source + " at " + next->source);  // not only the table moves
    }
    if (next == made.end()) return failure("not reached: " + asked.source);
    const double feed = next->inverseTime ? SpeedOverPart(*std::prev(next), *next, centre) : next->state.feed;
    // A speed summed from chords gets one per cent; a feed written directly has to be equal.
    const double slack = next->inverseTime ? 0.01 * asked.state.feed : 0;
    if (std::abs(feed - asked.state.feed) > slack || next->state.spindle != asked.state.spindle)
      return failure("feed or speed: " + next->source);
    ++next;
  }
  return next == made.end() ? testing::AssertionSuccess() : failure("the machine goes on: " + next->source);
}
