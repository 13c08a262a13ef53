#include "cfiles/toolpath/edit/clsreverse.h"

#include <algorithm>
#include <deque>
#include <vector>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

// A position of the old toolpath, and how the tool came to it.
struct Stop {
  const ClsRecord *position;
  const ClsModes &modes;
  int level;               // the number of Z-level markers before it
  std::size_t firstPlain;  // of the plain records between it and the next position
};

bool ShapesMove(const ClsRecord &record) {
  return record.HasCircle() || record.kind == ClsKind::Helix || record.kind == ClsKind::Spiral;
}

void ReverseMeaning(ClsRecord &record) {
  const FeedClass feedClass = cls_FeedClassSetBy(record);
  if (record.HasCircle()) record.circle().axis = Vec3{} - record.circle().axis;
  if (record.IsColor()) record.paint().value = cls_PaintCodeOfFeedClass(cls_ReverseFeedClass(feedClass));
  if (record.kind == ClsKind::MotionType && feedClass != FeedClass::None) {
    record.motion() = cls_ReverseMotionCode(record.motion());
  }
  cls_SwapCutcomSide(record);
}

bool ChangesMeaning(const ClsRecord *record) {
  if (!record) return false;
  ClsRecord reversed = *record;
  ReverseMeaning(reversed);
  return !cls_SameStatement(*record, reversed);
}

// Whether one position is above the other. There the compensation can neither build up nor go: it is what it was when
// the tool came.
bool StandsOver(const ClsRecord &a, const ClsRecord &b) {
  return DistanceXY(a.position(), b.position()) <= kPointTolerance;
}

// Along the tool's axis.
double Rise(const ClsRecord &from, const ClsRecord &to) {
  return Dot(to.position() - from.position(), to.kind == ClsKind::GotoAxis ? to.gotoAxis().axis : kAxisZ);
}

ClsRecord MarkerOf(MotionCode code) {
  ClsRecord marker(ClsKind::MotionType);
  marker.motion() = code;
  return marker;
}

// Composes the moves backwards with the records that they had, then gives those records their reverse meaning.
class Reverser {
 public:
  explicit Reverser(const ClsToolpath &toolpath) : old(toolpath) {}

  List<ClsRecord> Reversed() {
    ClsToolpath &composed = composer.Composed();
    ReadStops();
    const ClsRecord *frontEnd = bslist_GetLast(composed.records);
    AppendMoves();
    ClsRecord *moved = frontEnd ? frontEnd->next : composed.records.head;
    for (; moved; moved = bslist_Next(moved, composed.records)) ReverseMeaning(*moved);

    composer.RestoreSettings(stops.back().modes);
    for (const ClsRecord *record : trailer) composer.Append(*record);
    return std::move(composed.records);
  }

 private:
  // Collects the stops and what stands between them. What stands in front of the first position is copied at once.
  void ReadStops() {
    const ClsRecord *last = cls_LastPositionRecord(old);
    stops.reserve(cls_CountMoves(old));
    ClsModes modes;
    int level = 0;
    for (const ClsRecord &record : old.records) {
      const ClsRole role = modes.Note(record);
      if (role == ClsRole::Block) continue;
      const bool inTrailer = !stops.empty() && stops.back().position == last;
      if (inTrailer && !(record.kind == ClsKind::Dwell && trailer.empty())) {
        trailer.push_back(&record);
      } else if (record.IsMarker(MotionCode::ZLevel)) {
        ++level;
      } else if (record.IsPosition()) {
        ClsModes at = modes;
        if (!stops.empty() && StandsOver(*stops.back().position, record)) at.cutcom = stops.back().modes.cutcom;
        if (kept.empty() || kept.back() != at) kept.push_back(at);
        stops.push_back({&record, kept.back(), level, plain.size()});
      } else if (stops.empty()) {
        composer.Append(record);
      } else if (role == ClsRole::Plain) {
        plain.push_back(&record);
      }
    }
  }

  void AppendMoves() {
    AppendStart(stops.back());
    for (std::size_t i = stops.size() - 1; i-- > 0;) AppendMoveTo(i);
    composer.CloseBlock();
    AppendPlain(0, false);
  }

  void AppendStart(const Stop &start) {
    if (start.level > 0) composer.AppendMarker(MotionCode::ZLevel);
    composer.OpenBlock(start.modes);
    composer.Append(*start.position);
    // The front keeps its old meaning, so a move can't rely on it where that differs from the new.
    const ClsModes &front = composer.Modes();
    if (std::ranges::any_of(front.speeds, ChangesMeaning) || ChangesMeaning(front.cutcom)) composer.Distrust();
  }

  void AppendMoveTo(std::size_t i) {
    const Stop &from = stops[i + 1], &to = stops[i];
    const bool otherBlock = from.modes.block != to.modes.block;
    if (otherBlock) composer.CloseBlock();
    AppendPlain(i + 1, false);
    if (to.level != from.level && to.level > 0) composer.AppendMarker(MotionCode::ZLevel);

    // The speed belongs to the stretch; the compensation to the position, as it builds up on the way there.
    ClsModes wanted = from.modes;
    wanted.cutcom = StandsOver(*from.position, *to.position) ? composer.Modes().cutcom : to.modes.cutcom;
    if (const ClsRecord *other = OtherSpeedTo(i)) wanted.speeds = {nullptr, nullptr, other};
    composer.Restore(wanted);
    if (otherBlock) composer.OpenBlock(to.modes);
    AppendPlain(i, true);
    ClsRecord &position = composer.Append(*to.position);
    if (IsLiftBetweenHoles(i)) position.position() = InXY(from.position->position()) + kAxisZ * position.position().z;
  }

  // The speed of the way back to stop `i` where the old speed would be wrong, else null.
  // - What rose at rapid comes down as a plunge, or the tool would fall into uncut stock at rapid. So does a retract
  //   straight up to a crossing: backwards it is a plunge, not a lead.
  // - A plunge from a crossing goes back to it at rapid.
  const ClsRecord *OtherSpeedTo(std::size_t i) const {
    const Stop &from = stops[i + 1], &to = stops[i];
    const ClsRecord *speed = from.modes.speeds.back();
    if (!speed || from.modes.InCycle() || to.modes.InCycle()) return nullptr;
    const double rise = Rise(*from.position, *to.position);
    const FeedClass feedClass = cls_FeedClassSetBy(*speed);
    const bool isUpright = StandsOver(*from.position, *to.position);
    if (rise > kPointTolerance) {
      return isUpright && feedClass == FeedClass::Plunge && to.modes.IsCrossing() ? &transfer : nullptr;
    }
    const bool isPlunge = from.modes.IsCrossing() || (isUpright && feedClass == FeedClass::Retract && CrossesTo(i + 1));
    // Nothing slows the plunge of a tilted tool in material (WayDown.h), so that engages all the way.
    if (rise < -kPointTolerance && isPlunge) return to.position->kind == ClsKind::Goto ? &plunge : &retract;
    // Leads have the code of a reversed plunge too.
    return speed->IsMarker(MotionCode::Retract116) ? &retract : nullptr;
  }

  // Whether the way back to stop `i` is a crossing. The new start is reached as the old one was.
  bool CrossesTo(std::size_t i) const {
    if (i + 1 == stops.size()) return stops.front().modes.IsCrossing();
    return stops[i + 1].modes.IsCrossing() && Rise(*stops[i].position, *stops[i + 1].position) <= kPointTolerance;
  }

  // Left where it is, the tool would cut across from the next hole instead of rising out of it.
  bool IsLiftBetweenHoles(std::size_t i) const {
    return i > 0 && stops[i - 1].modes.InCycle() && !stops[i].modes.InBlock() && stops[i + 1].modes.InCycle() &&
           DistanceXY(stops[i - 1].position->position(), stops[i].position->position()) <= kPointTolerance;
  }

  // Appends the plain records after a stop: those that shape the move from it, or the others, which act at the stop.
  void AppendPlain(std::size_t stop, bool shaping) {
    const std::size_t end = stop + 1 < stops.size() ? stops[stop + 1].firstPlain : plain.size();
    for (std::size_t i = stops[stop].firstPlain; i < end; ++i) {
      if (ShapesMove(*plain[i]) == shaping) composer.Append(*plain[i]);
    }
  }

  const ClsToolpath &old;
  std::deque<ClsModes> kept;  // shared by the stops of a run
  std::vector<Stop> stops;
  std::vector<const ClsRecord *> plain, trailer;
  ClsComposer composer;
  // In the old meaning, as all that is composed.
  const ClsRecord transfer = MarkerOf(MotionCode::Transfer), retract = MarkerOf(MotionCode::Retract),
                  plunge = MarkerOf(MotionCode::Retract116);
};

}  // namespace

void cls_ReverseToolpath(ClsToolpath &toolpath) {
  if (cls_FirstPositionRecord(toolpath) == cls_LastPositionRecord(toolpath)) return;
  toolpath.records = Reverser(toolpath).Reversed();
  cls_MarkEdited(toolpath);
}
