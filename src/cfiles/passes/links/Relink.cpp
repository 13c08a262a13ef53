#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

// Copies a toolpath without its picked pieces, so that every move that stays keeps its modes.
class Relinker {
 public:
  Relinker(const MopEntryExitParams &leads, double transferHeight, const ClsToolpath &source)
      : block(leads),
        height(transferHeight),
        first(cls_FirstPositionRecord(source)),
        last(cls_LastPositionRecord(source)) {}

  List<ClsRecord> Without(const std::vector<ClsPickPair> &pieces, const ClsToolpath &source) {
    auto piece = pieces.begin();
    bool skipping = false;
    for (const ClsRecord &record : source.records) {
      modes.Note(record);
      const bool starts = piece != pieces.end() && &record == piece->start.record;
      if (!skipping && !(starts && &record == first)) composer.Append(record);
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
    return std::move(composer.Composed().records);
  }

 private:
  void Move(MotionCode code, const Vec3 &place, double z) {
    composer.AppendMarker(code);
    cls_AddGoto({place.x, place.y, z}, composer.Composed());
  }

  // At most to the transfer height, and never down.
  double Above(const Vec3 &point, double distance) const {
    return std::max(point.z, std::min(point.z + distance, height));
  }

  void Leave(const ClsRecord &record) {
    composer.CloseBlock();
    if (&record == first) return;
    const Vec3 &point = record.position();
    const double clear = Above(point, block.departureDistance());
    if (clear > point.z) Move(MotionCode::Retract, point, clear);
    if (height > clear) Move(MotionCode::Transfer, point, height);
  }

  void Return(const ClsRecord &record) {
    if (&record == last) return composer.RestoreSettings(modes);
    const Vec3 &point = record.position();
    const double near = Above(point, block.approachDistance());
    Move(MotionCode::Transfer, point, std::max(height, point.z));
    if (height > near) Move(MotionCode::Plunge, point, near);
    if (near > point.z) Move(MotionCode::Engage, point, point.z);
    composer.Restore(modes);
  }

  const MopEntryExitParams &block;
  const double height;
  const ClsRecord *const first, *const last;
  ClsModes modes;
  ClsComposer composer;
};

void passlink_RelinkPickedPairs(const MopEntryExitParams &block, double transferHeight,
                                const std::vector<ClsPickPair> &pieces, ClsToolpath &toolpath) {
  toolpath.records = Relinker(block, transferHeight, toolpath).Without(pieces, toolpath);
  cls_MarkEdited(toolpath);
}

}  // namespace

Status passlink_RelinkToolpath(const MopEntryExitParams &block, double transferHeight, const ClsPickRing &picks,
                               ClsToolpath &toolpath, bool &changed) {
  if (toolpath.records.empty()) return Status::BadArgument;
  const std::vector<ClsPickPair> pieces = cls_PickPairs(picks);
  if (!pieces.empty()) passlink_RelinkPickedPairs(block, transferHeight, pieces, toolpath);
  changed = !pieces.empty();
  return Status::Ok;
}
