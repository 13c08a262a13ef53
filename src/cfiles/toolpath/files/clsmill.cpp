#include "cfiles/toolpath/files/clsmill.h"

#include <algorithm>
#include <climits>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/curves/cv.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clscycle.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/files/clsfeeds.h"

namespace {

// Revolutions a minute. The speed code is the number of these that the speed exceeds.
constexpr double kSpeedSteps[] = {3000, 3600, 4700, 5200, 5800,  6400,  7000, 7500,
                                  7800, 8400, 9000, 9600, 10200, 10800, 11400};

// The mill's numbers, and whether it could take them all.
class Numbers {
 public:
  explicit Numbers(double scale) : stepsPerUnit(scale) {}

  std::string Steps(double length) { return Whole(std::round(length * stepsPerUnit)); }
  std::string Whole(double value) { return InRange(value) ? std::to_string(static_cast<int>(value)) : ""; }
  std::string Degrees(double value, int decimals) { return InRange(value) ? text_Fixed(value, decimals) : ""; }
  Status Outcome(const OutputFile &file) const { return allInRange ? file.status() : Status::NoValidData; }

 private:
  bool InRange(double value) { return allInRange = allInRange && std::abs(value) <= INT_MAX; }

  double stepsPerUnit;
  bool allInRange = true;
};

// The table keeps count of its turns, so an angle is written as whole turns away as brings it nearest to `previous`.
// Otherwise a groove that winds on past a full turn would have the table spin all the way back, with the tool in it.
double Continued(double angle, double previous) { return angle + kTwoPi * std::nearbyint((previous - angle) / kTwoPi); }

// The mill counts in millimetres a minute. A feed that was converted to inches, and cut to a few decimals there, comes
// back whole.
double InMillimetres(double feed, std::string_view unit = {}) {
  const bool isInches = unit.starts_with("IP") || (!unit.starts_with("MMP") && !bs_IsMetric());
  return isInches ? std::round(feed * kMillimetresPerInch * 100) / 100 : feed;
}

class RecordWriter {
 public:
  RecordWriter(const DesktopMillSettings &given, const ClsHeader &of, DesktopMillState &told, OutputFile &target)
      : settings(given), header(of), state(told), file(target), numbers(given.stepsPerUnit) {
    // Not the transfer feed that the operation before has left.
    if (given.feeds) programmedFeed = InMillimetres(given.feeds->cut);
  }

  Status Write(const ClsRecord &record) {
    const std::optional<ClsMove> move = finder.Take(record);
    if (move && !cycle) QX_TRY(WriteMove(*move));
    if (record.kind == ClsKind::Goto && cycle) WriteHole(record.position());
    if (cls_OpensCycle(record)) QX_TRY(OpenCycle(record));
    if (cls_ClosesCycle(record)) cycle.reset();
    if (record.kind == ClsKind::Feedrate) SetFeed(record.feedrate().value, record.feedrate().unit);
    if (record.kind == ClsKind::MotionType) SetFeedOf(record.motion());
    return numbers.Outcome(file);
  }

  Status WriteTransfer(const ClsRecord &place) {
    if (settings.feeds) SetFeed(cls_FeedOfClass(*settings.feeds, FeedClass::Transfer));
    return Write(place);
  }

 private:
  // The lines of a cycle have no semicolon.
  std::string_view Ending() const { return cycle ? "" : ";"; }

  void SetFeedOf(MotionCode code) {
    const bool hasFeed = settings.feeds && cls_FeedClassOfMotion(code) != FeedClass::None;
    if (hasFeed) SetFeed(cls_FeedOfMotion(*settings.feeds, code));
  }

  void SetFeed(double feed, std::string_view unit = {}) {
    programmedFeed = InMillimetres(feed, unit);
    if (!cycle) WriteChangedFeed(*programmedFeed);
  }

  // These take millimetres.

  void WriteChangedFeed(double feed) {
    if (std::trunc(feed) != std::trunc(state.lastFeed)) WriteFeed(feed);
  }

  void WriteFeed(double feed) {
    const std::string whole = numbers.Whole(feed);
    file.WriteLine(("V" + whole + ";F" + whole).append(Ending()));
    state.lastFeed = feed;
  }

  void WriteGoto(const Vec3 &point) {
    std::string line = "Z" + numbers.Steps(point.x) + "," + numbers.Steps(point.y) + "," + numbers.Steps(point.z);
    file.WriteLine(line.append(Ending()));
    position = point;
  }

  Status WriteMove(const ClsMove &move) {
    if (programmedFeed) WriteChangedFeed(*programmedFeed);  // a cycle has left its own
    if (move.to->kind == ClsKind::GotoAxis) return WriteRotaryMove(move.to->gotoAxis());
    if (move.to->kind != ClsKind::Goto) return Status::Ok;
    if (move.arc) {
      QX_TRY(cls_StrokeMove(bs_GetTolerance(Tolerance::General), move, points));
      for (int i = 1; i + 1 < points.size(); ++i) WriteGoto(points[i]);
    }
    WriteGoto(move.to->position());
    return Status::Ok;
  }

  // A record drills at the operation's cut feed; a line of text keeps its own, as it does for the post-processor.
  Status OpenCycle(const ClsRecord &record) {
    cycle = cls_CycleOpenedBy(record);
    if (!cycle) return Status::Unsupported;
    if (settings.feeds && (record.kind == ClsKind::Cycle || cycle->feed <= 0)) cycle->feed = settings.feeds->cut;
    return Status::Ok;
  }

  void WriteHole(const Vec3 &top) {
    const auto [over, above, bottom] = cls_HoleMoves(*cycle, top, position ? std::optional(position->z) : std::nullopt);
    if (settings.feeds) WriteChangedFeed(InMillimetres(settings.feeds->transfer));
    if (position && !bs_PointsEqualTol(*position, over, kPointTolerance)) WriteGoto(over);
    WriteGoto(above);
    if (settings.feeds || cycle->feed > 0) WriteFeed(InMillimetres(cycle->feed));
    WriteGoto(bottom);
    WriteGoto(above);
  }

  // The table turns the part until the tool axis stands upright over the rotary line.
  Status WriteRotaryMove(const ClsGotoAxis &move) {
    position = move.point;
    if (!settings.fourthAxis) return Status::Ok;
    const ClsRotaryLine &line = *settings.fourthAxis;
    double tilt = 0;
    QX_TRY(bs_VectorAngle(kAxisZ, ToWorld(header.msys.axes, move.axis), line.direction, tilt));
    const double angle = Continued(tilt <= kPointTolerance ? 0 : kTwoPi - tilt, tableAngle.value_or(0));

    const std::string x = "X" + numbers.Steps(move.point.x), a = "A" + numbers.Degrees(angle * kDegreesPerRadian, 1);
    const std::string z = "Z" + numbers.Steps(cls_DistanceFromRotaryLine(move.point, line) + line.centre.z);
    if (!std::exchange(tableAngle, angle)) {
      file.WriteLine("!ZE " + a);
      file.WriteLine("!ZE " + x + " Y" + numbers.Steps(line.centre.y) + " " + z + ";");
    }
    file.WriteLine("!ZE " + x + " " + z + " " + a + ";");
    return Status::Ok;
  }

  const DesktopMillSettings &settings;
  const ClsHeader &header;
  DesktopMillState &state;
  OutputFile &file;

  Numbers numbers;
  ClsMoveFinder finder;
  ElemArray<Vec3> points;
  std::optional<ClsCycle> cycle;
  std::optional<double> programmedFeed, tableAngle;
  std::optional<Vec3> position;
};

void WriteTurn(const ClsRotabl &rotation, Numbers &numbers, OutputFile &file) {
  const bool aboutX = rotation.axis == ClsTableAxis::A;
  const double degrees = !rotation.absolute ? 0 : rotation.clockwise ? 0 - rotation.degrees : rotation.degrees;
  file.WriteLine((aboutX ? "!ZE A" : "!ZE B") + numbers.Degrees(degrees, 3) + ";");
  file.WriteLine(aboutX ? "!ZEY0;" : "!ZEX0;");
}

}  // namespace

double cls_DistanceFromRotaryLine(const Vec3 &point, const ClsRotaryLine &line) {
  return cv_ProjectPointOnLine(point, line.centre, line.centre + line.direction).distance;
}

Status cls_WriteMillSpindle(double speed, DesktopMillState &state, OutputFile &file) {
  if (!std::isfinite(speed)) return Status::NoValidData;
  if (std::trunc(speed) == std::trunc(state.lastSpindle)) return file.status();
  const auto code = std::ranges::count_if(kSpeedSteps, [&](double step) { return std::abs(speed) > step; });
  file.WriteLine("!RC" + std::to_string(code) + ";");
  state.lastSpindle = speed;
  return file.status();
}

Status cls_WriteMillRecords(const DesktopMillSettings &settings, const ClsToolpath &toolpath, DesktopMillState &state,
                            OutputFile &file) {
  RecordWriter writer(settings, toolpath, state, file);
  for (const ClsRecord &record : toolpath.records) QX_TRY(writer.Write(record));
  for (const ClsRecord &move : settings.lastMoves) QX_TRY(writer.WriteTransfer(move));
  return file.status();
}

Status cls_WriteTableRotation(const ClsToolpath &toolpath, double stepsPerUnit, OutputFile &file) {
  Numbers numbers(stepsPerUnit);
  if (const ClsRecord *first = cls_FirstPositionRecord(toolpath)) {
    const Vec3 point = first->kind == ClsKind::Goto ? first->position() : Vec3{};
    file.WriteLine("!ZM0;");
    file.WriteLine("!ZEX" + numbers.Steps(point.x) + "Y" + numbers.Steps(point.y) + ";");
  }
  for (const ClsRecord &record : toolpath.records) {
    if (record.kind == ClsKind::Rotabl) WriteTurn(record.rotabl(), numbers, file);
  }
  return numbers.Outcome(file);
}
