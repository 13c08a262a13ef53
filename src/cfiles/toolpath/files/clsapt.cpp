/*
 * Writes a toolpath as APT text. cls_WriteAptRecords first refuses a toolpath that needs feeds
 * when none are given, then passes the records in order, and after them those of the ending,
 * through a single RecordWriter. The writer picks a statement by the kind of the record and
 * remembers what the file last said: the feed, whether the tool is at rapid, the last GOTO and the
 * open helix or spiral block. From this it leaves out repeats and the unwanted form of a winding,
 * so records can't be written out of order or by separate writers.
 */
#include "cfiles/toolpath/files/clsapt.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/files/clsfeeds.h"

namespace {

// What a cycle says when nobody knows its feed.
constexpr double kUnknownCycleFeed = -1;

// Every paint record sets a feed here, whatever its word.
FeedClass FeedClassOf(const ClsRecord &record) {
  return record.kind == ClsKind::Paint ? cls_FeedClassOfPaintCode(record.paint().value) : cls_FeedClassSetBy(record);
}

class RecordWriter {
 public:
  RecordWriter(const AptSettings &given, const ClsToolpath &of, OutputFile &target)
      : settings(given), toolpath(of), file(target), firstGotoAngles(given.firstGotoAngles) {}

  Status Write(const ClsRecord &record) {
    // The finder joins records into moves, so it is given each record, even one that writes no
    // line. When the move ends an arc whose CIRCLE was withheld, its inner points have to come out
    // before the end point, which WriteStatement writes.
    const std::optional<ClsMove> move = finder.Take(record);
    if (move && move->arc && move->arc == withheldArc) QX_TRY(WriteInnerPoints(*move));
    WriteStatement(record);
    // Numbers are checked while their line is built, so the line with an infinity or NaN may
    // already be in the file when the error is returned.
    return allFinite ? file.status() : Status::NoValidData;
  }

  Status WriteEnding(const ClsRecord &record) {
    if (record.kind == ClsKind::Rapid && isRapid) return Status::Ok;
    // The ending's positions are approached at transfer speed. The 0 is never written as a feed:
    // without feeds, WriteFeed turns a transfer into RAPID.
    if (record.IsPosition()) WriteFeed(FeedClass::Transfer, settings.feeds ? settings.feeds->transfer : 0);
    return Write(record);
  }

 private:
  // The moves of a helix or spiral stand in the toolpath twice, as two records and as points: one form is written.
  // Outside of such a block, as in toolpaths that were once read without the points, there are only the records.
  enum class Block { None, AsRecords, AsPoints };

  void WriteStatement(const ClsRecord &record) {
    switch (record.kind) {
      case ClsKind::Rapid: return WriteRapid();
      case ClsKind::Feedrate: return WriteFeedrate(record.feedrate());
      case ClsKind::Goto: return WriteGoto(record.position());
      case ClsKind::Circle: return WriteArc(record);
      case ClsKind::Paint:
      case ClsKind::MotionType: return WriteFeedOf(record);
      case ClsKind::Keyword: return WriteKeyword(record);
      case ClsKind::Cycle: return WriteCycle(record.cycle());
      case ClsKind::Rotabl: return WriteRotation(record.rotabl());
      case ClsKind::GotoAxis: return WriteGotoAxis(record.gotoAxis());
      case ClsKind::Helix: return WriteHelix("HELIX/", record.helix());
      case ClsKind::Spiral: return WriteHelix("SPIRAL/", record.helix());
      case ClsKind::Hparms: return WriteCircle("HPARMS/", record.circle());
      case ClsKind::Sparms: return WriteCircle("SPARMS/", record.circle());
      case ClsKind::Dwell: return WriteNumbers("DWELL/", {record.dwell().seconds});
      case ClsKind::Goto5Ax: return WriteStored5Ax(record.goto5Ax());
    }
  }

  // Speeds. These lines don't move the tool, so a GOTO after them can still be a repeat.

  void WriteRapid() {
    // Goes to the file directly, as the writer's own WriteLine would forget the last GOTO.
    // Forgetting the feed makes the next one appear even if it equals the one before the rapid
    // move.
    file.WriteLine("RAPID");
    lastFeed.reset();
    isRapid = true;
  }

  void WriteFeedrate(const ClsFeedrate &feedrate) {
    WriteFeedLine(cls_AptOneLine(feedrate.unit), feedrate.value);
    lastFeed.reset();
  }

  void WriteFeedOf(const ClsRecord &record) {
    const FeedClass feedClass = FeedClassOf(record);
    if (feedClass == FeedClass::None) return;
    if (!settings.feeds) return WriteRapid();  // without feeds there are only transfers
    // A motion code can have a feed of its own within its class, which also depends on the Z
    // translation percentage; a colour tells no more than the class.
    WriteFeed(feedClass, record.kind == ClsKind::MotionType
                             ? cls_FeedOfMotion(*settings.feeds, record.motion(), settings.zTranslationPercent)
                             : cls_FeedOfClass(*settings.feeds, feedClass));
  }

  void WriteFeed(FeedClass feedClass, double feed) {
    if (feedClass == FeedClass::Transfer && (!settings.feeds || settings.feeds->transferAtRapid)) return WriteRapid();
    // An empty `lastFeed` differs from any number, so the first feed after a reset is written. The
    // feeds 250, 250 and 300 give two lines.
    if (std::exchange(lastFeed, feed) != feed) WriteFeedLine(cls_FeedUnitWord(settings.metric), feed);
  }

  void WriteFeedLine(std::string_view unit, double feed) {
    line.assign("FEDRAT/").append(unit).append(unit.empty() ? "" : ",");
    AppendNumbers({feed});
    file.Write(line.append(kLineEnd));
    isRapid = false;
  }

  // Moves.

  Vec3 Placed(const Vec3 &point) const {
    if (!settings.pivotLength) return point;
    const Vec3 pivot{0, 0, *settings.pivotLength};
    // The pivot lies above the point along the frame's Z, but is taken off again along the world's
    // Z. In an upright frame the two cancel out. In a frame at the world's origin whose Z is the
    // world's X, a pivot length of 100 takes the point (0, 0, 0) to (100, 0, -100).
    return ToWorld(toolpath.msys, point + pivot) - pivot;
  }

  Vec3 Turned(const Vec3 &axis) const { return settings.pivotLength ? ToWorld(toolpath.msys.axes, axis) : axis; }

  void WriteGoto(const Vec3 &stored) {
    // Returns before the first angles are used, so they wait for the first point that is really
    // written.
    if (block == Block::AsRecords) return;
    const Vec3 point = Placed(stored);
    if (firstGotoAngles) {
      Write5Ax({point, firstGotoAngles->first, firstGotoAngles->second});
      firstGotoAngles.reset();
    } else if (!lastGoto || !(Distance(*lastGoto, point) <= kPointTolerance)) {
      // Reached as well when the distance is NaN, because the test is negated; the check of the
      // numbers then reports it. The comparison is with the last point written, not the last one
      // skipped, so small steps add up until one is written. `lastGoto` is set after the line, as
      // WriteLine clears it.
      WriteNumbers("GOTO/", {point.x, point.y, point.z});
      lastGoto = point;
    }
  }

  void WriteGotoAxis(const ClsGotoAxis &stored) {
    const Vec3 point = Placed(stored.point), axis = Turned(stored.axis);
    WriteNumbers("GOTO/", {point.x, point.y, point.z, axis.x, axis.y, axis.z});
  }

  void WriteStored5Ax(ClsGoto5Ax move) {
    if (settings.pivotLength) move.point = ToWorld(toolpath.msys, move.point);
    Write5Ax(move);
  }

  void Write5Ax(const ClsGoto5Ax &move) {
    // The helpers below turn the numbers into text without AppendNumbers, so they are checked
    // here. The same holds for cycles, rotations and the spindle.
    Check({move.point.x, move.point.y, move.point.z, move.first.degrees, move.second.degrees});
    WriteLine(cls_AptPoints("GOTO5AX", {move.point}) + "," + cls_AptAngle(move.first) + "," +
              cls_AptAngle(move.second));
  }

  void WriteArc(const ClsRecord &record) {
    // WriteCircle writes nothing in such a block. The record is remembered until the finder
    // returns the move that it belongs to, and Write then puts points in its place.
    if (block == Block::AsPoints) withheldArc = &record;
    WriteCircle("CIRCLE/", record.circle());
  }

  // Writes the inner points of an arc that isn't written as a CIRCLE: its chord alone would cut into the wall.
  Status WriteInnerPoints(const ClsMove &move) {
    ElemArray<Vec3> points;
    QX_TRY(cls_StrokeMove(bs_GetTolerance(Tolerance::General), move, points));
    // Leaves out both ends: the start is where the tool already stands, and the end has its own
    // record. Of five points, those at 1, 2 and 3 are written; two points or fewer give none.
    for (int i = 1; i + 1 < points.size(); ++i) WriteGoto(points[i]);
    return Status::Ok;
  }

  void WriteCircle(std::string_view word, const ClsCircle &circle) {
    const Vec3 centre = Placed(circle.centre), axis = Turned(circle.axis);
    if (block == Block::AsPoints) return;
    WriteNumbers(word, {centre.x, centre.y, centre.z, axis.x, axis.y, axis.z, circle.radius});
  }

  void WriteHelix(std::string_view word, const ClsHelix &helix) {
    if (block != Block::AsPoints) WriteNumbers(word, {helix.first, helix.second});
  }

  void WriteCycle(const ClsCycle &cycle) {
    // The cutting feed of the settings wins over the feed stored in the cycle, which counts only
    // without settings and when it is above 0.
    const double feed = settings.feeds ? settings.feeds->cut : cycle.feed > 0 ? cycle.feed : kUnknownCycleFeed;
    isRapid = false;
    Check({feed, cycle.depth, cycle.threadsPerInch, cycle.clearance, cycle.increment, cycle.dwell, cycle.orient});
    WriteLine("CYCLE/" + cls_AptCycleText(cycle, feed, toolpath.tipAngle));
  }

  void WriteRotation(const ClsRotabl &rotation) {
    Check({rotation.degrees});
    WriteLine("ROTABL/" + std::string(cls_AptAxisWord(rotation.axis)) + (rotation.absolute ? "ABS," : "INC,") +
              cls_AptAngle({rotation.degrees, rotation.clockwise}));
  }

  // Keywords.

  void WriteKeyword(const ClsRecord &record) {
    const auto &[keyword, text] = record.keyword();
    if (keyword == "HELIX" || keyword == "SPIRAL") {
      const bool asRecords = keyword == "HELIX" ? settings.helixRecords : settings.spiralRecords;
      // Chooses the form for all records up to END. The START and END keywords themselves are not
      // written.
      if (text == "START") block = asRecords ? Block::AsRecords : Block::AsPoints;
      if (text == "END") block = Block::None;
      if (text == "START" || text == "END") return;
    }
    if (record.IsKeyword("MOTION", "START")) return WriteSpindle();
    if (keyword == "FEDRAT" || keyword == "RAPID") lastFeed.reset();  // put in by hand
    if (keyword == "FEDRAT" || keyword == "CYCLE") isRapid = false;
    if (keyword == "RAPID") isRapid = true;
    const bool isToolChange = keyword == "LOADTL";
    // Has to come before the test below: from the first other tool on, the machine no longer holds
    // the toolpath's own, and this LOADTL and later ones are written.
    if (cls_IsOtherTool(toolpath, record)) hasOwnTool = false;
    if (isToolChange && hasOwnTool) {
      // The tool change is left out, but the lines that follow it are still needed when the
      // coolant is switched.
      if (settings.coolantSwitched) file.Write(settings.linesAfterToolChange);
      return;
    }
    if (isToolChange || !text.starts_with("OPERATION")) WriteLine(cls_AptOneLine(keyword + "/" + text));
    if (isToolChange) file.Write(settings.linesAfterToolChange);
    if (keyword == "MODE") file.Write(settings.linesAfterMode);
  }

  void WriteSpindle() {
    if (!settings.feeds) return;
    Check({settings.feeds->spindleSpeed});
    WriteLine("SPINDL/" + cls_AptSpindleText(toolpath, settings.leftHandTool, settings.feeds->spindleSpeed));
  }

  // Lines.

  void Check(std::initializer_list<double> numbers) {
    // Once false it stays false, so one bad number makes the whole output fail.
    allFinite = allFinite && std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); });
  }

  void AppendNumbers(std::initializer_list<double> numbers) {
    Check(numbers);
    for (const double number : numbers) {
      text_AppendFixed(line, number);
      line += ',';
    }
    // Takes off the comma after the last number. The list must not be empty, or the last character
    // of the word would go instead.
    line.pop_back();
  }

  void WriteNumbers(std::string_view word, std::initializer_list<double> numbers) {
    line.assign(word);
    AppendNumbers(numbers);
    WriteLine(line);
  }

  void WriteLine(std::string_view text) {
    file.WriteLine(text);
    // After any line that comes through here, a GOTO to the same place is no longer a repeat and
    // is written again.
    lastGoto.reset();
  }

  // These references come first because members are initialised in the order of declaration, and
  // `hasOwnTool` and `isRapid` below are computed from them. What they refer to has to outlive the
  // writer.
  const AptSettings &settings;
  const ClsToolpath &toolpath;
  OutputFile &file;

  std::string line;
  bool allFinite = true;
  Block block = Block::None;
  bool hasOwnTool = !settings.toolChanged;  // the machine has, so that LOADTL is left out
  ClsMoveFinder finder;
  const ClsRecord *withheldArc = nullptr;
  std::optional<double> lastFeed;  // none when anything else has set the speed since
  // Read only by WriteEnding, to drop a RAPID that would change nothing.
  bool isRapid = !cls_StartsWithoutSpeed(toolpath);
  std::optional<Vec3> lastGoto;  // none when anything but a speed was written since
  // A copy, as it is emptied after its first use while the settings stay constant.
  std::optional<std::pair<ClsRotaryAngle, ClsRotaryAngle>> firstGotoAngles;
};

bool TurnsLeft(const ClsToolpath &toolpath, bool leftHandTool, double speed) {
  const auto taps = [](const ClsRecord &r) { return r.kind == ClsKind::Cycle && r.cycle().type == ClsCycleType::Tap; };
  const auto tap = std::ranges::find_if(toolpath.records, taps);
  // Without tapping, either a left-hand tool or a negative speed turns the spindle left. With it,
  // the first tap cycle alone decides, whatever the tool and the sign of the speed.
  if (tap == toolpath.records.end()) return leftHandTool || speed < 0;
  return tap->cycle().subType == ClsCycleSubType::LeftHand;
}

}  // namespace

std::string cls_AptSpindleText(const ClsToolpath &toolpath, bool leftHandTool, double speed) {
  const char *direction = TurnsLeft(toolpath, leftHandTool, speed) ? ",CCLW" : ",CLW";
  // The sign only tells the direction, and the fraction is cut off, not rounded: without tapping,
  // -1200.7 gives RPM,1200,CCLW.
  return "RPM," + text_Fixed(std::trunc(std::abs(speed)), 0) + direction;
}

bool cls_NeedsFeeds(const ClsToolpath &toolpath) {
  return std::any_of(toolpath.records.begin(), toolpath.records.end(), [](const ClsRecord &record) {
    const FeedClass feedClass = FeedClassOf(record);
    return feedClass != FeedClass::None && feedClass != FeedClass::Transfer;
  });
}

bool cls_StartsWithoutSpeed(const ClsToolpath &toolpath) {
  // Stops at the first record that either moves the tool or sets a speed. If there is none, as in
  // an empty toolpath, the answer is false.
  const ClsRecord *first = cls_FindForward(toolpath, toolpath.records.head, [](const ClsRecord &record) {
    return record.IsPosition() || record.kind == ClsKind::Rapid || record.kind == ClsKind::Feedrate ||
           FeedClassOf(record) != FeedClass::None;
  });
  return first && first->IsPosition();
}

Status cls_WriteAptRecords(const AptSettings &settings, const ClsToolpath &toolpath, OutputFile &file) {
  // Tested before anything is written. Without this, WriteFeedOf would turn cutting feeds into
  // RAPID.
  if (!settings.feeds && cls_NeedsFeeds(toolpath)) return Status::NullReference;
  RecordWriter writer(settings, toolpath, file);
  for (const ClsRecord &record : toolpath.records) QX_TRY(writer.Write(record));
  for (const ClsRecord &record : settings.ending) QX_TRY(writer.WriteEnding(record));
  return file.status();
}
