/*
 * Reads CL text into a new toolpath. cls_ReadClText fetches one statement at a time and hands it
 * to TextReader, which adds a record or sets a field of the header, and remembers the last values
 * because an empty field repeats them. After the last statement the units, the frame, the paint
 * records and the helix moves are dealt with, in that order. The caller's toolpath is replaced
 * only when all this has succeeded; a foreign motion word ends the reading early.
 */
#include "cfiles/toolpath/files/clsread.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/cltext.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/edit/clscleanup.h"
#include "cfiles/toolpath/files/clsprogram.h"
#include "cfiles/toolpath/files/clsunit.h"
#include "cfiles/toolpath/files/clswinding.h"

namespace {

double LeadingNumber(std::string_view field) { return text_TakeDouble(field).value_or(0); }

// The fields of a line, taken from the front.
class Fields {
 public:
  // Only a view: the text has to outlive the object and the fields taken from it.
  explicit Fields(std::string_view text) : rest(text) {}

  bool AtEnd() const { return rest.empty(); }
  std::string_view Rest() const { return rest; }

  // Empty at the end of the line too.
  std::string_view Take(std::string_view delimiters = ",") {
    // The delimiter is dropped with the field. "1,,3" gives "1", an empty field and "3"; after
    // "1,2," the line counts as ended, without a further empty field.
    const std::size_t end = delimiters.size() == 1 ? rest.find(delimiters[0]) : rest.find_first_of(delimiters);
    const std::string_view field = rest.substr(0, end);
    rest.remove_prefix(end == std::string_view::npos ? rest.size() : end + 1);
    return field;
  }

  bool NumbersWereWhole() const { return numbersWereWhole; }
  // "12.5X" gives 12.5 but marks the line, and the mark stays for the rest of it. ReadMotion then
  // reports the line although its record is kept.
  double NumberIn(std::string_view field) {
    if (const std::optional<double> number = text_ParseDouble(field)) return *number;
    numbersWereWhole = false;
    return LeadingNumber(field);
  }

  double TakeNumber() { return NumberIn(Take()); }
  // Braces make the three calls run from left to right; as arguments in parentheses they could run
  // in any order and mix up the coordinates.
  Vec3 TakePoint() { return {TakeNumber(), TakeNumber(), TakeNumber()}; }

  // Update() and Require() read the next field into a value, and are false when the line has ended. An empty field
  // leaves the value as it is; for Require() that is a failure.
  bool Update(double &value) { return !AtEnd() && (Require(value), true); }
  // Stops at the first missing field, with the coordinates before it already changed. Callers that
  // must not keep half a point therefore read into a copy.
  bool Update(Vec3 &v) { return Update(v.x) && Update(v.y) && Update(v.z); }
  bool Require(double &value) {
    const std::string_view field = Take();
    if (!field.empty()) value = NumberIn(field);
    return !field.empty();
  }
  bool UpdateXYRequireZ(Vec3 &v) { return Update(v.x) && Update(v.y) && Require(v.z); }
  bool Require(ClsRotaryAngle &angle) {
    if (!Require(angle.degrees)) return false;
    const std::string_view direction = Take();
    // Any word but CCLW counts as clockwise; a missing one makes the angle fail.
    angle.clockwise = direction != "CCLW";
    return !direction.empty();
  }

 private:
  std::string_view rest;
  bool numbersWereWhole = true;
};

class TextReader {
 public:
  explicit TextReader(ClsToolpath &target) : toolpath(target) {}

  bool NamesFrame() const { return namesFrame; }

  // False for a faulty line.
  bool ReadLine(std::string_view line) {
    while (line.ends_with('\r')) line.remove_suffix(1);
    // After a TOOL line, lines without a word are passed over until the names come. ReadNames
    // takes its word off the line, and the rest is read as a statement.
    if (awaitsNames && !ReadNames(line)) return true;
    // The comment is cut off only for motion words. Other statements are read again from the whole
    // line, so that a keyword's text is kept in full.
    Fields bare(cltext_WithoutComment(line));
    const std::string_view word = bare.Take("/,");
    if (cltext_IsMotionWord(word)) return ReadMotion(word, bare);
    Fields fields(line);
    ReadStatement(fields.Take("/,"), fields);
    // A misspelt motion word has been handled like any keyword by now, but the tool would miss a
    // move, so the line is reported.
    return !cltext_IsMisspeltMotionWord(word);
  }

 private:
  bool ReadMotion(std::string_view word, Fields &fields) {
    if (fields.Rest() == "START" || fields.Rest() == "END") return true;  // only the brackets round a helix or spiral
    const ClsRecord *last = bslist_GetLast(toolpath.records);
    ReadStatement(word, fields);
    // The readers return nothing when a field is missing; that no record was added is how the
    // failure shows.
    return bslist_GetLast(toolpath.records) != last && fields.NumbersWereWhole();
  }

  void ReadStatement(std::string_view word, Fields &fields) {
    if (word == "GOTO") return ReadGoto(fields);
    if (word == "CIRCLE") return ReadCircle(ClsKind::Circle, circle, fields);
    if (word == "RAPID") return cls_AddRapid(toolpath);
    if (word == "FEDRAT") return ReadFeedrate(fields);
    if (word == "GOTO5AX") return ReadGoto5Ax(fields);
    if (word == "HPARMS") return ReadCircle(ClsKind::Hparms, hparms, fields);
    if (word == "SPARMS") return ReadCircle(ClsKind::Sparms, sparms, fields);
    if (word == "HELIX") return ReadHelix(ClsKind::Helix, helix, fields);
    if (word == "SPIRAL") return ReadHelix(ClsKind::Spiral, spiral, fields);
    if (word == "DWELL") return ReadDwell(fields);
    if (word == "PAINT") return ReadPaint(fields);
    if (word == "ROTATE") return ReadRotate(fields);
    if (word == "TLDATA") return ReadToolData(fields);
    if (word == "MSYS") return ReadFrame(fields);
    // TOOL leaves no record itself, it only announces the names. Any other word without a reader
    // of its own becomes a keyword record, if something follows it.
    awaitsNames = word == "TOOL";
    if (!awaitsNames && !fields.AtEnd()) cls_AddKeyword(word, fields.Rest(), toolpath);
  }

  // The word after a TOOL line: .../OPERATION,TOOL,NAME. False when this line has no word yet.
  bool ReadNames(std::string_view &line) {
    Fields names(MStr_TakeWord(line));
    if (names.AtEnd()) return false;
    awaitsNames = false;
    // Drops what stands before the slash. Without a slash both names stay as they were; longer
    // names are cut to the length that clsarchive.cpp can store.
    names.Take("/");
    if (!names.AtEnd()) toolpath.name = names.Take().substr(0, kClsMaxName);
    if (names.Take() == "TOOL") toolpath.toolName = names.Take().substr(0, kClsMaxToolName);
    return true;
  }

  void ReadToolData(Fields &fields) {
    if (fields.Take() != "MILL") return;
    // The line gives the diameter: TLDATA/MILL,10,2 makes a radius of 5 and a corner radius of 2.
    // Numbers that are missing become 0.
    toolpath.toolRadius = fields.TakeNumber() / 2;
    toolpath.cornerRadius = fields.TakeNumber();
    toolpath.fluteLength = fields.TakeNumber();
    toolpath.taperAngle = fields.TakeNumber();
    toolpath.tipAngle = fields.TakeNumber();
  }

  void ReadFrame(Fields &fields) {
    const Vec3 origin = fields.TakePoint(), x = fields.TakePoint(), y = fields.TakePoint();
    // The third axis is worked out from the other two, so the last three numbers of a line as
    // cls_AptFrame writes it are not read.
    toolpath.msys = {origin, {x, y, Cross(x, y)}};
    namesFrame = true;
  }

  void ReadFeedrate(Fields &fields) {
    if (fields.AtEnd()) return;
    const std::string_view first = fields.Take();
    // A feed of 0 is a feed too: without its record the next move would stay at rapid.
    const bool isFeed = LeadingNumber(first) != 0 || text_ParseDouble(first);
    // The number may come first or behind a unit. FEDRAT/MMPM,250 sets the unit too, and a later
    // FEDRAT/300 is again in MMPM; what follows a leading number is not read.
    if (isFeed) return cls_AddFeedrate(fields.NumberIn(first), feedUnit, toolpath);
    if (fields.AtEnd()) return;
    if (!first.empty()) feedUnit = first;
    cls_AddFeedrate(fields.TakeNumber(), feedUnit, toolpath);
  }

  void ReadDwell(Fields &fields) {
    if (fields.Update(dwell.seconds)) cls_AddRecord(ClsKind::Dwell, toolpath).dwell() = dwell;
  }

  void ReadPaint(Fields &fields) {
    if (fields.Take() != "COLOR") return;
    std::string_view rest = fields.Rest();
    // A colour that is no number is stored as 0.
    cls_AddRecord(ClsKind::Paint, toolpath).paint() = {"COLOR", PaintCode{text_TakeInt(rest).value_or(0)}};
  }

  void ReadGoto(Fields &fields) {
    // Starts from the last position: after GOTO/1,2,3 the line GOTO/,,5 goes to 1,2,5. The copy
    // becomes the new position only when the line is complete, so a faulty one doesn't shift those
    // after it.
    ClsGotoAxis read = position;
    if (!fields.UpdateXYRequireZ(read.point)) return;
    const bool hasAxis = !fields.AtEnd();
    if (hasAxis && !fields.UpdateXYRequireZ(read.axis)) return;
    position = read;
    hasAxis ? cls_AddGotoAxis(read.point, read.axis, toolpath) : cls_AddGoto(read.point, toolpath);
  }

  void ReadGoto5Ax(Fields &fields) {
    ClsGoto5Ax read;
    if (!fields.Require(read.point.x) || !fields.Require(read.point.y) || !fields.Require(read.point.z)) return;
    if (!fields.Require(read.first) || !fields.Require(read.second)) return;
    // Nothing is repeated within a GOTO5AX, but a GOTO behind it with empty fields takes them from
    // this point.
    position.point = read.point;
    cls_AddRecord(ClsKind::Goto5Ax, toolpath).goto5Ax() = read;
  }

  // Each of the three kinds has its own memory, so an empty field in HPARMS doesn't take up a
  // value of CIRCLE. The radius has to be written out each time.
  void ReadCircle(ClsKind kind, ClsCircle &last, Fields &fields) {
    ClsCircle read = last;
    if (!fields.Update(read.centre) || !fields.Update(read.axis) || !fields.Require(read.radius)) return;
    cls_AddRecord(kind, toolpath).circle() = last = read;
  }

  void ReadHelix(ClsKind kind, ClsHelix &last, Fields &fields) {
    ClsHelix read = last;
    // Both points and nothing more: a further field makes the line faulty.
    if (!fields.Update(read.first) || !fields.Update(read.second) || !fields.AtEnd()) return;
    cls_AddRecord(kind, toolpath).helix() = last = read;
  }

  // ROTATE/TABLE,BAXIS,ABSOL,90,CCLW; a space may stand for the comma after the mode.
  void ReadRotate(Fields &fields) {
    ClsRotabl read = rotation;
    fields.Take();
    const std::string_view axis = fields.Take(), mode = fields.Take(", ");
    if (axis.empty() || mode.empty() || !fields.Update(read.degrees)) return;
    const std::string_view direction = fields.Take();
    if (direction.empty()) return;
    // Another axis word leaves the axis of the rotation before.
    if (axis == "AAXIS") read.axis = ClsTableAxis::A;
    if (axis == "BAXIS") read.axis = ClsTableAxis::B;
    if (axis == "CAXIS") read.axis = ClsTableAxis::C;
    read.absolute = mode == "ABSOL";
    read.clockwise = direction == "CLW";
    cls_AddRecord(ClsKind::Rotabl, toolpath).rotabl() = rotation = read;
  }

  ClsToolpath &toolpath;
  bool awaitsNames = false, namesFrame = false;

  // What an empty field repeats.
  ClsGotoAxis position;
  // A copy, since the view that it comes from points into a line that is overwritten by the next.
  std::string feedUnit;
  ClsDwell dwell;
  ClsCircle circle, hparms, sparms;
  ClsHelix helix, spiral;
  ClsRotabl rotation;
};

void ConvertAll(bool metric, ClsToolpath &text) {
  // Asked for before cls_ConvertToUnit, which converts the toolpath that the scale is worked out
  // from. The header's lengths are scaled here; taperAngle and tipAngle are angles and stay.
  const double scale = cls_ScaleToUnit(metric, text);
  text.msys.origin = text.msys.origin * scale;
  for (double *size : {&text.toolRadius, &text.cornerRadius, &text.fluteLength}) *size *= scale;
  cls_ConvertToUnit(metric, text);
}

}  // namespace

Status cls_ReadClText(InputFile &file, Owned<ClsToolpath> &toolpath, int &faultyLines, const ClsReceiver &receiver) {
  Owned<ClsToolpath> read = MakeOwned<ClsToolpath>();
  TextReader reader(*read);
  ClsProgramStops stops;
  int faulty = 0, number = 0;
  for (std::string statement; !file.AtEnd();) {
    // A statement can run over several lines, and `number` then stands at its last. Messages name
    // the line where it begins.
    const int first = number + 1;
    QX_TRY(cltext_ReadStatement(file, statement, number));
    if (cltext_IsForeignMotionWord(statement)) {
      cls_TellRefusedLine("CL", first, statement);
      return Status::Unsupported;
    }
    // The stop is still read as a statement below; noting it only adds to the remark.
    if (cltext_IsStop(statement)) stops.Note(first, statement);
    if (reader.ReadLine(statement)) continue;
    ++faulty;
    appsup_LogWrite(text_Format("CL line %d is dropped or misread: ", first) + text_Cp1252ToUtf8(statement));
  }
  stops.Tell();
  if (receiver.metric) ConvertAll(*receiver.metric, *read);
  // After the conversion, because ConvertAll scales the frame's origin, and the receiver's frame
  // must not be scaled with the text.
  if (!reader.NamesFrame()) read->msys = receiver.frame;
  cls_PaintToFeedrates(*read);
  const int straight = cls_AddWindingMoves(*read);
  if (straight > 0) appsup_LogWrite(text_Format("A HELIX or SPIRAL has no arc to follow: %d", straight));
  toolpath = std::move(read);
  // A winding without an arc counts as a faulty line too, so 2 bad lines and 1 such helix give 3.
  faultyLines = faulty + straight;
  return Status::Ok;
}

Status cls_ReadClFile(const std::string &path, Owned<ClsToolpath> &toolpath, int &faultyLines,
                      const ClsReceiver &receiver) {
  InputFile file;
  QX_TRY(file.Open(path));
  return cls_ReadClText(file, toolpath, faultyLines, receiver);
}
