#include "cfiles/passes/links/WallLeads.h"

#include <algorithm>
#include <array>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/trace/TraceMake.h"

namespace {

// The lengths of leads to try, in radii of the tool. Even the shortest is longer than the wear of any tool that is
// worth using.
constexpr double kLengths[] = {1, 0.5, 0.25};

// The cosine of the least angle between the arc of a lead and its chord. With a smaller angle only a rest of the arc is
// left, which runs along the wall and doesn't tell where there is room.
constexpr double kAlong = 0.94;

Vec3 DirectionAt(const Vec3 &point, const ClsMove &move) {
  if (!move.arc) return UnitOrZero(InXY(move.to->position() - move.from->position()));
  return UnitOrZero(InXY(Cross(move.arc->circle().axis, point - move.arc->circle().centre)));
}

// 1 for the left. With the compensation to the left the wall is to the right.
double ClearSide(const ClsRecord &cutcom) { return cutcom.keyword().text.starts_with("RIGHT") ? -1 : 1; }

bool DoCross(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d) {
  const auto parts = [](const Vec3 &from, const Vec3 &to, const Vec3 &p, const Vec3 &q) {
    return CrossXY(to - from, p - from) * CrossXY(to - from, q - from) <= 0;
  };
  return parts(a, b, c, d) && parts(c, d, a, b);
}

}  // namespace

WallLeads::WallLeads(const TraceList &curvesOfWalls, const ClsToolpath &toolpath)
    : toolRadius(toolpath.toolRadius), curves(curvesOfWalls) {
  ClsModes modes;
  ClsMoveFinder finder;
  std::vector<const ClsRecord *> here;  // at one place, seen from above
  Way arrival;
  for (const ClsRecord &record : toolpath.records) {
    modes.Note(record);
    const std::optional<ClsMove> move = finder.Take(record);
    if (!move) continue;
    if (move->from && (move->arc || DistanceXY(move->from->position(), record.position()) > kPointTolerance)) {
      const ClsRecord *speed = modes.speeds.back();
      const FeedClass feed = speed ? cls_FeedClassSetBy(*speed) : FeedClass::Cut;
      const bool cuts = feed == FeedClass::Cut || speed->kind == ClsKind::Feedrate;
      const bool leaves = feed == FeedClass::Retract || feed == FeedClass::FinalRetract || feed == FeedClass::Depart;
      const Vec3 from = move->from->position(), to = record.position();
      const Vec3 way = UnitOrZero(InXY(to - from));
      std::optional<Vec3> clear;
      if (!cuts && !(move->arc && Dot(way, DirectionAt(to, *move)) > kAlong)) clear = leaves ? way : -way;
      for (const ClsRecord *position : std::exchange(here, {})) ahead[position] = {DirectionAt(from, *move), clear};
      arrival = {DirectionAt(to, *move), clear};
      const bool isLink = speed && speed->IsMarker(MotionCode::CutTransition);
      if (cuts && !isLink && cls_IsCompensated(modes.cutcom)) NoteWall(*move, *modes.cutcom);
    }
    behind[&record] = arrival;
    here.push_back(&record);
  }
}

void WallLeads::NoteWall(const ClsMove &move, const ClsRecord &cutcom) {
  const double side = ClearSide(cutcom);
  ElemArray<Vec3> points;
  if (!move.arc || cls_StrokeMove(bs_GetTolerance(Tolerance::General), move, points) != Status::Ok) {
    walls.push_back({move.from->position(), move.to->position(), side});
    return;
  }
  for (int i = 1; i < points.size(); ++i) walls.push_back({points[i - 1], points[i], side});
}

std::optional<Vec3> WallLeads::Before(const ClsRecord &position, const ClsRecord &cutcom) const {
  return Lead(position, ahead, behind, -1, cutcom);
}

std::optional<Vec3> WallLeads::After(const ClsRecord &position, const ClsRecord &cutcom) const {
  return Lead(position, behind, ahead, 1, cutcom);
}

std::optional<Vec3> WallLeads::Lead(const ClsRecord &position, const Ways &kept, const Ways &cut, double along,
                                    const ClsRecord &cutcom) const {
  const auto found = kept.find(&position), other = cut.find(&position);
  if (found == kept.end()) return std::nullopt;
  Way way = found->second;
  if (!way.clear && other != cut.end()) way.clear = other->second.clear;
  const Vec3 &point = position.position();
  const Vec3 away = Vec3{-way.travel.y, way.travel.x, 0} * ClearSide(cutcom);
  const auto lead = [&](const std::vector<Vec3> &directions) -> std::optional<Vec3> {
    for (const double length : kLengths) {
      for (const Vec3 &direction : directions) {
        const Vec3 outside = point + direction * length * toolRadius;
        const bool hasLength = Distance(point, outside) > kPointTolerance;
        if (hasLength && !MeetsWall(point, outside) && !MeetsCurve(point, outside)) return outside;
      }
    }
    return std::nullopt;
  };
  const Vec3 onwards = way.travel * along;
  const std::optional<Vec3> asBefore = way.clear ? lead({*way.clear}) : std::nullopt;
  // The last direction is for a pass that ends in a corner, where only the room between its two walls is clear.
  return asBefore ? asBefore : lead({UnitOrZero(away + onwards), away, UnitOrZero(away - onwards)});
}

// Whether a lead meets a wall. It doesn't if it lies on the clear side of each wall at the point itself (two at a
// corner), and its outer end lies on the clear side of any other wall that it crosses: such a wall is only an earlier
// pass, and the point lies behind it.
bool WallLeads::MeetsWall(const Vec3 &point, const Vec3 &outside) const {
  // The lead's inner end lies on a wall, within the tolerance of arcs, so the test begins a little farther out.
  const Vec3 begin = point + UnitOrZero(outside - point) * 2 * bs_GetTolerance(Tolerance::General);
  return std::ranges::any_of(walls, [&](const Stretch &wall) {
    const Vec3 along = UnitOrZero(InXY(wall.to - wall.from));
    const double detour = DistanceXY(wall.from, point) + DistanceXY(point, wall.to) - DistanceXY(wall.from, wall.to);
    if (detour <= kPointTolerance && CrossXY(along, outside - point) * wall.clearSide <= kPointTolerance) return true;
    return DoCross(begin, outside, wall.from, wall.to) &&
           CrossXY(along, outside - wall.from) * wall.clearSide <= kPointTolerance;
  });
}

// Whether a lead comes too near to the curves. It may come as near as its pass, which may run nearer than the tool's
// radius. If another pass at the same height runs clearly nearer, the toolpath isn't where its curves are, and they
// don't count.
bool WallLeads::MeetsCurve(const Vec3 &point, const Vec3 &outside) const {
  constexpr double kClearly = 0.9;
  const double room = std::min(toolRadius, curves.NearestTo(point).distance);
  const auto isNearer = [&](double distance, const Vec3 &from, const Vec3 &to) {
    return curves.IsNearer(*trace_MakePolyline(std::array{from, to}), distance);
  };
  return isNearer(room - 2 * bs_GetTolerance(Tolerance::General), point, outside) &&
         std::ranges::none_of(walls, [&](const Stretch &wall) {
           return std::abs(wall.from.z - point.z) <= kPointTolerance && isNearer(kClearly * room, wall.from, wall.to);
         });
}
