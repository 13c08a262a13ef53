#include "cfiles/passes/patterns/LineReturns.h"

#include "cfiles/machining/RapidBend.h"
#include "cfiles/passes/links/WayDown.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

constexpr int kLandings = 4;
constexpr double kShareOffWall = 0.25;  // of the way to the line before

// The line of a pass that is a single level cut, as the pattern has made it; null for any other pass.
const Trace *LineIn(const TraceListNode &pass) {
  const Vec3 &start = trace_FirstPosition(*pass.trace), &end = trace_LastPosition(*pass.trace);
  bool isStraight = false;
  const bool isLevelCut = pass.motionCode == kPassCut && pass_GetCutcom(pass) == Cutcom::Unchanged &&
                          std::abs(start.z - end.z) <= kPointTolerance;
  if (!isLevelCut || trace_IsStraight(kPointTolerance, *pass.trace, isStraight) != Status::Ok) return nullptr;
  return isStraight ? pass.trace.get() : nullptr;
}

class LineJoiner {
 public:
  LineJoiner(const LineReturns &lineReturns, const NestNode &region) : rules(lineReturns), guard(region) {}

  // From the end of a line to the start of the next; empty where the tool must be lifted.
  Status FindWay(const Trace &before, const Trace &line, const Trace &next, TraceList &way) const {
    const Vec3 &from = trace_LastPosition(line), &target = trace_FirstPosition(next);
    const auto isLevelWithLine = [&](const Vec3 &point) { return std::abs(point.z - from.z) <= kPointTolerance; };
    if (!isLevelWithLine(trace_FirstPosition(before)) || !isLevelWithLine(target)) return Status::Ok;
    const Vec3 forward = UnitOrZero(from - trace_FirstPosition(line));
    // A wall that bulges between the two starts is passed farther in.
    for (int i = 0; i < kLandings; ++i) {
      const Vec3 place = target + forward * (rules.farthest * i / kLandings);
      const Vec3 landing = trace_FindClosestElement(place, line).point;
      const std::vector<Vec3> back = WayBeside(before, from, landing, target);
      if (back.empty()) return Status::Ok;
      Owned<TraceListNode> over = pattern_Connection(landing, target);
      bool isBlocked = !guard.Holds(*over->trace);
      if (!isBlocked && rules.findObstacle) QX_TRY(rules.findObstacle(*over->trace, isBlocked));
      if (isBlocked) continue;
      if (Distance(from, landing) > kPointTolerance) bslist_Append(Raised(back), way);
      bslist_Append(std::move(over), way);
      return Status::Ok;
    }
    return Status::Ok;
  }

 private:
  // On the other side of the line still stands what the next one takes. The tool keeps off that as far as the line
  // before reaches, since between those two all is gone. Empty when that is not nearly as far.
  std::vector<Vec3> WayBeside(const Trace &before, const Vec3 &from, const Vec3 &to, const Vec3 &target) const {
    const Vec3 along = UnitOrZero(InXY(to - from)), toBefore = InXY(trace_FirstPosition(before) - from);
    const auto placeOf = [&](const Vec3 &point) { return DotXY(point - from, along); };
    const auto [a, b] = std::minmax({placeOf(trace_FirstPosition(before)), placeOf(trace_LastPosition(before))});
    const double length = DistanceXY(from, to), first = std::max(a, 0.0), last = std::min(b, length);
    const Vec3 aside = toBefore - along * DotXY(toBefore, along), off = aside * kShareOffWall;
    const double gap = Length(aside);
    const bool isBeside = DotXY(aside, target - to) < 0 && gap <= rules.farthest;
    if (!isBeside || std::max({first, length - last, DistanceXY(to, target)}) > rules.farthest) return {};
    if (last - first < 2 * gap) return {from, to};
    std::vector<Vec3> way{from,
                          from + along * first,
                          from + along * (first + gap) + off,
                          from + along * (last - gap) + off,
                          from + along * last,
                          to};
    // Whether a machine that bends the move leaves the ground between the two lines.
    const auto mayStray = [&](const Vec3 &start, const Vec3 &end) {
      const Vec3 bend = rapid_FindBend(start, end).value_or(start);
      const double share = DotXY(bend - from, aside) / Square(gap), place = placeOf(bend);
      return share < -kPointTolerance || share > (place > first && place < last ? 1 : kPointTolerance);
    };
    const bool stays = std::ranges::adjacent_find(way, mayStray) == way.end();
    return stays && guard.Holds(*trace_MakePolyline(way)) ? way : std::vector{from, to};
  }

  // For a way that the machine may bend; none where nothing stands on it.
  std::optional<double> HeightOver(const std::vector<Vec3> &back, double rise) const {
    if (back.size() > 2 || !rapid_FindBend(back[0], back[1])) return {};
    if (!rules.standingTop) return rules.transferHeight;
    const double top = rapid_HighestOn(back[0], back[1], rules.standingTop);
    if (top <= back[1].z + kPointTolerance) return {};
    return std::min(top + rise, rules.transferHeight);
  }

  Owned<TraceListNode> Raised(const std::vector<Vec3> &back) const {
    const double rise = rules.rise > 0 ? rules.rise : passlink_AirGap();
    const std::optional<double> height = HeightOver(back, rise);
    std::vector<Vec3> way{back.front()};
    if (height) {
      for (const Vec3 &end : back) way.emplace_back(end.x, end.y, std::max(*height, end.z + rise));
      way.push_back(back.back() + kAxisZ * rise);
    } else {
      for (const Vec3 &point : back) way.push_back(point + kAxisZ * rise);
    }
    way.push_back(back.back());
    return pass_Make(kPassReturn, trace_MakePolyline(way));
  }

  const LineReturns &rules;
  const RegionGuard guard;
};

}  // namespace

Status returns_JoinLines(const LineReturns &rules, NestNode &region) {
  const LineJoiner joiner(rules, region);
  List<TraceListHolder> joined;
  const Trace *before = nullptr, *line = nullptr;  // the last two cuts
  while (Owned<TraceListHolder> list = bslist_PopHead(region.passLists)) {
    const Trace *next = list->traces.head == bslist_GetLast(list->traces) ? LineIn(*list->traces.head) : nullptr;
    TraceList way;
    if (before && line && next) QX_TRY(joiner.FindWay(*before, *line, *next, way));
    before = std::exchange(line, next);
    if (way.empty()) {
      bslist_Append(std::move(list), joined);
    } else {
      TraceList &last = bslist_GetLast(joined)->traces;
      bslist_AppendList(std::move(way), last);
      bslist_AppendList(std::move(list->traces), last);
    }
  }
  region.passLists = std::move(joined);
  return Status::Ok;
}
