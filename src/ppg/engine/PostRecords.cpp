/*
 * Translates the CL program into the output, record by record. A pre-scan first gathers what the
 * start code may show, such as names, stock and tools; then RecordLoop takes the records off the
 * list. Many of them, such as feeds and circles, mainly change the state in `run`, and a later
 * GOTO uses it. The three kinds of GOTO set a target and pass through Move, which puts a due tool
 * change and waiting blocks before the motion. Handlers may look ahead in the rest of the list and
 * remove records from it.
 */
#include "ppg/engine/PostRecords.h"

#include "ppg/MStr.h"
#include "ppg/cl/PostClListing.h"
#include "ppg/engine/PostAbsolute.h"
#include "ppg/engine/PostArc.h"
#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostCycle.h"
#include "ppg/engine/PostFeed.h"
#include "ppg/engine/PostInverseTime.h"
#include "ppg/engine/PostLinearize.h"
#include "ppg/engine/PostRotary.h"
#include "ppg/engine/PostThread.h"
#include "ppg/engine/PostWords.h"

namespace {

using Kind = PostClKind;

// The pre-scan: what the start code may want to know about the whole program

constexpr std::string_view kPolarWords[] = {"[NEXT_NONMDL_L]", "[NEXT_NONMDL_E]"};

void ScanPartNumber(PostRun &run, const PostClKeyword &word) {
  postcmd_CopyText(word, run.file.names.partNumber);
  PpgTab_SetPartNumber(run, run.file.names.partNumber);
}

void ScanPartName(PostRun &run, std::string_view text) {
  postcmd_SetPartNameText(text, run.file.names);
  PpgTab_SetPartName(run, run.file.names.partName);
  PpgTab_SetPartFileName(run, run.file.names.partName);
}

void ScanWord(PostRun &run, const PostClKeyword &word) {
  const auto &[keyword, text] = word;
  // Text inserted by hand can ask for polar words as well as the definition can. Once found, they
  // stay on for the run.
  for (const std::string_view name : kPolarWords) run.tracksPolar |= MStr_Holds(text, name);
  if (keyword == "PARTNO") ScanPartNumber(run, word);
  if (keyword == "PARTNM") ScanPartName(run, text);
  if (keyword == "MODE") PpgTab_SetUnitScale(run, postcmd_ParseMode(text));
  if (keyword != "LOADTL") return;
  const PostToolLoad load = postcmd_ParseToolLoad(text);
  if (!load.toolNumber) return;
  // An empty list tells the first tool, so the number is appended after this test. Loads without a
  // number have been left out above, and a tool that is loaded twice is listed twice.
  if (run.file.toolNumbers.empty()) PpgTab_SetFirstTool(run, load);
  array_Append(*load.toolNumber, run.file.toolNumbers);
}

// The pre-scan lists these records and uses them; the main loop then shows them as empty lines and
// passes over them.
bool IsPrescanned(const PostClRecord &record) { return record.kind == Kind::Stkbox || record.kind == Kind::Tlchpt; }

// The stock stands before the first MODE, but is in its unit.
void AssumeFirstUnit(PostRun &run, const PostClProgram &program) {
  for (const PostClRecord &record : program.records) {
    if (record.kind != Kind::Keyword || record.As<PostClKeyword>().keyword != "MODE") continue;
    // Stops at the first MODE. Later ones take effect when the scan reaches them.
    return ScanWord(run, record.As<PostClKeyword>());
  }
}

void Prescan(PostRun &run, const PostClProgram &program) {
  const double unitScale = run.UnitScale();
  for (const std::string_view name : kPolarWords) run.tracksPolar |= ppg_Mentions(run.definition, name);
  postcmd_ClearNames(run.file.names);
  AssumeFirstUnit(run, program);
  for (const PostClRecord &record : program.records) {
    if (IsPrescanned(record)) postcl_ListRecord(record, run.listing);
    if (record.kind == Kind::Stkbox) post_SetStock(run, record.As<PostClStockBox>());
    if (record.kind == Kind::Tlchpt) post_SetToolChangePoint(run, record.As<PostClPoint>());
    if (record.kind == Kind::Keyword) ScanWord(run, record.As<PostClKeyword>());
  }
  // The scan has gone through all MODE records and would leave the last unit behind. Translation
  // must start from the scale it had before and meet each MODE in its place.
  Tab_SetReal(run[PostSlot::ScaleForUnits], unitScale);
  run.file.unitCode = 0;
}

// Without one of them the tool takes another way, so the run must not pass as good.
void CountLostMoves(PostRun &run, const PostClProgram &program) {
  if (program.lostMoves == 0) return;
  run.CountError("Moves left out because they are mistyped or lack fields: " + std::to_string(program.lostMoves));
  // The message above has counted one, so 3 lost moves give one message and two more errors
  // without text.
  for (int i = 1; i < program.lostMoves; ++i) run.CountError();
}

void TellStops(PostRun &run, const PostClProgram &program) {
  if (program.stops == 0) return;
  // One warning, however many stops there are; the note gives their number.
  run.CountWarning();
  run.Note("Stops in the toolpaths (STOP, OPSTOP) that are missing from the program: " + std::to_string(program.stops) +
           '.');
}

class RecordLoop {
 public:
  RecordLoop(PostRun &postRun, PostClProgram &clProgram) : run(postRun), file(run.file), program(clProgram) {}

  void Run() {
    // The record is off the list before it is translated, so a handler that gets `program.records`
    // sees the next one at its head.
    while (const Owned<PostClRecord> record = bslist_PopHead(program.records)) {
      if (run.listing) List(*record);
      // Comes before the translation, because what the record writes must not be read in inverse
      // time. The kinds that may stand between two timed moves don't end the mode, which saves
      // switching back and forth.
      if (!GoesOnInInverseTime(record->kind)) post_EndInverseTime(run);
      Translate(*record);
    }
    // The last record may have been a timed move, and what follows the loop must not inherit the
    // mode.
    post_EndInverseTime(run);
  }

 private:
  static bool GoesOnInInverseTime(Kind kind) {
    return kind == Kind::GotoAxis || kind == Kind::Fedrat || kind == Kind::Rapid || kind == Kind::Paint;
  }

  void List(const PostClRecord &record) {
    run.ListRecordNumber();
    IsPrescanned(record) ? postcl_ListEmpty(*run.listing) : postcl_ListRecord(record, run.listing);
  }

  void Translate(const PostClRecord &record) {
    switch (record.kind) {
      case Kind::Goto: return Goto(record.As<PostClGoto>());
      case Kind::GotoAxis: return GotoAxis(record.As<PostClGotoAxis>());
      case Kind::Goto5Ax: return Goto5Ax(record.As<PostClGoto5Ax>());
      case Kind::Rapid: return post_SetRapid(run);
      case Kind::Fedrat: return Feedrate(record.As<PostClFeedrate>());
      case Kind::Fedset: return post_SetFeedClass(run, record.As<PostClFeedClass>());
      case Kind::Circle: return Circle(record.As<PostClCircle>());
      case Kind::Helix: return post_SetHelix(run, record.As<PostClHelixSpiral>());
      case Kind::Spiral: return post_SetSpiral(run, record.As<PostClHelixSpiral>());
      case Kind::Keyword: return Keyword(record.As<PostClKeyword>());
      case Kind::Cycle: post_Cycle(run, record.As<PostClCycle>()); return post_EndCycle(run);
      case Kind::Thread:
        post_ThreadCycle(run, record.As<PostClThread>(), program.records);
        return post_EndThreadCycle(run);
      case Kind::Rotabl: post_SetRotaryTable(run, record.As<PostClRotary>()); return post_WriteRotaryBlock(run);
      case Kind::Rothed: post_SetRotaryHead(run, record.As<PostClRotary>()); return post_WriteRotaryBlock(run);
      case Kind::Rot5Axis: return post_SetRot5Axis(run, record.As<PostClRot5Axis>());
      case Kind::Paint:
      case Kind::Stkbox:
      case Kind::Tlchpt: return;
    }
  }

  void Feedrate(const PostClFeedrate &feedrate) {
    // The feed is taken over in either case, but a feed by the minute must not be written while
    // inverse time is on. post_EndInverseTime marks it as due again.
    if (post_SetFeedrate(run, feedrate) && !run.inverseTime) post_WriteFeedrateBlock(run);
  }

  void Keyword(const PostClKeyword &word) {
    // Cutter compensation has its own writer and skips the general handling of words and comments
    // below.
    if (word.keyword == "CUTCOM") return post_WriteCutcom(run, word.text);
    post_PostWord(run, word);
    // The feed of a tap is speed times pitch: with a pitch of 1, going from 500 to 300 turns must
    // bring the feed from 500 to 300.
    if (word.keyword == "SPINDL" && post_IsCycleActive(run)) post_SetCycleFeeds(run);
    post_WriteComment(run);
  }

  void Circle(const PostClCircle &circle) {
    if (file.curve.circle && (file.curve.helix || file.curve.spiral)) return;  // arcs that were fitted to it
    // Saved because the move to the start of the arc clears `file.curve`, while the HELIX or
    // SPIRAL belongs to the arc that comes after it.
    const PostFileState::Curve curve{file.curve.helix, file.curve.spiral};
    if (MayStandElsewhere()) GoToStartOfArc();
    if (!file.firstMotionDone && post_IsToolChangeDue(run)) run.CountError();  // nobody knows where it starts
    file.curve = curve;
    // The angle of a helix and the start of a spiral depend on the radius, which isn't known until
    // the circle comes.
    if (curve.helix) post_SetHelixAngle(run, *curve.helix, circle.radius);
    if (curve.spiral) post_SetSpiralStartRadius(run, *curve.spiral, circle.radius);
    post_SetCircle(run, circle);
  }

  // After a tool change, or when all axes are due, the machine may not be at the last target. An
  // arc from there would have a wrong start, so a straight move has to come first.
  bool MayStandElsewhere() const {
    return file.firstMotionDone && !post_IsCycleActive(run) && (run.allAxesDue || post_IsToolChangeDue(run));
  }

  void GoToStartOfArc() {
    file.curve = {};
    // A copy, because Goto takes a reference and changes `run.to` on its way.
    Goto(Vec3(run.to.cl));
  }

  // Before a target is set; gives the axes that count as changed.
  PostAxes BeginMove() {
    // The macros may need absolute positions, and the axis words depend on that mode, so it must
    // be settled before the target fills them.
    if (post_IsToolChangeDue(run)) post_BeginAbsoluteFor(run, post_ToolChangeMacro(run));
    if (post_IsCycleActive(run)) post_BeginAbsoluteFor(run, post_CycleLines(run));
    return file.firstMotionDone ? PostAxes::Moving : PostAxes::All;
  }

  // A plain point is one of the part as it lay before the tool axes turned it.
  void TurnTableBack() {
    if (!post_TurnTableBack(run)) return;
    // The last hole was drilled with the table turned, so the next one needs its whole block.
    file.cycleRepeat = false;
    if (file.curve.circle) run.CountError();  // its start has turned away
  }

  void LeaveTilt(const Vec3 &point) {
    // Goto5Ax also clears `tiltIsOver`; otherwise the next plain point would come here again.
    Goto5Ax(post_MoveOutOfTilt(run, point));
    run.anglesBeforeTilt.clear();
  }

  void Goto(const Vec3 &point) {
    if (run.tiltIsOver) return LeaveTilt(point);
    TurnTableBack();
    RefuseWindingWithoutCircle();
    // Must come before the target is set, since the polar words turn the table by another rule for
    // arcs than for lines.
    if (file.curve.circle) run.SetMotion(post_CurveCode(run));  // a FEDRAT may stand between the two
    const int changed = post_SetLinearTarget(run, point, run.options.zScale, BeginMove());
    Move(changed, [&] { post_WriteMotion(run); });
  }

  void GotoAxis(const PostClGotoAxis &target) {
    if (program.rotaryAxis == Vec3{}) {
      // Without a rotary axis in the program the tool can't be tilted. Another direction than Z
      // counts as an error, and the point is still approached as a plain one.
      if (!bs_PointsEqualTol(UnitOrZero(target.axis), kAxisZ, kPointTolerance)) run.CountError();
      return Goto(target.point);
    }
    RefuseCurve();
    const PostToolAxisMove move = post_SetToolAxisTarget(run, target, program, BeginMove());
    if (std::exchange(run.tiltIsOver, false) && post_IsTilted(run)) run.CountError();  // about another axis
    Move(move.changedAxes,
         [&] { post_WriteTimedMove(run, move, [&] { post_WriteToolAxisBlock(run, move, program.rotaryAxis); }); });
  }

  void Goto5Ax(const PostClGoto5Ax &target) {
    RefuseCurve();
    run.tiltIsOver = false;
    Move(post_SetRotaryTarget(run, target, BeginMove()), [&] { post_WriteGeneralMotionBlock(run); });
  }

  // The rotary lines would write an arc's code without its centre.
  void RefuseCurve() {
    RefuseWindingWithoutCircle();
    // Clears the curve whether it is complete or not; with a circle, the motion code also has to
    // return from the arc to what it was.
    if (!std::exchange(file.curve, {}).circle) return;
    run.CountError();
    run.ResumeMotion();
  }

  void RefuseWindingWithoutCircle() {
    const auto &[helix, spiral, circle] = file.curve;
    if ((helix || spiral) && !circle) run.CountError("A HELIX or SPIRAL has no HPARMS, SPARMS or CIRCLE after it.");
  }

  template <class WriteMove>
  void Move(int changedAxes, WriteMove &&writeMove) {
    file.firstMotionDone = true;
    const bool drills = post_IsCycleActive(run);
    // Above a hole the macro may go to the target itself, so drilling has its own way to change
    // the tool. The target is already set at this point.
    const bool toolChanged = (drills ? post_WriteToolChangeAboveHole(run) : post_WriteToolChange(run)) > 0;
    if (file.cutcomDue) post_WriteCutcom(run, *std::exchange(file.cutcomDue, std::nullopt));
    // A move to the same point is dropped, with exceptions: a full circle ends where it began and
    // changes no axis, and a hole that is due must be drilled even if the tool already stands
    // there.
    if (toolChanged || changedAxes > 0 || file.curve.circle || file.holeDue) {
      post_WritePendingBlocks(run);
      drills ? Hole(toolChanged) : writeMove();
    }
    // An arc holds for a single move, so the motion code from before returns.
    if (file.curve.circle) run.ResumeMotion();
    file.curve = {};
    // Between holes the travel height stays that of the last move outside the cycle, and absolute
    // mode isn't ended here.
    if (drills) return;
    file.travelHeight = run.to.absolute.z;
    post_EndAbsolute(run);
  }

  void Hole(bool toolChanged) {
    post_GoOverHole(run, toolChanged);
    // Uses what was found at the hole before; the next line then looks ahead for the hole to come.
    // Swapping them would shorten the wrong block.
    post_WriteCycleBlock(run, file.cycleRepeat);
    file.cycleRepeat = run.definition.CYCLES_Optimize && post_OptimizeCycleRepeat(run, program.records);
    // The repeated hole depends on its place being written, so Move must not drop it when no axis
    // changes.
    file.holeDue = file.cycleRepeat;
  }

  PostRun &run;
  PostFileState &file;
  PostClProgram &program;
};

}  // namespace

void post_TranslateProgram(PostRun &run, PostClProgram &program) {
  run.file = {};
  // Comes before the records are read, as it rebuilds the list with the added points.
  if (run.options.linearizeTolerance) post_LinearizeProgram(*run.options.linearizeTolerance, program);
  Prescan(run, program);
  post_SetRotaryAxisName(run, program.rotaryAxis);
  CountLostMoves(run, program);
  TellStops(run, program);
  // Needs the results of the pre-scan and the name of the rotary axis, so it can't move further
  // up.
  post_WriteStartCode(run);
  post_InitRotationFeed(run);
  RecordLoop(run, program).Run();
}

void post_WriteStartCode(PostRun &run) {
  post_WriteLines(run, run.definition.STARTUP_ProgramCode, PostWriteMode::Plain);
}

// post_TranslateProgram doesn't call this; its caller has to, once the records are done.
void post_WriteEndCode(PostRun &run) { post_WriteLines(run, run.definition.END_ProgramCode, PostWriteMode::Plain); }
