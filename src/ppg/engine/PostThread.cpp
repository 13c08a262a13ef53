/*
 * Writes a threading block by popping its records off the list until the one that ends it. The
 * thread's values go into variables first, then a look ahead makes sure that the end exists, and
 * only then is the cycle started. Each GOTO becomes a rapid approach or a cut, depending on the
 * mode and on whether the cycle is switched on.
 */
#include "ppg/engine/PostThread.h"

#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostCycle.h"
#include "ppg/engine/PostMotion.h"
#include "ppg/engine/PostWords.h"

namespace {

using enum PostSlot;
using Mode = PostClThreadMode;

void SetThreadVariables(PostRun &run, const PostClThread &thread) {
  const std::pair<PostSlot, double> lengths[] = {{ThreadDepth, thread.depth},
                                                 {ThreadFirstDepth, thread.firstDepth},
                                                 {ThreadMinDepth, thread.minimumDepth},
                                                 {ThreadMajorDia, thread.majorDiameter},
                                                 {ThreadMinorDia, thread.minorDiameter},
                                                 {ThreadPitch, thread.pitch},
                                                 {ThreadLength, thread.length},
                                                 {ThreadTaper, thread.taper},
                                                 {ThreadFinishStock, thread.finishStock}};
  // Rounded after scaling: a pitch of 0.05 with a unit scale of 25.4 is set as 1.27. The angle
  // below gets the same rounding but no scale, as it is no length.
  for (const auto &[slot, length] : lengths) run.SetLength(slot, run.Round(length * run.UnitScale()));
  run.SetLength(ThreadAngle, run.Round(thread.angle));
  run.SetInt(ThreadDir, thread.hand);
  run.SetInt(ThreadFinishNumcuts, thread.finishCuts);
  run.SetInt(ThreadInfeedType, thread.infeedType);
}

PostCycleType TypeOf(Mode mode) {
  if (mode == Mode::Automatic) return PostCycleType::ThreadAutomatic;
  return mode == Mode::BoxCycle ? PostCycleType::ThreadBoxCycle : PostCycleType::ThreadSingleBlock;
}

bool EndsBlock(const PostClRecord &record, Mode mode) {
  if (mode == Mode::Automatic) return postcl_IsCycleOff(record);
  if (record.kind != PostClKind::Keyword) return false;
  return record.As<PostClKeyword>().keyword == "THREAD" && record.As<PostClKeyword>().text == "END";
}

// The next thread record counts as a missing end, so that one block can't swallow another.
bool HasEnd(const List<PostClRecord> &records, Mode mode) {
  for (const PostClRecord &record : records) {
    if (record.kind == PostClKind::Thread) return false;
    if (EndsBlock(record, mode)) return true;
  }
  return false;
}

class ThreadBlock {
 public:
  ThreadBlock(PostRun &postRun, Mode threadMode) : run(postRun), mode(threadMode) {}

  void Take(const PostClRecord &record) {
    // A GOTO behind CYCLE/OFF is an approach again: SINGLEBLOCK writes it, BOXCYCLE drops it.
    if (postcl_IsCycleOff(record)) on = false;
    if (record.kind == PostClKind::Keyword && record.As<PostClKeyword>().text == "ON") SwitchOn();
    if (record.kind != PostClKind::Goto) return;
    on ? Cut(record.As<PostClGoto>()) : Approach(record.As<PostClGoto>());
  }

 private:
  // AUTOMATIC leaves `on` false, so its GOTOs all go to Approach, which writes only the first.
  void SwitchOn() { mode == Mode::Automatic ? WriteMacro(false) : void(on = true); }

  void Approach(const Vec3 &point) {
    if (std::exchange(positioned, true) && mode != Mode::SingleBlock) return;
    run.SetMotion(Rapid);
    MoveTo(point, PostAxes::All);
    post_WriteMotion(run);
  }

  void Cut(const Vec3 &point) {
    // Without an approach before it, a box cycle's cut names all axes.
    MoveTo(point, positioned && mode == Mode::BoxCycle ? PostAxes::Moving : PostAxes::All);
    WriteMacro(std::exchange(codeWritten, true));
  }

  // The thread may be the first thing that its tool does.
  void MoveTo(const Vec3 &point, PostAxes axes) {
    // The target comes first because the tool change macro may name the position. Spindle and
    // coolant come last, since that macro makes them due again.
    post_SetLinearTarget(run, point, run.options.zScale, axes);
    post_WriteToolChange(run);
    post_WritePendingBlocks(run);
  }

  void WriteMacro(bool withoutFeed) {
    // An approach has left the motion at rapid.
    run.SetMotion(CyclCode);
    for (const std::string &line : post_CycleLines(run)) {
      post_WriteBlock(run, withoutFeed ? post_DropFeedrateMacros(run.macros.Line(line)) : line, PostWriteMode::Plain);
    }
  }

  PostRun &run;
  Mode mode;
  bool on = false, positioned = false, codeWritten = false;
};

}  // namespace

bool post_ThreadCycle(PostRun &run, const PostClThread &thread, List<PostClRecord> &records) {
  SetThreadVariables(run, thread);
  if (!HasEnd(records, thread.mode)) {
    post_RefuseCycle(run, "A thread cycle has no end.");
    return false;
  }
  if (!post_StartCycle(run, TypeOf(thread.mode))) return false;
  // The loop has no test for an empty list; it relies on HasEnd having found the end with the same
  // EndsBlock.
  for (ThreadBlock block(run, thread.mode);;) {
    const Owned<PostClRecord> record = bslist_PopHead(records);
    run.ListRecordNumber();
    if (EndsBlock(*record, thread.mode)) return true;
    block.Take(*record);
  }
}

void post_EndThreadCycle(PostRun &run) { post_LeaveCycle(run); }

std::string post_DropFeedrateMacros(const PostMacroLine &line) {
  if (!line.namesFeed) return std::string(line.source);
  return post_ReduceLine(line, [](PostSlot slot) {
    return post_IsOneOf(slot, Feedrate, FeedrateBlk) ? PostKeep::Nothing : PostKeep::Name;
  });
}
