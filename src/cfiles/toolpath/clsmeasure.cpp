/*
 * Walks the records of a toolpath once for each measure: time, bounding box, highest position and
 * the tilt of its frame. For the time, Speedometer follows the feed in force while a ClsMoveFinder
 * pairs positions into moves, and each length is divided by the speed at that record. Results that
 * can fail on an arc are gathered in a local and handed over only on success.
 */
#include "cfiles/toolpath/clsmeasure.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/toolpath/clscircle.h"

namespace {

// Reads the feed of a statement that was put in by hand, such as "MMPM,500".
ClsFeedrate FeedrateIn(std::string_view text) {
  ClsFeedrate feedrate;
  while (!text.empty()) {
    const std::string_view field = MStr_Trimmed(MStr_TakeField(',', text));
    if (const std::optional<double> number = text_ParseDouble(field)) {
      feedrate.value = *number;
    } else {
      feedrate.unit = field;
    }
  }
  return feedrate;
}

// The speed in force during a walk over the records, in part units a minute.
class Speedometer {
 public:
  Speedometer(bool metric, const ClsTimeFeeds &given)
      : feeds(given), partUnit(metric ? LengthUnit::Millimetre : LengthUnit::Inch), feedUnit(partUnit) {}

  double Speed() const { return speed; }

  // The caller must pass each record here before it measures the move that ends at it.
  void Take(const ClsRecord &record) {
    if (record.kind == ClsKind::Rapid) speed = feeds.transfer;
    if (record.kind == ClsKind::Feedrate) speed = Converted(record.feedrate());
    if (record.IsKeyword("FEDRAT")) speed = Converted(FeedrateIn(record.keyword().text));
    if (const FeedClass feedClass = cls_FeedClassSetBy(record); feedClass != FeedClass::None) speed = FeedOf(feedClass);
  }

 private:
  // The unit stays in force for later feeds that name none. In a metric part "IPM,10" gives 254,
  // and a plain 20 after it gives 508.
  double Converted(const ClsFeedrate &feedrate) {
    if (feedrate.unit == "MMPM") feedUnit = LengthUnit::Millimetre;
    if (feedrate.unit == "IPM") feedUnit = LengthUnit::Inch;
    return feedUnit == partUnit ? feedrate.value : util_ConvertLength(feedUnit, feedrate.value, partUnit);
  }

  double FeedOf(FeedClass feedClass) const {
    if (feedClass == FeedClass::Engage) return feeds.engage;
    if (feedClass == FeedClass::Transfer) return feeds.transfer;
    return feedClass == FeedClass::Retract ? feeds.retract : feeds.cut;
  }

  ClsTimeFeeds feeds;
  // Initialised from `feeds`, and `feedUnit` from `partUnit`, so the order of these members
  // matters.
  double speed = feeds.cut;
  LengthUnit partUnit, feedUnit;
};

double PolylineLength(const ElemArray<Vec3> &points) {
  double length = 0;
  for (int i = 1; i < points.size(); ++i) length += Distance(points[i - 1], points[i]);
  return length;
}

}  // namespace

Status cls_EstimateMachiningTime(bool metric, const ClsTimeFeeds &feeds, const ClsToolpath &toolpath, double &minutes) {
  Speedometer speedometer(metric, feeds);
  ClsMoveFinder finder;
  ElemArray<Vec3> points;
  double sum = 0;
  for (const ClsRecord &record : toolpath.records) {
    speedometer.Take(record);
    const std::optional<ClsMove> move = finder.Take(record);
    // The first position has nothing to be measured from.
    if (!move || !move->from) continue;
    if (move->arc) QX_TRY(cls_StrokeMoveFixed(*move, points));
    const double length = move->arc ? PolylineLength(points) : Distance(move->from->position(), record.position());
    // A speed of 0 would divide by zero, so such moves are left out. A move of 250 at a speed of
    // 500 adds half a minute.
    if (length > 0 && speedometer.Speed() > 0) sum += length / speedometer.Speed();
  }
  minutes = sum;
  return Status::Ok;
}

Status cls_GetBoundingBox(const ClsToolpath &toolpath, BoundingBox &box) {
  ClsMoveFinder finder;
  ElemArray<Vec3> points;
  BoundingBox gathered;
  for (const ClsRecord &record : toolpath.records) {
    const std::optional<ClsMove> move = finder.Take(record);
    if (!move) continue;
    bbox_AddPoint(gathered, ToWorld(toolpath.msys, record.position()));
    if (!move->arc) continue;
    QX_TRY(cls_StrokeMoveFixed(*move, points));
    // An arc can reach beyond its two ends, so its points are added as well.
    for (const Vec3 &point : points) bbox_AddPoint(gathered, ToWorld(toolpath.msys, point));
  }
  box = gathered;
  return Status::Ok;
}

double cls_HighestZ(const ClsToolpath &toolpath) {
  double highest = -DBL_MAX;
  for (const ClsRecord &record : toolpath.records) {
    if (record.IsPosition()) highest = std::max(highest, record.position().z);
  }
  return highest;
}

ClsAxisMode cls_AxisMode(const ClsToolpath &toolpath) {
  // Only the direction of Z is compared, so a frame that is shifted or turned about Z is still
  // Vertical.
  return bs_IsZeroVector(toolpath.msys.axes.z - kAxisZ) ? ClsAxisMode::Vertical : ClsAxisMode::Tilted;
}
