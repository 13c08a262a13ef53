/*
 * Reads toolpaths from files and writes them as CL text, as a mill program or as a picture, going
 * by the ending of the path. The writers reshape records to suit their format, so they work on
 * copies and the caller's toolpath stays as it was. Feeds and feed classes have to be turned into
 * one another on the way: text wants a feed for a class marker, a picture wants a class for a
 * feed, and the FEDSET lines link the two. Warnings go to the error stream, and failures end in
 * lab_Check or lab_Fail.
 */
#include <cstdio>
#include <map>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/GCode.h"
#include "cfiles/machining/MopProgram.h"
#include "cfiles/toolpath/clscycle.h"
#include "cfiles/toolpath/clsdisplay.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/files/clsapt.h"
#include "cfiles/toolpath/files/clsread.h"
#include "cfiles/toolpath/tools/Tool.h"
#include "lab/Picture.h"
#include "lab/cl.h"
#include "lab/lab.h"

namespace {

constexpr double kFeedOfLastResort = 100;

Owned<ClsToolpath> CopyOf(const ClsToolpath &toolpath) {
  Owned<ClsToolpath> copy;
  cls_CopyToolpath(toolpath, copy);
  return copy;
}

// The first field that is a number, after `word` if one is given.
std::optional<double> NumberAfter(std::string_view word, std::string_view text) {
  // The first pass tries what follows the word, the later ones what follows the next comma, so
  // fields that are no number are passed over: RPM,2000,CLW gives 2000. A text without the word
  // gives nothing.
  for (std::size_t at = text.find(word); at != std::string_view::npos; at = text.find(',', at + 1)) {
    std::string_view field = text.substr(at + (text[at] == ',' ? 1 : word.size()));
    if (const std::optional<double> number = text_TakeDouble(field)) return number;
  }
  return std::nullopt;
}

// The comma after the word keeps a longer word with the same beginning from matching. The first
// record that matches decides; if it holds no number, later ones are not tried.
std::optional<double> NumberOfKeyword(const ClsToolpath &toolpath, std::string_view keyword, const std::string &word) {
  const ClsRecord *record = cls_FindForward(toolpath, toolpath.records.head, [&](const ClsRecord &candidate) {
    return candidate.IsKeyword(keyword) && candidate.keyword().text.starts_with(word + ",");
  });
  return record ? NumberAfter(word, record->keyword().text) : std::nullopt;
}

std::optional<double> DeclaredFeed(const ClsToolpath &toolpath, FeedClass feedClass) {
  return NumberOfKeyword(toolpath, "FEDSET", std::string(cls_FeedClassName(feedClass)));
}

// For cuts that the program gives no feed.
double CutFeed(const ClsToolpath &toolpath) {
  // A declared cut feed wins wherever it stands. Failing that, the first feed in program order
  // counts, be it a feed record or that of a cycle.
  if (const std::optional<double> declared = DeclaredFeed(toolpath, FeedClass::Cut)) return *declared;
  for (const ClsRecord &record : toolpath.records) {
    if (record.kind == ClsKind::Feedrate) return record.feedrate().value;
    if (const std::optional<ClsCycle> cycle = cls_CycleOpenedBy(record); cycle && cycle->feed > 0) return cycle->feed;
  }
  // The number is returned in either case; the message is for programs that need a feed.
  // WriteMillProgram asks for each operation, so it can appear more than once.
  if (cls_NeedsFeeds(toolpath))
    std::fprintf(stderr, "lab: the program names no feed; cutting at %g\n", kFeedOfLastResort);
  return kFeedOfLastResort;
}

Owned<ClsToolpath> ReadGCode(const std::string &path) {
  Owned<ClsToolpath> toolpath;
  const Status status = GCode_ReadForeignFile(path, {}, toolpath);
  // These two statuses have to be caught ahead of lab_Check, which would end the run without the
  // explanation.
  if (status == Status::Unsupported) {
    lab_Fail(
        path +
        ": canned cycles, subprograms, variables, rotary moves, moved coordinates, G93 or G95 feeds, G41, G42 and a "
        "second tool are not read");
  }
  if (status == Status::Degenerate) lab_Fail(path + ": an arc has no centre, or does not end on its circle");
  lab_Check(status, path);
  return toolpath;
}

Owned<ClsToolpath> ReadClText(const std::string &path) {
  Owned<ClsToolpath> toolpath;
  int faultyLines = 0;
  lab_Check(cls_ReadClFile(path, toolpath, faultyLines), path);
  // A misread line does not end the run as a bad status does. The count goes to the error stream,
  // so that printed results stay by themselves.
  if (faultyLines > 0)
    std::fprintf(stderr, "lab: %s: lines that were dropped or misread: %d\n", path.c_str(), faultyLines);
  return toolpath;
}

// The lines that were read are written as they stand, so text that has been through here once stays the same.
Status WriteText(ClsToolpath &toolpath, OutputFile &file) {
  // SEQNO/OFF is written anew below, so an old one has to go, or text that is read again would
  // gather a second.
  bslist_RemoveIf([](const ClsRecord &r) { return r.IsKeyword("SEQNO") || r.kind == ClsKind::Paint; },
                  toolpath.records);
  // Taken before the loop, which makes feed records that CutFeed would take for the program's own.
  const double cutFeed = CutFeed(toolpath);
  for (ClsRecord &record : toolpath.records) {
    // A marker of a class becomes a feed record: with the feed that FEDSET declares for the class,
    // else with the cut feed. Transfer markers are left to the APT writer.
    const FeedClass feedClass = cls_FeedClassSetBy(record);
    if (feedClass == FeedClass::None || feedClass == FeedClass::Transfer) continue;
    cls_ResetRecord(ClsKind::Feedrate, record);
    record.feedrate() = {DeclaredFeed(toolpath, feedClass).value_or(cutFeed), "MMPM"};
  }
  file.WriteLine("SEQNO/OFF");
  // In a program with a named operation the frame goes right behind the first name, as a record of
  // its own; otherwise it heads the file. The record takes the keyword and its text apart, so the
  // text is cut off behind the slash.
  if (ClsRecord *name = cls_FindKeyword(toolpath, nullptr, "MOPNM")) {
    const std::string frame = cls_AptFrame(toolpath.msys);
    bslist_InsertAfter(cls_NewRecord(ClsKind::Keyword, toolpath), *name)->keyword() = {
        "MSYS", frame.substr(frame.find('/') + 1)};
  } else {
    file.WriteLine(cls_AptFrame(toolpath.msys));
  }
  QX_TRY(cls_WriteAptRecords({.helixRecords = true, .spiralRecords = true}, toolpath, file));
  file.WriteLine("FINI");
  // The results of WriteLine are not looked at one by one; the file's status stands for them.
  return file.status();
}

// Changes the record in place and drops what it held, so a caller that needs its feed has to read
// that first.
void MakeMarker(FeedClass feedClass, ClsRecord &record) {
  cls_ResetRecord(ClsKind::MotionType, record);
  record.motion() = cls_MotionCodeOfFeedClass(feedClass);
}

// An operation ends where the next one is named or a tool is loaded. The feed holds on.
OperationRing OperationsOf(const ClsToolpath &toolpath) {
  OperationRing operations;
  const ClsRecord *feed = nullptr;
  for (const ClsRecord &record : toolpath.records) {
    // The first record opens an operation whatever it is. After that, a name or a tool opens the
    // next one once the current one has a position, so a MOPNM and a LOADTL that stand together
    // stay in one operation.
    const bool begins = record.IsKeyword("MOPNM") || record.IsKeyword("LOADTL");
    if (operations.empty() || (begins && cls_LastPositionRecord(*operations.back()->toolpath))) {
      ring_Append(operations, MakeOwned<MopRecord>());
      cls_CreateEmptyToolpath(operations.back()->toolpath);
      operations.back()->toolpath->msys = toolpath.msys;
      // Gives the new operation the feed that still holds. With FEDRAT/50 ahead of the first move
      // and LOADTL/7 after it, the second operation starts with a feed of 50. After a RAPID there
      // is none to hand on.
      if (feed) cls_AddCopy(*feed, *operations.back()->toolpath);
    }
    if (record.kind == ClsKind::Feedrate) feed = &record;
    if (record.kind == ClsKind::Rapid) feed = nullptr;
    cls_AddCopy(record, *operations.back()->toolpath);
  }
  return operations;
}

// The spindle speed holds on from the operation before.
void UpdateFeeds(const ClsToolpath &toolpath, MopFeedsSpeeds &feeds) {
  // Looks in the records of one operation. What feeds held before matters for the spindle speed
  // alone; the cut feed is found anew, and it has to be set before the transfer feed, which falls
  // back on it.
  feeds.spindleSpeed = NumberOfKeyword(toolpath, "SPINDL", "RPM").value_or(feeds.spindleSpeed);
  feeds.cutFeed = CutFeed(toolpath);
  feeds.transferFeed = DeclaredFeed(toolpath, FeedClass::Transfer).value_or(feeds.cutFeed);
}

// The mill has no rapid.
void MakeRapidsTransfers(ClsToolpath &toolpath) {
  for (ClsRecord &record : toolpath.records) {
    if (record.kind == ClsKind::Rapid) MakeMarker(FeedClass::Transfer, record);
  }
}

// The mill needs nothing of a tool but its number.
void NoteLoadedTool(const ClsToolpath &toolpath, ToolList &tools) {
  // Without a LOADTL the list stays as it is, and the operation then gets the tool that was loaded
  // last. A LOADTL whose text does not start with a number gives tool 0.
  const ClsRecord *load = cls_FindKeyword(toolpath, nullptr, "LOADTL");
  if (!load) return;
  std::string_view text = load->keyword().text;
  bslist_Append(Tool_Create(MakeOwned<MillToolRecord>()), tools)->mill->toolNumber = text_TakeInt(text).value_or(0);
}

Status WriteMillProgram(const ClsToolpath &toolpath, OutputFile &file) {
  ToolList tools;
  OperationRing operations = OperationsOf(toolpath);
  // The speed for a program whose first operation has no SPINDL comes from a fresh state of the
  // mill.
  MopFeedsSpeeds feeds{.spindleSpeed = DesktopMillState().lastSpindle};
  for (const Owned<MopRecord> &op : operations) {
    UpdateFeeds(*op->toolpath, feeds);
    NoteLoadedTool(*op->toolpath, tools);
    // Where no transfer feed is declared, the rapids stay in the records as they are.
    if (DeclaredFeed(*op->toolpath, FeedClass::Transfer)) MakeRapidsTransfers(*op->toolpath);
    op->feeds = feeds;
    op->tool = bslist_GetLast(tools);
  }
  const MachineRecord machine{.kind = MachineKind::FourAxis, .primaryAxis = kAxisX};
  // An x of 2 comes out as 200 in a metric program and as 5080 in one in inches.
  const double stepsPerUnit = mop_MachineStepsPerUnit(lab_IsMetric(toolpath));
  return mop_WriteMachineProgram(file, stepsPerUnit, &machine, {}, mop_SelectAll(operations));
}

// Text has no markers; a feed tells its class where a FEDSET line declares it.
void MarkClassesByFeed(ClsToolpath &toolpath) {
  using enum FeedClass;
  // From a feed to its class. emplace keeps the entry that is there, so when two classes share a
  // feed the one named earlier in the list below wins, Cut before all others.
  std::map<double, FeedClass> classes;
  for (const FeedClass feedClass : {Cut, Engage, Plunge, Approach, Retract, Depart, Transfer}) {
    if (const std::optional<double> feed = DeclaredFeed(toolpath, feedClass)) classes.emplace(*feed, feedClass);
  }
  for (ClsRecord &record : toolpath.records) {
    if (record.kind == ClsKind::Rapid) MakeMarker(Transfer, record);
    // A feed that was not declared is entered as Cut. With FEDSET/CUT,80 and FEDSET/TRANSFER,900,
    // a feed of 900 becomes a transfer and one of 50 a cut. The feeds have to be exactly equal to
    // match.
    if (record.kind == ClsKind::Feedrate)
      MakeMarker(classes.emplace(record.feedrate().value, Cut).first->second, record);
  }
}

// A polyline with the pen that was set when it was drawn.
struct Stroke {
  SvgPen pen;
  std::vector<Vec3> points;
};

// Catches the drawing by standing in for the host's display: the drawing code calls the three
// functions set here, and they collect strokes.
std::vector<Stroke> StrokesOf(const ClsToolpath &toolpath) {
  constexpr ToolpathDisplayStyle kStyle{.retract = {0, 150, 0},
                                        .cut = {0, 70, 220},
                                        .arc = {0, 170, 200},
                                        .engage = {200, 0, 200},
                                        .transfer = {220, 0, 0},
                                        .approach = {130, 80, 200},
                                        .plunge = {240, 140, 0},
                                        .departure = {130, 130, 0}};
  // Dashes are told from the colour, so the transfer colour must differ from the others in kStyle.
  // The cut colour 0, 70, 220 becomes #0046dc.
  const auto penOf = [&](RgbColor color) {
    return SvgPen{.colour = text_Format("#%02x%02x%02x", color.red, color.green, color.blue),
                  .dashed = color == kStyle.transfer};
  };
  std::vector<Stroke> strokes;
  SvgPen pen = penOf(kStyle.cut);
  HostDisplay &display = host_Table().display;
  display.setColor = [&](RgbColor color) { pen = penOf(color); };
  // The span is just a view of the caller's points, so they are copied.
  display.drawPolyline = [&](std::span<const Vec3> points) {
    strokes.push_back({pen, {points.begin(), points.end()}});
  };
  // The colour is a paint code here; whatever is not a cut is drawn as a transfer.
  display.drawColoredLine = [&](DisplayColor color, const Vec3 &from, const Vec3 &to) {
    const bool cutting = static_cast<PaintCode>(color) == PaintCode::Cut;
    strokes.push_back({penOf(cutting ? kStyle.cut : kStyle.transfer), {from, to}});
  };
  const Status status = cls_DrawToolpath(kStyle, toolpath);
  // The functions refer to local variables of this one, so they have to go before it is left, also
  // when lab_Check ends it with a failure. The display is emptied, not put back to what it was.
  display = {};
  lab_Check(status, "drawing");
  return strokes;
}

// The view from the side, along +Y, stands below the one from above.
Status WritePicture(ClsToolpath &toolpath, const std::string &path) {
  // Comes first, as the colours of the strokes depend on the classes.
  MarkClassesByFeed(toolpath);
  const std::vector<Stroke> strokes = StrokesOf(toolpath);
  BoundingBox box;
  for (const Stroke &stroke : strokes) {
    for (const Vec3 &point : stroke.points) bbox_AddPoint(box, point);
  }
  // Height takes the place of y in the side view, moved so that its top lies a tenth of the box's
  // diagonal under the view from above. With y from 0, z up to 10 and a diagonal of 50, drop is
  // -15 and the top comes to lie at -5.
  const double drop = box.min.y - box.max.z - Length(bbox_Size(box)) / 10;
  const auto fromSide = [&](const Vec3 &point) { return Vec3{point.x, point.z + drop, 0}; };
  SvgPicture picture;
  for (const bool side : {false, true}) {
    for (const auto &[pen, points] : strokes) {
      for (std::size_t i = 1; i < points.size(); ++i) {
        // A move along the line of sight shrinks to a point and gives no line: a vertical one from
        // above, one along y from the side.
        const Vec3 from = side ? fromSide(points[i - 1]) : InXY(points[i - 1]),
                   to = side ? fromSide(points[i]) : InXY(points[i]);
        // A plunge would not show from above.
        if (from == to && points[i - 1].z > points[i].z && !pen.dashed) picture.Dot(to, 3, pen);
        if (from != to) picture.Line(from, to, pen);
      }
    }
  }
  return picture.Save(path);
}

}  // namespace

Owned<ClsToolpath> lab_ReadToolpath(const std::string &path) {
  const bool isClText = bs_HasExtension(path, ".cls") || bs_HasExtension(path, ".apt");
  Owned<ClsToolpath> toolpath = isClText ? ReadClText(path) : ReadGCode(path);
  // Verbs and writers can count on at least one position after this.
  if (!cls_FirstPositionRecord(*toolpath)) lab_Fail(path + " holds no moves");
  return toolpath;
}

void lab_WriteToolpath(const ClsToolpath &toolpath, const std::string &path) {
  // The copy is a temporary that lasts to the end of the statement, long enough for the writer to
  // change it.
  if (bs_HasExtension(path, ".svg")) return lab_Check(WritePicture(*CopyOf(toolpath), path), path);
  const bool text = bs_HasExtension(path, ".cls");
  // RunCl sends its last unknown word here, so the message speaks of verbs too. It comes before a
  // file is opened.
  if (!text && !bs_HasExtension(path, ".prn")) lab_Fail("\"" + path + "\" is no verb, and no *.cls, *.prn or *.svg");
  OutputFile file;
  lab_Check(file.Open(path), path);
  lab_Check(text ? WriteText(*CopyOf(toolpath), file) : WriteMillProgram(toolpath, file), path);
  // Reached when the writer has reported no failure.
  lab_Check(file.Commit(), path);
}

bool lab_IsMetric(const ClsToolpath &toolpath) {
  // The first MODE record decides, and its text has to be exactly UNIT,1 to mean inches.
  const ClsRecord *mode = cls_FindKeyword(toolpath, nullptr, "MODE");
  return !mode || mode->keyword().text != "UNIT,1";
}
