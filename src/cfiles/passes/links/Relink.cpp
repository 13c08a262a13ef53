/*
 * Rebuilds a toolpath without the picked pieces and bridges each gap by a way up, across at the
 * transfer height and down again. Relinker walks the source once, in step with the pieces: Keep
 * copies a record, Leave ends a kept stretch and Return begins the next. `modes` follows what the
 * source has in force, the composer's modes what the new toolpath has, and Return brings the
 * second into line with the first. Where compensation is on, WallLeads gives the places beside the
 * wall at which it can be switched.
 */
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/passes/links/WallLeads.h"
#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

// Copies a toolpath without its picked pieces, so that every move that stays keeps its modes.
class Relinker {
 public:
  Relinker(const MopEntryExitParams &leads, double transferHeight, const TraceList &curves, const ClsToolpath &source)
      : block(leads),
        height(transferHeight),
        walls(curves, source),
        first(cls_FirstPositionRecord(source)),
        last(cls_LastPositionRecord(source)) {}

  // The pieces must come in the order of the toolpath, as the iterator only moves forward. For
  // positions 1 to 6 and a piece from 3 to 5, records up to 3 are kept, 4 is dropped, Return
  // brings the tool to 5, and 6 is kept.
  List<ClsRecord> Without(const std::vector<ClsPickPair> &pieces, const ClsToolpath &source) {
    auto piece = pieces.begin();
    bool skipping = false;
    for (const ClsRecord &record : source.records) {
      // Records that are skipped count too, since their settings are in force where the piece
      // ends.
      modes.Note(record);
      const bool starts = piece != pieces.end() && &record == piece->start.record;
      if (!skipping && !(starts && &record == first)) Keep(record);
      // A loop, because one record can end a piece and begin the next.
      while (piece != pieces.end() && &record == (skipping ? piece->end : piece->start).record) {
        if (skipping) {
          Return(record);
          ++piece;
        } else {
          Leave(record);
        }
        skipping = !skipping;
      }
    }
    if (uncompensated > 0) {
      remarks_Add(
          {0,
           "Passes that now run without cutter compensation, because there is no room to switch it on or off: %1.",
           {std::to_string(uncompensated)}});
    }
    return std::move(composer.Composed().records);
  }

 private:
  void Keep(const ClsRecord &record) {
    composer.Append(record);
    if (!record.IsPosition()) return;
    // Must compare with `at` before it is updated. A purely vertical move leaves `takenUp` as it
    // was.
    if (DistanceXY(record.position(), at) > kPointTolerance) takenUp = composer.Modes().cutcom;
    at = record.position();
  }

  void Move(MotionCode code, const Vec3 &place, double z) {
    composer.AppendMarker(code);
    cls_AddGoto({place.x, place.y, z}, composer.Composed());
  }

  // At most to the transfer height, and never down.
  double Above(const Vec3 &point, double distance) const {
    // For a point at 5 and a distance of 3, a transfer height of 20 gives 8, one of 6 gives 6, and
    // one of 2 gives 5.
    return std::max(point.z, std::min(point.z + distance, height));
  }

  void Leave(const ClsRecord &record) {
    composer.CloseBlock();
    // If the toolpath's beginning is cut away, nothing has been kept that the tool would have to
    // leave.
    if (&record == first) return;
    const Vec3 point = LeaveWall(record);
    const double clear = Above(point, block.departureDistance());
    if (clear > point.z) Move(MotionCode::Retract, point, clear);
    if (height > clear) Move(MotionCode::Transfer, point, height);
  }

  // The compensation goes on and off at the feeds at which strategies switch it.
  void Return(const ClsRecord &record) {
    // Nothing follows the last position, so no way to it is written, only the settings at the end.
    if (&record == last) return composer.RestoreSettings(modes);
    ClsModes wanted = modes;
    std::optional<Vec3> lead;
    if (cls_IsCompensated(modes.cutcom)) {
      lead = walls.Before(record, *modes.cutcom);
      if (!lead) DropCompensation(wanted);
    }
    const Vec3 point = lead.value_or(record.position());
    const double near = Above(point, block.approachDistance());
    Move(MotionCode::Transfer, point, std::max(height, point.z));
    if (height > near) Move(MotionCode::Plunge, point, near);
    if (near > point.z) Move(MotionCode::Engage, point, point.z);
    if (lead) {
      // Must come before the move to the wall, because that move is the way in XY on which the
      // compensation is taken up.
      composer.Append(*modes.cutcom);
      Move(MotionCode::Approach, record.position(), point.z);
    }
    composer.Restore(wanted);
    takenUp = wanted.cutcom;
    at = record.position();
  }

  // Off the wall, with the compensation off again. Gives the place where the tool then is.
  Vec3 LeaveWall(const ClsRecord &record) {
    // The two differ if a CUTCOM was written but no way in XY has followed. After an OFF of that
    // kind the tool is still offset, so it must leave the wall by the older one.
    const ClsRecord *said = composer.Modes().cutcom, *cutcom = cls_IsCompensated(said) ? said : takenUp;
    if (!cls_IsCompensated(cutcom)) return record.position();
    const bool hasMoved = cls_IsCompensated(takenUp);
    std::optional<Vec3> lead;
    if (hasMoved) lead = walls.After(record, *cutcom);
    if (!lead && cutcom == said) {
      // The composer owns it.
      const_cast<ClsRecord *>(said)->keyword().text = "OFF";
      // The stretch runs without compensation from that CUTCOM on. It is counted only if the tool
      // has moved in XY with it, as otherwise no pass has lost anything.
      uncompensated += hasMoved;
    }
    if (!lead) return record.position();
    ClsModes off = composer.Modes();
    off.cutcom = nullptr;
    composer.RestoreSettings(off);
    Move(MotionCode::Depart, *lead, lead->z);
    return *lead;
  }

  void DropCompensation(ClsModes &wanted) {
    wanted.cutcom = nullptr;
    ++uncompensated;
  }

  const MopEntryExitParams &block;
  const double height;
  const WallLeads walls;
  int uncompensated = 0;
  const ClsRecord *const first, *const last;
  ClsModes modes;
  ClsComposer composer;
  // The machine takes a CUTCOM up, or gives it up, only on its next way in XY.
  const ClsRecord *takenUp = nullptr;
  Vec3 at;
};

}  // namespace

Status passlink_RelinkToolpath(const MopEntryExitParams &block, double transferHeight, const TraceList &curves,
                               const ClsPickRing &picks, ClsToolpath &toolpath, bool &changed) {
  if (toolpath.records.empty()) return Status::BadArgument;
  const std::vector<ClsPickPair> pieces = cls_PickPairs(picks);
  changed = !pieces.empty();
  if (!changed) return Status::Ok;
  // The source is replaced only when the new list is complete, as the picks, `first` and `last`
  // point into its records. Afterwards the picks no longer refer to this toolpath.
  toolpath.records = Relinker(block, transferHeight, curves, toolpath).Without(pieces, toolpath);
  cls_MarkEdited(toolpath);
  return Status::Ok;
}
