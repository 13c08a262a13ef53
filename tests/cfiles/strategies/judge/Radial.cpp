/*
 * Follows the motions of one operation as station, angle and radius about the rotary axis and
 * measures them there. TurnsOf turns the CL text into a chain of Turns, each starting where the
 * last one ended; MeasureRadially sorts them by feed and gives the cuts to MeasureCuts. For a
 * part, DropOnto then turns the triangles under the tool, so that an ordinary upright drop finds
 * the radius at which it rests.
 */
#include "cfiles/strategies/judge/Radial.h"

#include <set>

#include "cfiles/strategies/judge/OnPart.h"

namespace {

constexpr double kDrops = 400;

struct Pose {
  double station = 0, angle = 0, radius = 0;  // the angle 0 is up
};

struct Turn {
  Pose from, to;
  double feed = 0;

  Pose At(double t) const {
    return {std::lerp(from.station, to.station, t), std::lerp(from.angle, to.angle, t),
            std::lerp(from.radius, to.radius, t)};
  }
};

struct Table {
  Vec3 centre, axis;

  // Needs a level axis of unit length. With the centre at the origin and the axis along x, the
  // point (3, -4, 0) has station 3, angle 90 degrees and radius 4. The station is not counted from
  // the centre, which is why PlaceOf takes the centre's own off again.
  Pose PoseOf(const Vec3 &point) const {
    const double side = Dot(point - centre, Cross(axis, kAxisZ)), up = point.z - centre.z;
    return {Dot(point, axis), std::atan2(side, up), std::hypot(side, up)};
  }
  Vec3 Outward(double angle) const { return kAxisZ * std::cos(angle) + Cross(axis, kAxisZ) * std::sin(angle); }
  Vec3 PlaceOf(const Pose &pose) const {
    return centre + axis * (pose.station - Dot(centre, axis)) + Outward(pose.angle) * pose.radius;
  }

  // The triangles near the tool as it sees them, with the table turned to bring it upright over the origin.
  Soup Under(const Pose &pose, double reach, const Soup &part) const {
    const Vec3 up = Outward(pose.angle);
    // The origin lies on the rotary axis, so the height of a tip in this frame is its radius.
    const CoordFrame frame{PlaceOf({pose.station, 0, 0}), {axis, Cross(up, axis), up}};
    Soup near;
    for (Triangle corners : part) {
      for (Vec3 &corner : corners) corner = ToLocal(frame, corner);
      const BoundingBox box = tri_Box(corners);
      // Keeps a triangle unless its box lies wholly beyond the reach on one side.
      if (std::max({box.min.x, box.min.y, -box.max.x, -box.max.y}) <= reach) near.push_back(corners);
    }
    return near;
  }
};

std::vector<Turn> TurnsOf(const MillJob &job, int operation, const Table &table, Worst &lean) {
  std::vector<Turn> turns;
  for (const Motion &motion : RunCl(ProgramText(job), job.metric)) {
    if (motion.operation != operation) continue;
    const Vec3 tip = job.placement.Undo(motion.end);
    const Vec3 toolAxis = ToLocal(job.placement.frame.axes, motion.toolAxis);
    Pose pose = table.PoseOf(tip);
    pose.angle = table.PoseOf(table.centre + toolAxis).angle;  // a tip on the axis does not tell
    // The angle comes from the tool axis and the radius from the tip, so the second distance grows
    // when the tip is off the line along which the tool points.
    lean.Take(Distance(toolAxis, table.Outward(pose.angle)) + Distance(tip, table.PlaceOf(pose)), tip);
    // The first motion has no known start and becomes a turn in place.
    const Pose from = turns.empty() ? pose : turns.back().to;
    // Takes the short way round and lets angles run past a full turn: from 170 to -170 degrees
    // becomes 170 to 190, not a turn back by 340.
    pose.angle = from.angle + std::remainder(pose.angle - from.angle, kTwoPi);
    turns.push_back({from, pose, motion.state.feed / job.placement.scale});
  }
  return turns;
}

double RadiusOfAll(const MillJob &job, const Table &table) {
  double radius = 0;
  for (const Triangle &corners : job.part ? SoupOf(*job.part) : Soup{}) {
    // Distance from an axis is greatest at a corner, for triangles as for the box, so corners are
    // enough.
    for (const Vec3 &corner : corners) radius = std::max(radius, table.PoseOf(corner).radius);
  }
  const BoundingBox box = job_BoxesOf(WorkpieceOf(job)).stock;
  for (int i = 0; i < 8 && job.stock; ++i) {
    // The three bits of i choose the lower or upper side in x, y and z.
    const Vec3 corner{(i & 1 ? box.min : box.max).x, (i & 2 ? box.min : box.max).y, (i & 4 ? box.min : box.max).z};
    radius = std::max(radius, table.PoseOf(corner).radius);
  }
  return radius;
}

void MeasureCuts(std::span<const Turn> cuts, const Table &table, Measures &measures) {
  const auto extremes = [&](const char *least, const char *most, double Pose::*value, double factor) {
    const auto of = [&](const Turn &cut) { return cut.to.*value; };
    // Looks at the ends of all cuts, and below also at the start of the first. There must be at
    // least one cut.
    const auto [low, high] = std::ranges::minmax(cuts, {}, of);
    measures[least].value = std::min(of(low), cuts[0].from.*value) * factor;
    measures[most].value = std::max(of(high), cuts[0].from.*value) * factor;
  };
  extremes("bottom", "top", &Pose::radius, 1);
  extremes("low", "high", &Pose::station, 1);
  extremes("first", "last", &Pose::angle, kDegreesPerRadian);
  measures["start"].value = cuts.front().from.station;
  measures["end"].value = cuts.back().to.station;
  std::set<long> radii;
  for (const Turn &cut : cuts) {
    const double turn = (cut.to.angle - cut.from.angle) * kDegreesPerRadian;
    measures["cut"].value += Distance(table.PlaceOf(cut.from), table.PlaceOf(cut.to));
    measures["turn"].value += turn;
    measures["turned"].value += std::abs(turn);
    measures["widest"].value = std::max(measures["widest"].value, std::abs(turn));
    // Radii of 12.341 and 12.344 both become 1234 and make one layer.
    radii.insert(std::lround(100 * cut.to.radius));
  }
  measures["layers"].value = double(radii.size());
}

void DropOnto(const Soup &part, const MillToolRecord &tool, const ShapeSpec &spec, const Table &table,
              std::span<const Turn> turns, double cutFeed, Measures &measures) {
  const double slack = spec.tolerance + 2 * spec.Sagitta();
  const auto restAt = [&](const Pose &pose, double by) {
    const Soup near = table.Under(pose, DropOfGrown(tool, by, {}).Reach(), part);
    // Where nothing lies under the tool it may go down to the axis, but no further, hence the 0.
    return std::max(DropOfGrown(tool, by, near).TipAt({}).value_or(-HUGE_VAL) + by, 0.0);
  };
  Worst sunk, loose;
  const double stride = turns.size() / kDrops;
  // Spreads the drops evenly over the turns, whatever their length. With 1000 turns the stride is
  // 2.5, so the second drop is halfway through the third turn; with 100 each turn gets four.
  for (double at = 0; at < turns.size(); at += stride) {
    const Turn &turn = turns[std::size_t(at)];
    const Pose pose = turn.At(at - std::floor(at));
    sunk.Take(restAt(pose, spec.allowance - slack) - pose.radius, table.PlaceOf(pose));
    if (turn.feed == cutFeed)
      loose.Take(turn.to.radius - restAt(turn.to, spec.allowance + slack), table.PlaceOf(turn.to));
  }
  measures["sunk"] = {sunk.depth, sunk.where};
  measures["loose"] = {loose.depth, loose.where};
}

}  // namespace

Measures MeasureRadially(const MillJob &job, int operation, const ShapeSpec &spec) {
  const MillJob &written = job.AsWritten();
  const JobOperation &own = written.operations[operation];
  const Table table{own.machine.primaryCentre, own.machine.primaryAxis};
  const double cutFeed = own.record->feeds->cutFeed, plungeFeed = own.record->feeds->plungeFeed;
  Worst lean;
  std::vector<Turn> turns = TurnsOf(job, operation, table, lean), cuts;
  // The last position counts for the transfer even if no rapid leads there. The operation must
  // have at least one motion.
  Measures measures{{"lean", {lean.depth, lean.where}}, {"transfer", {turns.back().to.radius}}, {"plunge", {HUGE_VAL}}};
  double lastFeed = 0;
  for (Turn &turn : turns) {
    // Feeds that went through text and scaling are seldom exact. Setting them to cutFeed lets the
    // comparisons here and in DropOnto be exact.
    if (std::abs(turn.feed - cutFeed) < cutFeed / 100) turn.feed = cutFeed;
    if (turn.feed == cutFeed) cuts.push_back(turn);
    // Only the first cut after another feed begins a pass.
    if (turn.feed == cutFeed && lastFeed != cutFeed) ++measures["passes"].value;
    double &transfer = measures["transfer"].value;
    if (turn.feed == 0) transfer = std::min({transfer, turn.from.radius, turn.to.radius});
    double &plunge = measures["plunge"].value;
    // Stays at HUGE_VAL if nothing moves at the plunge feed.
    if (std::abs(turn.feed - plungeFeed) < plungeFeed / 100) plunge = std::min(plunge, turn.to.radius);
    lastFeed = turn.feed;
  }
  measures["clear"].value = measures["transfer"].value - RadiusOfAll(written, table);
  if (!cuts.empty()) MeasureCuts(cuts, table, measures);
  if (spec.kind == "part")
    DropOnto(SoupOf(*written.part), *own.record->tool->mill, spec, table, turns, cutFeed, measures);
  return measures;
}
