/*
 * Rewrites a toolpath so that its crossings run no lower than asked while its cuts keep their
 * height. A first pass notes a Stop for each position, so that the second can look ahead to the
 * next move. The second copies the records into a composer, with `index` naming the stop of the
 * next position, lifts what belongs to crossings, and adds a plunge or retract where a lifted
 * crossing meets a cut. The result replaces the record list, so pointers to the old records must
 * not be used afterwards.
 */
#include "cfiles/toolpath/edit/clscrossings.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clscycle.h"
#include "cfiles/toolpath/clsmodes.h"

namespace {

// A position, and the move that leads to it.
struct Stop {
  Vec3 point;
  std::optional<Vec3> from;  // of a straight move
  bool crosses = false, inBlock = false, inCycle = false;

  // From z 10 to 20, direction 1 gives +10 and passes, while -1 gives -10 and fails. A move of no
  // length passes for both.
  bool IsStraightUpOrDown(int direction) const {
    return from && DistanceXY(*from, point) <= kPointTolerance && (point.z - from->z) * direction > -kPointTolerance;
  }
};

std::vector<Stop> StopsOf(const ClsToolpath &toolpath) {
  std::vector<Stop> stops;
  ClsModes modes;
  ClsMoveFinder finder;
  for (const ClsRecord &record : toolpath.records) {
    modes.Note(record);
    const std::optional<ClsMove> move = finder.Take(record);
    if (!move) continue;
    Stop &stop = stops.emplace_back(Stop{.point = record.position()});
    if (move->from && !move->arc) stop.from = move->from->position();
    stop.crosses = modes.IsCrossing() && !modes.InBlock();
    stop.inBlock = modes.InBlock();
    stop.inCycle = modes.InCycle();
  }
  return stops;
}

// An axis that is written out but parallel to Z does not count as turned.
bool TurnsTool(const ClsRecord &record) {
  return record.kind == ClsKind::Goto5Ax ||
         (record.kind == ClsKind::GotoAxis && LengthXY(record.gotoAxis().axis) > kPointTolerance);
}

class Raiser {
 public:
  Raiser(const std::function<double(double)> &least, const ClsToolpath &toolpath)
      : leastHeight(least), stops(StopsOf(toolpath)) {}

  List<ClsRecord> Raised(const ClsToolpath &toolpath) {
    for (const ClsRecord &record : toolpath.records) {
      if (record.IsPosition()) {
        AppendPosition(record);
        continue;
      }
      ClsRecord kept = record;
      if (cls_OpensCycle(record)) RaiseCycle(kept);
      // The CIRCLE comes before the end of its arc, so `index` still names that end here.
      const bool shapesCrossing = record.kind == ClsKind::Circle && index < stops.size() && stops[index].crosses;
      if (shapesCrossing) kept.circle().centre.z += Lift(record.circle().centre);
      if (pending && modes.Note(record) != ClsRole::Block) AppendPending();
      modes.Note(record);
      composer.Append(kept);
    }
    AppendPending();
    return std::move(composer.Composed().records);
  }

 private:
  double Lift(const Vec3 &point) const { return std::max(0.0, leastHeight(point.z) - point.z); }

  void AppendPosition(const ClsRecord &record) {
    AppendPending();
    const Stop &stop = stops[index++], *next = index < stops.size() ? &stops[index] : nullptr;
    const double lift = Lift(stop.point);
    const bool leaves = next && next->crosses && !next->IsStraightUpOrDown(1);
    ClsRecord &written = composer.Append(record);
    if (lift <= kPointTolerance || stop.inCycle) return;
    const bool rises = !stop.inBlock && stop.IsStraightUpOrDown(1);
    // In a toolpath lowered by 5, a crossing now at 0 is written at 5. If a cut goes on sideways
    // from there, a plunge to 0 follows; one that goes straight down merely starts higher.
    if (stop.crosses || (leaves && rises)) written.position().z += lift;
    const bool goesDown = next && !next->crosses && !next->inCycle && !next->IsStraightUpOrDown(-1);
    if (stop.crosses && goesDown) Await(MotionCode::Plunge, record, 0);
    // A cut that ends at 0 keeps its end and gets a retract to 5. Where a vertical rise led here,
    // that rise was made longer above instead.
    if (!stop.crosses && leaves && !rises) Await(MotionCode::Retract, record, lift);
  }

  // Puts off a marker and the record, raised by `lift`, until the block is over. They belong behind the end of a helix,
  // which counts its points.
  void Await(MotionCode code, const ClsRecord &record, double lift) {
    marker = code;
    pending = record;
    pending->position().z += lift;
  }

  void AppendPending() {
    if (!pending) return;
    composer.AppendMarker(marker);
    composer.Append(*pending);
    pending.reset();
  }

  // Raises the clearance of a cycle. Down to that height above a hole the tool is at rapid.
  void RaiseCycle(ClsRecord &record) const {
    // One clearance serves all the holes that follow, so the largest lift among them counts.
    double lift = 0;
    for (std::size_t hole = index; hole < stops.size() && stops[hole].inCycle; ++hole)
      lift = std::max(lift, Lift(stops[hole].point));
    if (record.kind == ClsKind::Cycle) {
      record.cycle().clearance += lift;
      return;
    }
    std::string &text = record.keyword().text;
    const std::size_t word = text.find("CLEAR,");
    if (word == std::string::npos || lift <= 0) return;
    // The 6 is the length of "CLEAR,". What text_TakeDouble reads is gone from `rest`, so the
    // difference in size is the length of the number: in "CLEAR,2.5" three characters are
    // replaced, with a lift of 5 by the text for 7.5. Without a readable number the text stays.
    std::string_view rest = std::string_view(text).substr(word + 6);
    const std::size_t length = rest.size();
    const std::optional<double> clearance = text_TakeDouble(rest);
    if (clearance) text.replace(word + 6, length - rest.size(), text_Fixed(*clearance + lift));
  }

  // A reference, so the caller's function has to outlive the raiser.
  const std::function<double(double)> &leastHeight;
  const std::vector<Stop> stops;
  std::size_t index = 0;
  ClsModes modes;
  ClsComposer composer;
  MotionCode marker = MotionCode::None;
  std::optional<ClsRecord> pending;
};

}  // namespace

void cls_KeepCrossingsUp(const std::function<double(double)> &leastHeight, ClsToolpath &toolpath) {
  if (std::ranges::any_of(toolpath.records, TurnsTool)) return;
  toolpath.records = Raiser(leastHeight, toolpath).Raised(toolpath);
  cls_MarkEdited(toolpath);
}
