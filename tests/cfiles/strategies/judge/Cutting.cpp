/*
 * Cuts the needles with the moves piece by piece and turns what comes off into named measures.
 * CutAndMeasure splits each move and hands the pieces to Cutting::Take, which gathers the loss of
 * all needles in one Chip and passes it on to Engagement, for the width of the cut, and to Ramps,
 * for runs of falling moves. Pieces must come in the order of the program, since the needles stay
 * cut and retracts, runs and lengths build on the piece before. The reports come last, as they
 * close the run and the length still open.
 */
#include "cfiles/strategies/judge/Cutting.h"

#include <set>

#include "cfiles/strategies/judge/Shape.h"

namespace {

// What a move has taken.
struct Chip {
  double bite = 0;                                    // square to the tool
  double rightmost = HUGE_VAL, leftmost = -HUGE_VAL;  // from the way
  double volume = 0;
  double core = 0;      // of the area under the middle of the tool, what has lost more than the tool's radius
  double byFlutes = 0;  // the bite, without what only the shank touches

  // Joins only the extents to the sides. An empty Chip has its rightmost above its leftmost, so it
  // changes nothing here and is known by that later.
  void Add(const Chip &other) {
    rightmost = std::min(rightmost, other.rightmost);
    leftmost = std::max(leftmost, other.leftmost);
  }
};

// Single moves are too short to tell by the needles that they meet, so the way is judged in pieces.
class Engagement {
 public:
  Engagement(double toolRadius, double cellSize) : radius(toolRadius), cell(cellSize) {}

  void Add(double length, const Chip &chip) {
    piece.Add(chip);
    pending += length;
    if (pending >= std::max(radius, 4 * cell)) EndPiece();
  }

  void Report(Measures &measures) {
    // The rest since the last full piece would otherwise be missing from the sums.
    EndPiece();
    const double all = air + slot + climb + conventional;
    const auto share = [](double part, double whole) { return Measure{whole > 0 ? part / whole : 0}; };
    measures["length"] = {all};
    measures["air"] = share(air, all);
    measures["slot"] = share(slot, all);
    measures["climb"] = share(climb, climb + conventional);
  }

 private:
  // Offsets are negative to the right of the way, so a negative sum means that the stock lies
  // mostly on the right. With a radius of 5 and cells of 0.2, an extent above 9.4 is a slot; one
  // from -5 to 1 is 6 wide and counts as climb. Upright moves have no direction, so all their
  // offsets are 0 and what they cut goes to conventional.
  double &SumFor(const Chip &chip) {
    if (chip.leftmost < chip.rightmost) return air;
    if (chip.leftmost - chip.rightmost > 1.9 * radius - cell / 2) return slot;
    return chip.leftmost + chip.rightmost < 0 ? climb : conventional;
  }
  void EndPiece() { SumFor(std::exchange(piece, {})) += std::exchange(pending, 0); }

  double radius, cell;
  Chip piece;
  double pending = 0, air = 0, slot = 0, climb = 0, conventional = 0;
};

class Ramps {
 public:
  explicit Ramps(double least) : tolerance(least) {}

  void Add(const Move &move, double bite) {
    const double drop = move.from.z - move.to.z;
    // A level or rising move ends the run, but one that stays in place does not, nor does a
    // falling one that takes nothing.
    if (drop <= 0 && move.from != move.to) EndRun();
    // Half the drop is the limit for short pieces: one that falls 0.01 could never bite more than
    // a tolerance of 0.02, but counts from 0.005 on.
    if (drop <= 0 || bite <= std::min(tolerance, drop / 2)) return;
    run.bite += bite;
    run.steepest.Take(std::atan2(drop, DistanceXY(move.from, move.to)) * kDegreesPerRadian, move.to);
    bbox_AddPoint(run.box, move.from);
    bbox_AddPoint(run.box, move.to);
  }

  void Report(Measures &measures) {
    EndRun();
    measures["ramps"] = {count};
    measures["steepest"] = {steepest.depth, steepest.where};
    measures["rampspan"] = narrowest;
  }

 private:
  struct Run {
    double bite = 0;
    Worst steepest;
    BoundingBox box;
  };

  void EndRun() {
    const Run ended = std::exchange(run, {});
    // Bites add up over the run, so many shallow pieces can make a ramp, while a run that only
    // scrapes the stock is dropped.
    if (ended.bite <= 2 * tolerance) return;
    ++count;
    steepest.Take(ended.steepest.depth, ended.steepest.where);
    const double span = LengthXY(bbox_Size(ended.box));
    if (span < narrowest.value) narrowest = {span, ended.box.min};
  }

  double tolerance, count = 0;
  Run run;
  Worst steepest;
  Measure narrowest{HUGE_VAL};
};

// The strict comparison keeps a move that goes nowhere from being upright.
bool IsUpright(const Move &move) { return DistanceXY(move.from, move.to) < std::abs(move.from.z - move.to.z) / 100; }
bool FallsUpright(const Move &move) { return move.to.z < move.from.z && IsUpright(move); }

constexpr double kMiddle = 0.4;      // of the tool's radius
constexpr double kSolidShare = 0.7;  // of what lies under it

class Cutting {
 public:
  Cutting(const Cutter &tool, double least, Needles &needles, double radius)
      : cutter(tool),
        tolerance(least),
        leastPlunge(std::max(least, radius / 10)),
        stock(needles),
        toolRadius(radius),
        taken(needles.cells.Count()),
        engagement(radius, needles.cells.size),
        ramps(least) {}

  void Take(const Move &move) {
    // The cut comes first, because LookUnderAxis reads the tops and the losses that it leaves
    // behind.
    const Chip chip = Cut(move);
    LookUnderAxis(move);
    volume += chip.volume;
    ramps.Add(move, chip.byFlutes);
    if (move.feed == 0) rapid.Take(chip.bite, move.to);
    if (move.feed > 0 && chip.bite > leastPlunge) (FallsUpright(move) ? plunge : fastest).Take(move.feed, move.to);
    if (chip.core > kSolidShare && move.from.z - move.to.z > DistanceXY(move.from, move.to)) {
      fall.Take(move.feed, move.to);
    }
    if (move.feed > 0 && move.to.z > move.from.z && IsUpright(move)) crawl.Take(move.to.z - move.from.z, move.to);
    if (move.feed > 0) engagement.Add(Distance(move.from, move.to), chip);
    // Still the state after the piece before, so a rapid that was split counts once, at its first
    // piece.
    if (move.feed == 0 && feeding) {
      ++retracts;
      lifts += std::max(move.from.z, move.to.z) > stock.cells.box.max.z;
    }
    feeding = move.feed > 0;
    // The extents meet only if a needle lost more than the tolerance.
    if (move.from.z == move.to.z && chip.leftmost >= chip.rightmost) levels.insert(move.to.z);
    if (chip.bite > tolerance && move.to.z >= move.from.z) highest = std::max(highest, move.from.z);
    if (move.to.z < stock.cells.box.max.z) bbox_AddPoint(sunk, move.to);
  }

  Measures Report() {
    Measures measures{{"rapid", {rapid.depth, rapid.where}},
                      {"plunge", {plunge.depth, plunge.where}},
                      {"fastest", {fastest.depth, fastest.where}},
                      {"deepest", {deepest.depth, deepest.where}},
                      {"deepcut", {deepcut.depth, deepcut.where}},
                      {"middle", {middle.depth, middle.where}},
                      {"crawl", {crawl.depth, crawl.where}},
                      {"fall", {fall.depth, fall.where}},
                      {"retracts", {retracts}},
                      {"lifts", {lifts}},
                      {"levels", {static_cast<double>(levels.size())}},
                      {"volume", {volume}},
                      {"highest", {highest}},
                      {"minx", {sunk.min.x}},
                      {"maxx", {sunk.max.x}},
                      {"miny", {sunk.min.y}},
                      {"maxy", {sunk.max.y}}};
    engagement.Report(measures);
    ramps.Report(measures);
    return measures;
  }

 private:
  Chip Cut(const Move &move) {
    const Vec3 along = UnitOrZero(InXY(move.to - move.from));
    Chip chip;
    double most = 0;  // off a needle so far
    stock.Cut(cutter, move, [&](const Vec3 &top, double height) {
      chip.volume += height * Square(stock.cells.size);
      double &fromHere = taken[stock.cells.IndexOf(top)];
      fromHere = std::max(fromHere, height);
      // Each such needle adds its cell's share of a disc around the end of the move. With a radius
      // of 5 the disc has a radius of 2 and an area of 12.57; cells of 0.5 add 0.02 each, so it
      // takes 36 of them to pass kSolidShare.
      if (height > toolRadius && DistanceXY(top, move.to) < kMiddle * toolRadius) {
        chip.core += Square(stock.cells.size) / (kPi * Square(kMiddle * toolRadius));
      }
      if (height > tolerance) chip.Add({0, CrossXY(along, top - move.from), CrossXY(along, top - move.from)});
      // Saves the call of DepthAlong where it can change no result. This relies on the bite never
      // being more than the height.
      if (height <= chip.byFlutes && height <= deepcut.depth) return;
      const double bite = cutter.DepthAlong(move, top);
      chip.bite = std::max(chip.bite, bite);
      if (move.DistanceTo(top) < cutter.ReachOfFlutes()) chip.byFlutes = std::max(chip.byFlutes, bite);
      if (bite <= tolerance) return;
      deepest.Take(height, top);
      // The lesser of this height and the most so far gives the second greatest: heights of 1, 5
      // and 3 give 0, 1 and 3.
      deepcut.Take(std::min(height, most), top);
      most = std::max(most, height);
    });
    return chip;
  }

  // The rim has cut there before.
  void LookUnderAxis(const Move &move) {
    const double reach = toolRadius / 8;
    stock.cells.Near(move, reach, [&](int index) {
      const Vec3 &top = stock.tops[index];
      const bool isUnder = top.z > move.Lowest() - tolerance && move.DistanceTo(top) < reach;
      // This is the most that any move so far took there, not just this one, so a deep cut by the
      // rim shows up once the axis passes over the needle.
      if (isUnder) middle.Take(taken[index], top);
    });
  }

  const Cutter &cutter;
  double tolerance, leastPlunge;  // a sliver on one side of the tool is no plunge
  Needles &stock;
  const double toolRadius;
  std::vector<double> taken;  // the most that one move has, off each needle
  Engagement engagement;
  Ramps ramps;
  Worst rapid, plunge, fastest, deepest, deepcut, middle, crawl, fall;
  std::set<double> levels;
  BoundingBox sunk;
  double retracts = 0, lifts = 0, volume = 0, highest = -HUGE_VAL;
  bool feeding = false;
};

}  // namespace

Measures CutAndMeasure(const Cutter &cutter, std::span<const Move> moves, double tolerance, Needles &stock) {
  const double bottom = std::ranges::min(moves, {}, [](const Move &move) { return move.to.z; }).to.z;
  // Taken at the height of the stock's top when the tip is at its lowest, so a tapered tool counts
  // with its widest part in the stock. At least one cell, as it also sets the length of the
  // pieces.
  const double radius = std::max(cutter.RadiusAt(stock.cells.box.max.z - bottom), stock.cells.size);
  Cutting cutting(cutter, tolerance, stock, radius);
  const auto take = [&](Move piece, const Vec3 &from, const Vec3 &to) {
    // An upright move has no length from above and stays one piece. The upper limit bounds the
    // work for very long moves.
    const double pieces = std::clamp(std::ceil(DistanceXY(from, to) / radius), 1.0, 1000.0);
    piece.from = from;
    for (int i = 1; i <= pieces; ++i) {
      piece.to = Lerp(from, to, i / pieces);
      cutting.Take(piece);
      piece.from = piece.to;
    }
  };
  for (const Move &move : moves) {
    take(move, move.from, move.to);
    if (!move.bend) continue;
    // A bent move cuts its chord first, then both legs through the bend.
    take(move, move.from, *move.bend);
    take(move, *move.bend, move.to);
  }
  Measures measures = cutting.Report();
  measures["bottom"] = {bottom};
  measures["end"] = {moves.back().to.z};
  return measures;
}
