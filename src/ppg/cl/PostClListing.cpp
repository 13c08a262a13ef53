/*
 * Writes CL records back as text, one line to a record, made of a word, a slash and the values
 * with commas between them. postcl_ListRecord picks the routine by the record's kind. The routines
 * with values pass them to Echo in the order of the statement, and Echo turns each into text
 * through the Field overload for its type. No state is kept here, so lines appear in the order of
 * the calls.
 */
#include "ppg/cl/PostClListing.h"

#include "cfiles/base/text/text.h"

namespace {

// The argument's type picks the overload, and a Vec3 becomes three fields, so a point needs no
// special case in the callers.
std::string Field(std::string_view word) { return std::string(word); }
std::string Field(int value) { return std::to_string(value); }
std::string Field(double value) { return text_Fixed(value); }
std::string Field(const Vec3 &v) { return Field(v.x) + ',' + Field(v.y) + ',' + Field(v.z); }

// The fold starts from word, slash and first value, then adds a comma before each further value.
// ("HELIX", a, b) gives HELIX/a,b, and a single value gets no comma. At least one value is
// required, which is why RAPID is written without Echo.
template <class First, class... Others>
void Echo(OutputFile &listing, std::string_view word, const First &first, const Others &...others) {
  listing.WriteLine(((Field(word) + '/' + Field(first)) + ... + (',' + Field(others))));
}

// A bool passed straight to Field would convert to int and be listed as 1 or 0, so directions held
// as bool go through here first.
std::string_view Direction(bool clockwise) { return clockwise ? "CLW" : "CCLW"; }

void ListRotary(std::string_view word, const PostClRotary &rotary, OutputFile &listing) {
  Echo(listing, word, rotary.axis, rotary.mode, rotary.angle, rotary.direction, rotary.feed);
}

}  // namespace

void postcl_ListRecord(const PostClRecord &record, OutputFile *listing) {
  if (!listing) return;
  // The type given to As must be the payload type with which a record of that kind was made. There
  // is no default: a kind without a case would be listed as nothing.
  switch (record.kind) {
    case PostClKind::Rapid: return postcl_ListRapid(*listing);
    case PostClKind::Fedrat: return postcl_ListFedrat(record.As<PostClFeedrate>(), *listing);
    case PostClKind::Goto: return postcl_ListGoto(record.As<PostClGoto>(), *listing);
    case PostClKind::Circle: return postcl_ListCircle(record.As<PostClCircle>(), *listing);
    // The colour is not echoed; the record still takes up a line, an empty one.
    case PostClKind::Paint: return postcl_ListEmpty(*listing);
    case PostClKind::Keyword: return postcl_ListKeyword(record.As<PostClKeyword>(), *listing);
    case PostClKind::Cycle: return postcl_ListCycle(record.As<PostClCycle>(), *listing);
    case PostClKind::GotoAxis: return postcl_ListGotoAxis(record.As<PostClGotoAxis>(), *listing);
    case PostClKind::Helix: return postcl_ListHelix(record.As<PostClHelixSpiral>(), *listing);
    case PostClKind::Spiral: return postcl_ListSpiral(record.As<PostClHelixSpiral>(), *listing);
    case PostClKind::Rotabl: return postcl_ListRotabl(record.As<PostClRotary>(), *listing);
    case PostClKind::Rothed: return postcl_ListRothed(record.As<PostClRotary>(), *listing);
    case PostClKind::Fedset: return postcl_ListFedset(record.As<PostClFeedClass>(), *listing);
    case PostClKind::Stkbox: return postcl_ListStkbox(record.As<PostClStockBox>(), *listing);
    case PostClKind::Tlchpt: return postcl_ListTlchpt(record.As<PostClPoint>(), *listing);
    case PostClKind::Thread: return postcl_ListThread(record.As<PostClThread>(), *listing);
    case PostClKind::Rot5Axis: return postcl_ListRot5Axis(record.As<PostClRot5Axis>(), *listing);
    case PostClKind::Goto5Ax: return postcl_ListGoto5Ax(record.As<PostClGoto5Ax>(), *listing);
  }
}

void postcl_ListEmpty(OutputFile &listing) { listing.WriteLine(""); }

void postcl_ListRapid(OutputFile &listing) { listing.WriteLine("RAPID"); }

void postcl_ListFedrat(const PostClFeedrate &feedrate, OutputFile &listing) {
  // Units are empty until some FEDRAT has named them. After that the reader carries them along, so
  // a statement with only a number is listed with the units still in force.
  if (feedrate.units.empty()) return Echo(listing, "FEDRAT", feedrate.feed);
  Echo(listing, "FEDRAT", feedrate.units, feedrate.feed);
}

void postcl_ListGoto(const PostClGoto &point, OutputFile &listing) { Echo(listing, "GOTO", point); }

// Shares the word GOTO with the plain move; the line has six numbers instead of three.
void postcl_ListGotoAxis(const PostClGotoAxis &move, OutputFile &listing) {
  Echo(listing, "GOTO", move.point, move.axis);
}

void postcl_ListGoto5Ax(const PostClGoto5Ax &move, OutputFile &listing) {
  // The same order as ReadGoto5Ax takes the fields in: the point, then angle and direction for
  // each of the two turns.
  Echo(listing, "GOTO5AX", move.point, move.primary.angle, Direction(move.primary.clockwise), move.secondary.angle,
       Direction(move.secondary.clockwise));
}

void postcl_ListCircle(const PostClCircle &circle, OutputFile &listing) {
  Echo(listing, "CIRCLE", circle.centre, circle.axis, circle.radius);
}

void postcl_ListHelix(const PostClHelixSpiral &helix, OutputFile &listing) {
  Echo(listing, "HELIX", helix.lead, helix.total);
}

void postcl_ListSpiral(const PostClHelixSpiral &spiral, OutputFile &listing) {
  Echo(listing, "SPIRAL", spiral.lead, spiral.total);
}

// The text goes out as it was read, with its own commas. Only the keyword may be shorter than in
// the statement, because the reader cuts it.
void postcl_ListKeyword(const PostClKeyword &word, OutputFile &listing) { Echo(listing, word.keyword, word.text); }

void postcl_ListRotabl(const PostClRotary &rotary, OutputFile &listing) { ListRotary("ROTABL", rotary, listing); }

void postcl_ListRothed(const PostClRotary &rotary, OutputFile &listing) { ListRotary("ROTHED", rotary, listing); }

void postcl_ListRot5Axis(const PostClRot5Axis &turns, OutputFile &listing) {
  // The binding needs exactly two turns in the type; a third would not compile until it is listed
  // too.
  const auto &[first, second] = turns;
  Echo(listing, "ROT5AXIS", first.axis, first.angle, first.direction, second.axis, second.angle, second.direction);
}

void postcl_ListFedset(const PostClFeedClass &feed, OutputFile &listing) {
  // Motion classes count from 1 and the table from 0: class 1 is the word at index 0. A class of 0
  // would index before the table.
  Echo(listing, "FEDSET", kPostFeedClassWords[feed.motionClass - 1], feed.feed, feed.units);
}

void postcl_ListStkbox(const PostClStockBox &box, OutputFile &listing) { Echo(listing, "STKBOX", box.min, box.max); }

void postcl_ListTlchpt(const PostClPoint &point, OutputFile &listing) { Echo(listing, "TLCHPT", point); }

void postcl_ListThread(const PostClThread &thread, OutputFile &listing) {
  // Indexed by the number of the thread mode, so the names must stay in the order of that enum.
  constexpr std::string_view kModes[] = {"AUTOMATIC", "BOXCYCLE", "SINGLE"};
  // THREAD is passed as the first value, so the line begins CYCLE/THREAD. The hand is held as 1 or
  // -1, and anything but 1 is listed as LEFT.
  Echo(listing, "CYCLE", "THREAD", kModes[static_cast<int>(thread.mode)], thread.inside ? "ID" : "OD",
       thread.majorDiameter, thread.minorDiameter, thread.length, thread.angle, thread.pitch, thread.taper,
       thread.depth, thread.firstDepth, thread.hand == 1 ? "RIGHT" : "LEFT", Direction(thread.clockwise),
       thread.finishCuts, thread.minimumDepth, thread.finishStock, thread.infeedType);
}
