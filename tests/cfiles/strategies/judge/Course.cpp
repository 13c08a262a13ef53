/*
 * Reduces a job's toolpath to named numbers. MeasureCourse turns the job into straight moves,
 * decides which feed counts as cutting and picks out the cuts by it; the helpers then add their
 * measures to one map. Feeds are compared exactly, so kinds that share a feed each count the same
 * moves.
 */
#include "cfiles/strategies/judge/Course.h"

#include "ppg/posting.h"

namespace {

constexpr double kSagitta = 0.001;

void MeasureKinds(const MopFeedsSpeeds &feeds, std::span<const Move> moves, Measures &measures) {
  const std::pair<std::string, double> kinds[] = {{"plunge", feeds.plungeFeed},   {"approach", feeds.approachFeed},
                                                  {"engage", feeds.engageFeed},   {"cut", feeds.cutFeed},
                                                  {"retract", feeds.retractFeed}, {"depart", feeds.departureFeed}};
  for (const auto &[name, feed] : kinds) {
    double &length = measures[name].value, &drop = measures[name + "drop"].value;
    for (const Move &move : moves) {
      if (move.feed != feed) continue;
      length += Distance(move.from, move.to);
      drop += std::abs(move.to.z - move.from.z);
    }
  }
}

void MeasureExtent(std::span<const Move> cuts, Measures &measures) {
  BoundingBox box{cuts.front().from, cuts.front().from};
  for (const Move &cut : cuts) bbox_AddPoint(box, cut.to);
  for (int axis = 0; axis < 3; ++axis) {
    measures[std::string("start") + "xyz"[axis]] = {cuts.front().from[axis]};
    measures[std::string("end") + "xyz"[axis]] = {cuts.back().to[axis]};
  }
  // Above 0 when the cuts work outwards: from 2 off the middle to 10 off it gives 8.
  measures["spread"] = {DistanceXY(cuts.back().to, bbox_Centre(box)) - DistanceXY(cuts.front().from, bbox_Centre(box))};
  measures.insert({{"top", {box.max.z}}, {"bottom", {box.min.z}}, {"left", {box.min.x}}, {"right", {box.max.x}}});
}

void MeasureDirections(std::span<const Move> cuts, Measures &measures) {
  double length = 0, alongX = 0, drift = 0, turn = 0, corners = 0, passes = 0;
  const Move *last = nullptr;
  Vec3 start;
  for (const Move &cut : cuts) {
    const Vec3 way = InXY(cut.to - cut.from);
    const bool goesOn = last && last->to == cut.from;
    if (!goesOn) start = cut.from;
    passes += !goesOn;
    // The product of two unit vectors is the cosine of the turn: a right angle gives 0 and counts,
    // 30 degrees gives 0.87 and doesn't.
    corners += goesOn && DotXY(UnitOrZero(way), UnitOrZero(InXY(last->to - last->from))) < std::sqrt(0.5);
    length += Length(way);
    alongX += std::abs(way.x);
    drift += way.x;
    // Adds the triangle between the run's start and this cut. A square of side 10,
    // counter-clockwise from a corner, adds 0, 50, 50 and 0.
    turn += CrossXY(cut.from - start, way) / 2;
    last = &cut;
  }
  measures.insert({{"alongx", {alongX / length}}, {"drift", {drift / alongX}}, {"turn", {turn}}});
  measures.insert({{"corners", {corners}}, {"passes", {passes}}, {"moves", {double(cuts.size())}}});
}

double MeanTransferHeight(double cutFeed, std::span<const Move> moves) {
  double sum = 0, count = 0, mean = 0;
  bool hasCut = false;
  for (const Move &move : moves) {
    hasCut = hasCut || move.feed == cutFeed;
    // Taken over only when a cut follows, so the rapid moves after the last cut stay out of it.
    if (move.feed == cutFeed && count > 0) mean = sum / count;
    if (!hasCut || move.feed != 0 || InXY(move.from) == InXY(move.to)) continue;
    sum += move.to.z;
    ++count;
  }
  return mean;
}

}  // namespace

Measures MeasureCourse(const MillJob &job) {
  const MopFeedsSpeeds &feeds = *job.operations.back().record->feeds;
  const std::vector<Move> moves = MovesOf(job, kSagitta);
  const bool onlyPlunges = std::ranges::count(moves, feeds.cutFeed, &Move::feed) == 0;
  const double cutFeed = onlyPlunges ? feeds.plungeFeed : feeds.cutFeed;
  std::vector<Move> cuts;
  std::ranges::copy_if(moves, std::back_inserter(cuts),
                       [&](const Move &move) { return move.feed == cutFeed && move.from != move.to; });
  // Splitting gives one piece more than there are arcs.
  Measures measures{{"arcs", {Split(ProgramText(job), "\nCIRCLE/").size() - 1.0}},
                    {"transfer", {MeanTransferHeight(cutFeed, moves)}}};
  MeasureKinds(feeds, moves, measures);
  // The measures below read the first and the last cut, so they need at least one.
  if (cuts.empty()) return measures;
  MeasureExtent(cuts, measures);
  MeasureDirections(cuts, measures);
  return measures;
}
