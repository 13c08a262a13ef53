/*
 * Turns a program into the straight moves that the judge cuts with, and makes the stock they cut.
 * Follower steps through the motions in program order, keeping the last position, tool and
 * operation, and breaks curves into chords and drilling cycles into their strokes. MovesOf for a
 * job then undoes the placement, so that moves are in the units and position of the job as
 * written. StockBoxOf needs those moves to size a stock that the job does not give; ShapeAsStock
 * afterwards lowers the needles to a stock that is no box.
 */
#include "cfiles/strategies/judge/moves.h"

#include "cfiles/contact/bruteforce.h"
#include "cfiles/strategies/job/Words.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

constexpr int kBackBoring = 87;  // cuts where no needle can show it

// Both axes at once, until the shorter way is done; up before that, and down after.
std::optional<Vec3> BendOf(const Vec3 &from, const Vec3 &to) {
  // From (0, 0, 5) to (10, 4, -1) the shorter way is 4, so the bend is at (4, 4, 5). A move along
  // one axis has none.
  const double x = to.x - from.x, y = to.y - from.y, both = std::min(std::abs(x), std::abs(y));
  if (both == 0) return std::nullopt;
  return Vec3{from.x + std::copysign(both, x), from.y + std::copysign(both, y), std::max(from.z, to.z)};
}

class Follower {
 public:
  explicit Follower(double within) : sagitta(within) {}

  void Follow(const Motion &motion) {
    if (!IsFinite(motion.end)) return;  // not all axes have been named yet
    // The first move, and the first of each tool, gets no length, so a new tool does not sweep
    // from where the old one stopped.
    if (moves.empty() || motion.state.tool != last.tool) last.to = motion.end;
    last.tool = motion.state.tool;
    last.operation = motion.operation;
    last.compensation = motion.compensation;
    last.onCurve = motion.kind == Motion::Curve;
    if (motion.kind == Motion::Hole) return Drill(motion);
    if (motion.kind == Motion::Curve) Turn(motion);
    Go(motion.end, motion.state.feed);
  }

  std::vector<Move> moves;

 private:
  void Go(const Vec3 &point, double feed) {
    // Each move starts where the one before ended.
    last.from = std::exchange(last.to, point);
    last.feed = feed;
    last.bend = feed == 0 ? BendOf(last.from, last.to) : std::nullopt;
    moves.push_back(last);
  }

  void Turn(const Motion &curve) {
    const auto radiusOf = [&](const Vec3 &point) { return Length(Cross(point - curve.centre, curve.axis)); };
    const double radius = std::max(radiusOf(curve.start), radiusOf(curve.end));
    // A chord over an angle a lies about r * a * a / 8 inside its arc. A quarter turn of radius 5
    // within 0.0004 gives 62.1, so 63 steps. The last one is left to Follow, which goes to the
    // exact end.
    const double steps = std::ceil(curve.sweep * std::sqrt(radius / (8 * sagitta)));
    for (int i = 1; i < steps; ++i) Go(curve.PointAt(curve.sweep * i / steps), curve.state.feed);
  }

  // Across at the height reached before, down at rapid to where feeding starts, then to the bottom
  // and back at feed. The tool is left at that feed height, from which the next motion goes on.
  void Drill(const Motion &hole) {
    const auto at = [&](double z) { return Vec3{hole.end.x, hole.end.y, z}; };
    if (hole.start.z > last.to.z) Go({last.to.x, last.to.y, hole.start.z}, 0);  // G98, after the hole before
    Go(at(last.to.z), 0);
    if (hole.cycle == kBackBoring) return;
    Go(at(hole.feedFrom), 0);
    Go(at(hole.bottom), hole.state.feed);
    Go(at(hole.feedFrom), hole.state.feed);
  }

  double sagitta;
  Move last;
};

}  // namespace

std::vector<Move> MovesOf(const std::vector<Motion> &motions, double sagitta) {
  Follower follower(sagitta);
  for (const Motion &motion : motions) follower.Follow(motion);
  return std::move(follower.moves);
}

std::vector<Move> MovesOf(const MillJob &job, double sagitta) {
  const Placement &placement = job.placement;
  // The program is in placed units, so the sagitta is scaled up to them, and below the feeds are
  // scaled back with the points.
  std::vector<Move> moves = MovesOf(RunCl(ProgramText(job), job.metric), sagitta * placement.scale);
  for (Move &move : moves) {
    move.from = placement.Undo(move.from);
    move.to = placement.Undo(move.to);
    if (move.bend) move.bend = placement.Undo(*move.bend);
    move.feed /= placement.scale;
  }
  return moves;
}

BoundingBox StockBoxOf(const MillJob &job, const std::vector<Move> &moves) {
  const JobBoxes boxes = job_BoxesOf(WorkpieceOf(job));
  if (job.stock) return boxes.stock;
  BoundingBox box = bbox_Union(boxes.part, boxes.curves);
  const double top = box.max.z;
  for (const Move &move : moves) {
    if (move.to.z >= top) continue;
    BoundingBox cut{move.to, move.to};
    // Room for walls round the cut: a flat tool of radius 3 below the top widens the box by 3.6 on
    // each side.
    bbox_ExpandBy(cut, 1.2 * CutterOf(job, move).RadiusAt(top - move.to.z));
    box = bbox_Union(box, cut);
  }
  bbox_ExpandBy(box, LengthXY(bbox_Size(box)) / 50);
  // The widening raised the top as well, which would put stock above the part.
  box.max.z = top;
  return box;
}

// Needles start at the bottom of the box and each triangle can only raise them, so the highest
// surface wins and those beside the mesh stay down.
void LowerTo(const Soup &soup, double offset, Needles &stock) {
  MillToolRecord ball;  // its centre runs on the offset surface
  // The radius may not be zero, so an offset of 0 follows the mesh with a tiny ball.
  ball.radius = ball.cornerRadius = std::max(offset, 10 * kRimDoubt);
  ball.fluteLength = 2 * ball.radius;
  for (Vec3 &top : stock.tops) top.z = stock.cells.box.min.z;
  for (const Triangle &corners : soup) {
    const BruteForceDrop drop(ball, {corners});
    const BoundingBox box = tri_Box(corners);
    stock.cells.Near({box.min, box.max}, ball.radius, [&](int index) {
      Vec3 &top = stock.tops[index];
      if (top.z >= box.max.z + ball.radius) return;
      // The tip plus the radius is the ball's centre: an offset of 1 over a face at 0 gives a top
      // at 1. Where the ball misses the triangle, minus infinity is clamped to the present top.
      const double height = drop.TipAt(top).value_or(-HUGE_VAL) + ball.radius;
      top.z = std::clamp(height, top.z, stock.cells.box.max.z);
    });
  }
}

void ShapeAsStock(const MillJob &job, Needles &stock) {
  if (!job.stock || job.stock->kind == StockKind::Box) return;
  const bool isOffset = job.stock->kind == StockKind::PartOffset;
  // A mesh given as stock is taken as it is, with offset 0.
  LowerTo(SoupOf(isOffset ? *job.part : *job.stock->mesh), isOffset ? job.stock->offset : 0, stock);
}

Cutter CutterOf(const MillJob &job, const Move &move) {
  // Found by the number that the program called, and a number the job does not have fails.
  for (const ToolEntry &tool : job.tools) {
    if (Tool_Record(tool).toolNumber == move.tool) return Cutter(tool);
  }
  Words::Fail("the program moves without a tool");
}

void CutAll(const MillJob &job, const std::vector<Move> &moves, Needles &stock) {
  for (const Move &move : moves) stock.Cut(CutterOf(job, move), move);
}
