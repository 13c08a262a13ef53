/*
 * Expands a macro line into `run.block`, leaving out what the machine already has, and hands a
 * block that says something to the NC output. In post_WriteBlock, post_AppendModalWords picks the
 * pending words, an Expansion walks the line and puts each variable through its own rule, and a
 * second Expansion sets the sequence number in front once the block is known to say something. The
 * marks and the last codes in PostRun carry the machine's state from block to block, so lines must
 * be expanded in the order in which the machine runs them.
 */
#include "ppg/engine/PostBlock.h"

#include <algorithm>
#include <bitset>
#include <climits>
#include <cmath>
#include <utility>

#include "ppg/MStr.h"

namespace {

using enum PostSlot;

constexpr int kMostReplacements = 10'000;
constexpr int kMostPaddedDigits = 18;

bool IsWhole(PostWriteMode mode) { return mode == PostWriteMode::Whole || mode == PostWriteMode::NumberedWhole; }
bool IsNumbered(PostWriteMode mode) { return mode == PostWriteMode::Numbered || mode == PostWriteMode::NumberedWhole; }
int AxisOf(PostSlot slot, PostSlot ofX) { return static_cast<int>(slot) - static_cast<int>(ofX); }

void Replace(std::string &text, std::string_view part, char by) {
  for (std::size_t place = 0; !part.empty() && (place = text.find(part, place)) != text.npos; ++place) {
    text.replace(place, part.size(), part.size(), by);
  }
}

// The words that a line takes along, in the order in which they are written.
struct ModalWords {
  bool coolant = false, feed = false, spindle = false;
};

bool IsFeedMove(const PostRun &run) {
  constexpr PostSlot kCodes[] = {Linear, CcwArc, CwArc, HelixCcwArc, HelixCwArc, SpiralCcwArc, SpiralCwArc};
  return std::ranges::any_of(kCodes, [&](PostSlot code) { return run.MotionIs(code); });
}

// Runs before the line is expanded, while the marks still tell what was pending before this block.
// A feed or speed that the line names itself isn't appended, or it would stand there twice.
ModalWords post_AppendModalWords(PostRun &run, const PostMacroLine &line, PostWriteMode mode) {
  const bool feedIsDue = !line.namesFeed && run.IsChanged(FeedrateBlk) && IsFeedMove(run);
  if (line.turnsAxis && mode == PostWriteMode::Numbered) return {.feed = feedIsDue};  // not in a macro
  if (!post_HasLinearAxisMacro(line)) return {};
  const ModalWords words{.coolant = run.Int(CoolantMode) == kCoolantWithMove,
                         .feed = feedIsDue,
                         .spindle = !line.namesSpindle && run.IsChanged(SpindleBlk)};
  if (words.coolant) run.SetInt(CoolantMode, kCoolantWritten);
  // Linear feed goes into the register that rotary feed uses too, so the rotary value is due again
  // at the next turn. RotaryFeed does the same the other way round.
  run.MarkChanged(RotationFeedvalue);
  return words;
}

// The making of one block, in `run.block`.
class Expansion {
 public:
  Expansion(PostRun &postRun, PostWriteMode mode)
      : run(postRun), definition(run.definition), out(run.block), whole(IsWhole(mode)) {
    out.clear();
  }

  // The appended words come after the whole line, even after an [EOB] at its end, because
  // AskForEnd only notes the request and EndBlock carries it out last.
  void Block(const PostMacroLine &line, ModalWords appended) {
    Line(line);
    if (appended.coolant) Variable(ClntCode);
    if (appended.feed) Variable(FeedrateBlk);
    if (appended.spindle) Variable(SpindleBlk);
    // In the whole modes a lone "G01" is dropped and BefGcode gets its old value back, so that the
    // next block writes G01 again. In the other modes it stays as a block.
    if (saysSomething || (saysMotionCode && !whole)) return EndBlock();
    out.clear();
    // Backwards, so that where one variable was saved twice the oldest copy is put back last and
    // stays.
    for (auto undone = undo.rbegin(); undone != undo.rend(); ++undone) Tab_CopyValue(*undone->first, undone->second);
  }

  void NumberBlock(std::string_view block) {
    Variable(SeqPrechar);
    Variable(Seqnum);
    Variable(Delimiter);
    Put(block);
  }

 private:
  void Line(const PostMacroLine &line) {
    for (const PostMacroWord &word : line.words) {
      Say(word.text);
      waitingBlanks += word.blanks;
      if (word.slot == Eob && &word == &line.words.back() && MStr_IsBlank(line.tail)) return AskForEnd();
      CanReplace(word.slot) ? Variable(word.slot) : Fail(word.name);
    }
    Say(line.tail);
  }

  // Counts each name, also those in nested texts, so that texts which name others many times over
  // come to an end. The unknown name is ruled out before `open` is indexed by the slot.
  bool CanReplace(PostSlot slot) {
    return ++replacements <= kMostReplacements && slot != kUnknownName && !open[static_cast<int>(slot)];
  }

  // Running past the limit is one error, however many names follow.
  void Fail(std::string_view name) {
    if (replacements <= kMostReplacements + 1) run.CountError();
    Say(name);
  }

  void Variable(PostSlot slot) {
    switch (slot) {
      case Delimiter: return WaitWithDelimiter();
      case NextX: return Coordinate(slot, definition.GENERAL_XRegister);
      case NextY: return Coordinate(slot, definition.GENERAL_YRegister);
      case NextZ: return Coordinate(slot, definition.GENERAL_ZRegister);
      case NextI: return Coordinate(slot, definition.CIRCLE_IRegister);
      case NextJ: return Coordinate(slot, definition.CIRCLE_JRegister);
      case NextK: return Coordinate(slot, definition.CIRCLE_KRegister);
      case NextR: return Radius();
      case NextNonmdlX:
      case NextNonmdlY:
      case NextNonmdlZ: return BareCoordinate(slot);
      case Linear:
      case CyclCode: return LastingCode(slot);
      case Rapid:
      case CcwArc:
      case CwArc:
      case HelixCcwArc:
      case HelixCwArc:
      case SpiralCcwArc:
      case SpiralCwArc: return PassingCode(slot);
      case CirPlane: return PlaneCode();
      case SeqPrechar:
      case Seqnum: return SequenceWord(slot);
      case SpindleBlk:
      case SpindleSpd:
      case SpindleArc: return SpindleWord(slot);
      case FeedrateBlk:
      case Feedrate:
      case Zfeedrate: return FeedWord(slot);
      case ClntCode: return Delimited(slot);
      case Angle:
      case RotationAxis: turnsAxis = true; return Value(slot);
      case FeedrateCode: return IsWritten(RotationFeedvalue) ? Nothing() : Value(slot);
      case RotationFeedvalue: return RotaryFeed();
      case Comment: return run.commentIsMacro ? Value(slot) : Verbatim(slot);
      case Partnum:
      case Partname:
      case MopName:
      case PostName:
      case PostNameLong:
      case InputfileName:
      case InputfileNameLong:
      case QxpfileName:
      case QxpfileNameLong: return Name(slot);
      default: return Padded(slot);
    }
  }

  bool IsWritten(PostSlot slot) const { return run[slot].outputState == PostOutputState::Written; }

  void Coordinate(PostSlot slot, const std::string &address) {
    if (IsWritten(slot)) return Nothing();
    run.MarkWritten(slot);
    // In "CYCL CALL POS [NEXT_X][NEXT_Y]" with X unchanged, Nothing has taken the blank away and Y
    // would follow as "POSY5."; one blank is put back. This has to come before Say, since Put
    // clears lostBlanks.
    if (lostBlanks && EndsInWord()) waitingBlanks = 1;
    Say(address);
    Padded(slot);
  }

  // "CYCL CALL POS": an address behind it would be read as a letter of that word.
  bool EndsInWord() const {
    const auto isLetter = [](char c) { return MStr_Upper(c) >= 'A' && MStr_Upper(c) <= 'Z'; };
    return out.size() > 1 && isLetter(out.back()) && isLetter(out[out.size() - 2]) && !delimiterWaits;
  }

  void BareCoordinate(PostSlot slot) {
    run.MarkWritten(ppg_AxisSlot(NextX, AxisOf(slot, NextNonmdlX)));
    Padded(slot);
  }

  void Radius() {
    run.MarkWritten(NextR);
    Say(definition.CIRCLE_RRegister);
    Value(NextR);
  }

  // Gives whether the machine had another code.
  bool MotionCode(PostSlot slot) {
    const bool isNew = run.Text(slot) != run.Text(BefGcode);
    // Saved and changed before Value runs: Value may set saysSomething, and from then on Remember
    // keeps no copy to put back.
    if (isNew) Change(BefGcode, run.Text(slot));
    const bool saidSomething = saysSomething;
    const std::size_t length = out.size();
    isNew || definition.GENERAL_ModalGCode != 1 ? Value(slot) : Nothing();
    saysMotionCode |= out.size() > length;
    // A plain code such as "G01" doesn't count as something said. A code text with names in it can
    // bring other words along, so there the flag keeps what Value found.
    if (!MStr_Holds(run.Text(slot), "[")) saysSomething = saidSomething;
    return isNew;
  }

  void LastingCode(PostSlot slot) {
    if (MotionCode(slot)) Change(BefUrmode, run[slot].name);
  }

  void PassingCode(PostSlot slot) {
    MotionCode(slot);
    if (whole) Change(GCode, run.Text(BefUrmode));
  }

  void PlaneCode() {
    if (run.Text(CirPlane) == run.Text(BefPmode)) return Nothing();
    run.SetText(BefPmode, run.Text(CirPlane));
    Value(CirPlane);
  }

  void SequenceWord(PostSlot slot) {
    if (!definition.GENERAL_UseSequencNo || run.Text(slot).empty()) return Nothing();
    // Put, not Say, so that a number alone doesn't keep a block. The old number is saved before it
    // moves on, and a block that is dropped gives it back.
    Put(run.Text(slot));
    if (slot != Seqnum) return;
    Remember(Seqnum);
    post_NextSequenceNumber(run);
  }

  void SpindleWord(PostSlot slot) {
    run.MarkWritten(SpindleBlk);
    slot == SpindleBlk ? Delimited(slot) : Value(slot);
  }

  void FeedWord(PostSlot slot) {
    // Without modal feed the mark stays as it was, so a pending feed goes along with the following
    // feed moves too.
    if (definition.GENERAL_ModalFeedrate) run.MarkWritten(FeedrateBlk);
    slot == FeedrateBlk ? Delimited(slot) : Value(slot);
  }

  // Linear and rotary feed share one register of the machine.
  void RotaryFeed() {
    IsWritten(RotationFeedvalue) ? Nothing() : Value(RotationFeedvalue);
    // turnsAxis is set when Angle or RotationAxis is expanded, so the feed counts as written only
    // if one of them came earlier in the block.
    if (turnsAxis && definition.GENERAL_ModalFeedrate) run.MarkWritten(RotationFeedvalue);
    run.MarkChanged(FeedrateBlk);
  }

  void Delimited(PostSlot slot) {
    if (!run.Text(slot).empty() && definition.GENERAL_Delimiter != kNoDelimiter) WaitWithDelimiter();
    Value(slot);
  }

  void Padded(PostSlot slot) {
    if (!definition.GENERAL_XYZShowLeadingZeros || !IsNumber(slot)) return Value(slot);
    std::string text = run.Text(slot);
    post_PadLeadingZeros(definition, text);
    Say(text);
  }

  bool IsNumber(PostSlot slot) const { return run[slot].kind == PostValueKind::Real && std::isfinite(run.Real(slot)); }

  // A number that isn't finite goes out as the variable's name and counts as an error. A text with
  // "[" is expanded as a line of its own, with its slot open meanwhile: if A names B and B names
  // A, the inner A goes out literally. Afterwards the bit is cleared, so A may stand twice side by
  // side.
  void Value(PostSlot slot) {
    if (IsNumber(slot)) return Say(run.Text(slot));
    if (run[slot].kind == PostValueKind::Real) return Fail(run[slot].name);
    if (!MStr_Holds(run.Text(slot), "[")) return Verbatim(slot);
    open[static_cast<int>(slot)] = true;
    Line(run.macros.TextOf(slot));
    open[static_cast<int>(slot)] = false;
  }

  void Verbatim(PostSlot slot) { run.Text(slot).empty() ? Nothing() : Say(run.Text(slot)); }

  // A macro may have put it into a comment: "(Part [PARTNAME])".
  void Name(PostSlot slot) { IsCommentOpen() ? Say(post_Confined(run.Text(slot), definition)) : Verbatim(slot); }

  bool IsCommentOpen() const {
    const std::string &begin = definition.GENERAL_CommentStartChar, &end = definition.GENERAL_CommentEndChar;
    const std::size_t start = begin.empty() || end.empty() ? out.npos : out.rfind(begin);
    return start != out.npos && out.find(end, start + begin.size()) == out.npos;
  }

  // Takes the blanks before a left-out word with it: "G01 [NEXT_X] [NEXT_Y]" with X known becomes
  // "G01 Y5.", with one blank. lostBlanks has to be set before the blanks go.
  void Nothing() {
    lostBlanks |= waitingBlanks > 0 || out.ends_with(' ');
    waitingBlanks = 0;
    while (out.ends_with(' ')) out.pop_back();
  }

  void WaitWithDelimiter() {
    if (run.Text(Delimiter).empty()) return Nothing();
    delimiterWaits = true;
  }

  void Say(std::string_view text) {
    if (text.empty()) return;
    saysSomething = saysSomething || !MStr_IsBlank(text);
    Put(text);
  }

  // `text` must not be empty, as its first character is compared with the delimiter. With "," as
  // delimiter, "X1" and "Y2" give "X1,Y2"; if either side already has the comma there, none is
  // added. At the start of a block a waiting delimiter is dropped.
  void Put(std::string_view text) {
    lostBlanks = false;
    if (std::exchange(delimiterWaits, false) && !out.empty()) {
      const char delimiter = run.Text(Delimiter)[0], next = waitingBlanks ? ' ' : text[0];
      if (out.back() != delimiter && next != delimiter) out += delimiter;
    }
    for (; waitingBlanks > 0; --waitingBlanks) out += ' ';
    out += text;
  }

  void AskForEnd() { blanksBeforeEnd = std::exchange(waitingBlanks, 0); }

  void EndBlock() {
    const std::string &end = definition.GENERAL_EndBlockCharacter;
    // Outside the whole modes the line must have asked with [EOB]. A block that already ends in
    // the character gets no second one; otherwise "X1" with one blank before [EOB] becomes "X1 ;".
    if (end.empty() || (!whole && !blanksBeforeEnd) || out.ends_with(end)) return;
    out.append(blanksBeforeEnd.value_or(0), ' ').append(end);
  }

  // A block that has said something is certain to be written: then there is nothing to take back.
  void Remember(PostSlot slot) {
    if (!saysSomething) Tab_CopyValue(undo.emplace_back(&run[slot], PostVariable{}).second, run[slot]);
  }

  void Change(PostSlot slot, std::string_view text) {
    Remember(slot);
    run.SetText(slot, text);
  }

  PostRun &run;
  const PostDefinition &definition;
  std::string &out;
  const bool whole;
  int replacements = 0;
  std::bitset<static_cast<int>(Count)> open;  // the variables whose texts are being expanded
  int waitingBlanks = 0;
  bool lostBlanks = false;  // since the last text
  bool delimiterWaits = false;
  std::optional<int> blanksBeforeEnd;  // set when [EOB] has asked for the end-of-block character
  bool saysSomething = false;          // beyond a sequence number and a motion code
  bool saysMotionCode = false, turnsAxis = false;
  std::vector<std::pair<PostVariable *, PostVariable>> undo;
};

// A block with neither code leaves the setting as it was. Codes in a comment don't count: "G98
// (not G99)" gives false. The cycles read it to judge at which height the tool crosses to the next
// hole.
void NoteWhereHolesEnd(PostRun &run) {
  if (!MStr_Holds(run.block, "G9")) return;  // most blocks
  const std::string &comment = run.definition.GENERAL_CommentStartChar;
  const std::string codes = run.block.substr(0, comment.empty() ? run.block.npos : run.block.find(comment));
  if (MStr_HasCode(codes, 'G', 98, 99)) run.holesEndAtApproach = MStr_HasCode(codes, 'G', 99, 99);
}

void WriteOut(PostRun &run) {
  NoteWhereHolesEnd(run);
  run.SetText(PreLine, run.block);
  run.nc.WriteLine(run.block);
  if (run.listing) run.listing->WriteLine("\t\t" + run.block);
}

}  // namespace

std::string post_Confined(std::string text, const PostDefinition &d) {
  const bool parentheses = d.GENERAL_CommentStartChar == "(" && d.GENERAL_CommentEndChar == ")";
  if (parentheses) Replace(text, "(", '[');
  Replace(text, d.GENERAL_CommentEndChar, parentheses ? ']' : ' ');
  for (const std::string &end : {d.GENERAL_StartReadingChar, d.GENERAL_StopReadingChar, std::string("\r")})
    Replace(text, end, ' ');
  return text;
}

std::string post_WithoutComments(std::string line, const PostDefinition &d) {
  const std::string &begin = d.GENERAL_CommentStartChar, &end = d.GENERAL_CommentEndChar;
  for (std::size_t start; !begin.empty() && (start = line.find(begin)) != line.npos;) {
    const std::size_t close = end.empty() ? line.npos : line.find(end, start + begin.size());
    line.erase(start, close == line.npos ? close : close + end.size() - start);
  }
  // Only now, so that a semicolon inside a comment doesn't cut off the words behind it: "X1 (a;b)
  // Y2" keeps Y2.
  line.resize(std::min(line.find(';'), line.size()));
  return line;
}

void post_ExpandBlock(PostRun &run, const PostMacroLine &line, PostWriteMode mode) {
  Expansion(run, mode).Block(line, post_AppendModalWords(run, line, mode));
}

bool post_WriteBlock(PostRun &run, std::string_view line, PostWriteMode mode, PostRepeat repeat) {
  const PostMacroLine &macro = run.macros.Line(line);
  post_ExpandBlock(run, macro, mode);
  if (run.block.empty()) return false;
  if (IsNumbered(mode) && macro.ownCode != kUnknownName) run.SetText(BefGcode, run.Text(macro.ownCode));
  if (IsNumbered(mode) && run.definition.GENERAL_UseSequencNo) {
    // The second Expansion clears `run.block`, so its text must be copied first.
    const std::string unnumbered = run.block;
    Expansion(run, mode).NumberBlock(unnumbered);
  }
  // In incremental mode the same block again moves the same distance again, so a repeat is dropped
  // in absolute mode only.
  const bool mayDrop = repeat == PostRepeat::Drop && run.definition.GENERAL_Mode == kAbsoluteMode;
  if (mayDrop && run.block == run.Text(PreLine)) return false;
  WriteOut(run);
  return true;
}

int post_WriteLines(PostRun &run, const PostLines &lines, PostWriteMode mode, PostRepeat repeat) {
  int written = 0;
  for (const std::string &line : lines) written += post_WriteBlock(run, line, mode, repeat);
  return written;
}

// Text and intValue run one step apart: with an increment of 10, text 10 and intValue 20 become
// text 20 and intValue 30. SequenceWord therefore puts the text first and then calls this.
int post_NextSequenceNumber(PostRun &run) {
  const PostDefinition &d = run.definition;
  const int digits =
      d.GENERAL_ShowLeadingZeros ? std::clamp(d.GENERAL_LeadingZerosNumOfDigit, 0, kMostPaddedDigits) : 0;
  std::int64_t limit = 1, next = std::int64_t{run.Int(Seqnum)} + d.GENERAL_Increment;
  for (int i = 0; i < digits; ++i) limit *= 10;
  // With four digits, 9990 + 10 reaches the limit 10000 and becomes 0, then the start number if
  // that is above 0.
  if (d.GENERAL_ShowLeadingZeros && next >= limit) next -= limit;
  if (next < d.GENERAL_SequenceStartNo || next > INT_MAX) next = d.GENERAL_SequenceStartNo;
  Tab_SetSequenceInt(run[Seqnum], run.Int(Seqnum), digits);
  return run[Seqnum].intValue = static_cast<int>(next);
}

void post_PadLeadingZeros(const PostDefinition &definition, std::string &text) {
  const std::size_t point = text.find(post_GetDecimalChar());
  if (point == text.npos) return;
  const int sign = text[0] == '-' || text[0] == '+';
  const int wanted = std::clamp(definition.GENERAL_XYZLeadingZerosNumOfDigit, 0, kMostPaddedDigits);
  // For three digits "-1.5" has its point at 2, so 3 + 1 - 2 = 2 zeros go in behind the sign:
  // "-001.5". A number with enough digits stays as it is.
  text.insert(sign, std::max(0, wanted + sign - static_cast<int>(point)), '0');
}

void post_WriteSpindleBlock(PostRun &run) {
  if (run.IsChanged(SpindleBlk)) post_WriteBlock(run, "[SPINDLE_BLK]", PostWriteMode::NumberedWhole);
}

void post_WriteFeedrateBlock(PostRun &run) {
  if (run.definition.FEEDRATE_OutputPlace == 0) post_WriteBlock(run, "[FEEDRATE_BLK]", PostWriteMode::NumberedWhole);
}

void post_WriteCoolantBlock(PostRun &run) {
  if (run.Int(CoolantMode) != kCoolantOwnBlock) return;
  run.SetInt(CoolantMode, kCoolantIdle);
  post_WriteBlock(run, "[CLNT_CODE]", PostWriteMode::NumberedWhole);
}

void post_WriteComment(PostRun &run) {
  if (!run.definition.GENERAL_CommentOutput || run.Text(Comment).empty()) return;
  const PostWriteMode mode =
      run.definition.GENERAL_CommentSequenceMode ? PostWriteMode::Numbered : PostWriteMode::Plain;
  // A comment that isn't a macro goes in by its variable's name and comes out through Verbatim, so
  // a "[" in it isn't expanded.
  const std::string line = run.commentIsMacro ? run.Text(Comment) : run[Comment].name;
  post_WriteBlock(run, line, mode);
  run.SetText(Comment, "");
}
