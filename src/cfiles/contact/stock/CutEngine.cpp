#include "cfiles/contact/stock/CutEngine.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/stock/CutSimModel.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

constexpr double kNoHeight = DBL_MAX;
constexpr double kSearchShare = 1e-6;  // of the radius
constexpr double kFarthest = 1e15;

// A move, seen from its lower end. A node lies `along` it from there and to its side.
class Pass {
 public:
  Pass(const ToolFigure &figure, const Vec3 &from, const Vec3 &to)
      : tool(figure), low(from.z <= to.z ? from : to), high(from.z <= to.z ? to : from), length(DistanceXY(from, to)) {
    if (length <= kZeroTolerance) length = 0;
    if (length == 0) return;
    direction = InXY(high - low) / length;
    slope = (high.z - low.z) / length;
    sine = slope / std::hypot(1, slope);
  }

  // The lowest point of the tool over a node. It may be any height above `top` if it is none below.
  double HeightOver(const Vec3 &node, double top) const {
    const double along = DotXY(node - low, direction), aside2 = Square(CrossXY(direction, node - low));
    const double nearest = std::clamp(along, 0.0, length), distance2 = aside2 + Square(along - nearest);
    if (distance2 > Square(tool.topRadius)) return kNoHeight;
    const double atLeast = low.z + tool.HeightAt(std::sqrt(distance2));
    if (slope == 0 || nearest == 0 || atLeast > top) return atLeast;

    const double halfChord = std::sqrt(Square(tool.topRadius) - aside2);
    const double first = std::clamp(along - halfChord, 0.0, nearest);
    if (atLeast + slope * first > top) return kNoHeight;
    return HeightAt(LowestStop(along, aside2, halfChord, first, nearest, top), along, aside2);
  }

  // The stretch of y in which so wide a tool may pass over a line of this x.
  std::pair<double, double> ReachAt(double x, double radius) const {
    const double run = high.x - low.x;
    const auto yAt = [&](double offset, double otherwise) {
      return std::lerp(low.y, high.y, run == 0 ? otherwise : std::clamp((x + offset - low.x) / run, 0.0, 1.0));
    };
    const auto [least, most] = std::minmax({yAt(-radius, 0), yAt(radius, 1)});
    const double off = std::max({std::min(low.x, high.x) - x, x - std::max(low.x, high.x), 0.0});
    const double rim = std::sqrt(std::max(Square(radius) - Square(off), 0.0));
    return {least - rim, most + rim};
  }

  double Bottom() const { return low.z; }

 private:
  // The height of the tool over a node while it stands `at`, and how steeply that height rises along the move.
  double HeightAt(double at, double along, double aside2) const {
    return low.z + slope * at + tool.HeightAt(std::sqrt(aside2 + Square(along - at)));
  }
  double RiseAt(double at, double along, double aside2) const {
    const double distance = std::sqrt(aside2 + Square(along - at));
    return distance > 0 ? slope - Steepness(distance) * (along - at) / distance : slope;
  }

  // Where between `first` and `last` the tool stands when it is lowest over the node, or anywhere there when it stays
  // above `top`. The height is convex along the move: a disc is lowest as soon as it covers the node, a ball where its
  // slope is the move's, and no tool comes below its tangents.
  double LowestStop(double along, double aside2, double halfChord, double first, double last, double top) const {
    if (tool.flatRadius >= tool.topRadius) return first;
    if (tool.flatRadius == 0 && tool.cornerRadius == tool.topRadius)
      return std::clamp(along - halfChord * sine, first, last);
    const double rise = RiseAt(last, along, aside2), gap = last - first;
    double fall = -RiseAt(first, along, aside2);
    if (rise < 0) return last;
    if (fall <= 0) return first;
    const double start = HeightAt(first, along, aside2), end = HeightAt(last, along, aside2);
    const double untilTangentsMeet = std::clamp((start - end + rise * gap) / (fall + rise), 0.0, gap);
    if (start - fall * untilTangentsMeet > top) return first;

    const double closeEnough = kSearchShare * tool.topRadius / (1 + slope);
    for (double step = gap / 2; step > closeEnough && fall * 2 * step > kPointTolerance; step /= 2) {
      const double fallThere = -RiseAt(first + step, along, aside2);
      if (fallThere <= 0) continue;
      first += step;
      fall = fallThere;
    }
    return first;
  }

  // How steep the tool's surface is, at a distance from its axis.
  double Steepness(double distance) const {
    if (distance <= tool.flatRadius) return 0;
    if (distance >= tool.sideRadius) return tool.IsTapered() ? 1 / tool.taperTangent : kFarthest;
    const double out = distance - tool.flatRadius;
    return out / std::sqrt(std::max(Square(tool.cornerRadius) - Square(out), DBL_MIN));
  }

  const ToolFigure &tool;
  Vec3 low, high, direction = kAxisX;
  double length, slope = 0, sine = 0;
};

// The first node in a stretch, and the one after the last.
std::pair<int, int> NodesWithin(std::pair<double, double> stretch, double origin, double spacing, int count) {
  const auto clamped = [&](double node) { return int(std::clamp<double>(node, 0, count)); };
  return {clamped(std::ceil((stretch.first - origin) / spacing)), clamped((stretch.second - origin) / spacing + 1)};
}

void Mark(std::size_t node, CellMark mark, HeightMap &map) {
  if (!map.cellFlags.empty()) map.cellFlags[node] = GBUFF_WithMark(map.cellFlags[node], mark);
}

void CutEngine_LowerCell(double height, CellMark mark, std::size_t node, HeightMap &map) {
  if (height > map.heights[node] + kPointTolerance) return;
  if (height < map.heights[node] - kPointTolerance) map.heights[node] = float(height);
  Mark(node, mark, map);
}

// How far from its axis the tool may meet what the map shows. A pointed tool is far wider higher up, where nothing
// stands. A cell more makes up for rounded heights.
double ReachInto(const HeightMap &map, const ToolFigure &tool, double tipZ) {
  const double beside = (map.box.zMax - tipZ - tool.sideHeight) * tool.taperTangent;
  return tool.IsTapered() ? std::min(tool.sideRadius + std::max(beside, 0.0) + map.cellSize, tool.topRadius)
                          : tool.topRadius;
}

// Calls lower(height, node) for each node at which a move may lower the map, with the height of the tool over the node.
template <class Lower>
void ForEachNodeUnder(const ToolFigure &tool, const Vec3 &from, const Vec3 &to, const HeightMap &map, Lower &&lower) {
  if (!(Length(from) + Length(to) < kFarthest) || map.heights.empty() || std::min(from.z, to.z) > map.box.zMax) return;
  const Pass pass(tool, from, to);
  const double reach = ReachInto(map, tool, pass.Bottom());
  const std::pair stretch(std::min(from.x, to.x) - reach, std::max(from.x, to.x) + reach);
  const auto [firstColumn, endColumn] = NodesWithin(stretch, map.box.xMin, map.dx, map.nx);
  for (int i = firstColumn; i < endColumn; ++i) {
    const auto [first, end] = NodesWithin(pass.ReachAt(map.X(i), reach), map.box.yMin, map.dy, map.ny);
    for (int j = first; j < end; ++j) {
      const double top = map.Height({i, j}) + kPointTolerance;
      if (top < pass.Bottom() || top - pass.Bottom() > tool.headHeight) continue;
      lower(pass.HeightOver({map.X(i), map.Y(j)}, top), map.IndexOf({i, j}));
    }
  }
}

ToolFigure DrillPoint(const DrillToolRecord &drill) {
  constexpr double kFlatPoint = 180;
  if (drill.tipAngle <= 0 || drill.tipAngle >= kFlatPoint) return TPOS_Disc(drill.radius);
  const double angle = drill.tipAngle / 2 * kRadiansPerDegree;
  return {.topRadius = drill.radius,
          .topHeight = drill.radius / std::tan(angle),
          .taperSine = std::sin(angle),
          .taperCosine = std::cos(angle),
          .taperTangent = std::tan(angle)};
}

// The nodes at which the shank finds material. Where it follows its flutes along a wall it gets a hair more room, as
// arcs are followed no better.
std::vector<std::size_t> NodesAtShank(const MopRecord &op, const Vec3 &from, const Vec3 &to, const HeightMap &map) {
  const MillToolRecord &tool = *op.tool->mill;
  std::vector<std::size_t> nodes;
  const double spared = std::max(map.cellSize / 10, 2 * bs_GetTolerance(Tolerance::General));
  const double radius = sim_ClashRadius(MTOOL_ShankRadius(tool), op) - spared;
  if (tool.fluteLength <= kPointTolerance || radius <= 0) return nodes;
  const Vec3 up = kAxisZ * tool.fluteLength;
  ForEachNodeUnder(TPOS_Disc(radius), from + up, to + up, map, [&](double height, std::size_t node) {
    if (height < map.heights[node] - spared) nodes.push_back(node);
  });
  return nodes;
}

bool IsUpright(const Vec3 &axis) { return axis.z > 0 && LengthXY(axis) <= kPointTolerance * axis.z; }

}  // namespace

std::optional<ToolFigure> CutEngine_FigureOf(const ToolEntry &tool) {
  if (tool.mill) return tool.mill->shape == MillToolShape::Unnamed4 ? std::nullopt : TPOS_FigureOf(*tool.mill);
  switch (tool.drill->kind) {
    case DrillToolKind::Drill: return DrillPoint(*tool.drill);
    case DrillToolKind::Tap:
    case DrillToolKind::Bore:
    case DrillToolKind::ReverseBore: return TPOS_Disc(tool.drill->radius);
    default: return std::nullopt;
  }
}

void CutEngine_CutSegment(const ToolFigure &tool, const Vec3 &from, const Vec3 &to, CellMark mark, HeightMap &map) {
  ForEachNodeUnder(tool, from, to, map,
                   [&](double height, std::size_t node) { CutEngine_LowerCell(height, mark, node, map); });
}

bool CutEngine_CutStepperMove(const ClStepper &stepper) {
  HeightMap *map = stepper.model ? stepper.model->heightMap.get() : nullptr;
  const ToolEntry *entry = stepper.source ? stepper.node->data->tool : nullptr;
  if (!map || !entry) return false;
  const CoordFrame &frame = stepper.source->msys;
  const std::optional<ToolFigure> tool = CutEngine_FigureOf(*entry);
  if (!tool || !IsUpright(frame.axes.z)) return false;
  if (stepper.current.axis != Vec3{} && !IsUpright(stepper.current.axis)) return false;
  const Vec3 from = ToWorld(frame, stepper.previous.position), to = ToWorld(frame, stepper.current.position);
  std::vector<std::size_t> clashes;
  if (entry->mill) clashes = NodesAtShank(*stepper.node->data, from, to, *map);
  CutEngine_CutSegment(*tool, from, to, stepper.isTransfer ? CellMark::CutByMarkedMove : CellMark::Cut, *map);
  for (const std::size_t node : clashes) Mark(node, CellMark::CutByMarkedMove, *map);
  return true;
}
