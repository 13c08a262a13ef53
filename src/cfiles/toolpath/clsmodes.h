// A move means nothing without what was said before it: its speed, the spindle, whether it is a hole of a cycle. So an
// edit that takes moves out of their order has to say these things again. ClsModes knows what is in force at a place of
// a toolpath, and ClsComposer builds a new run of records in which each move can be given the modes that it had.
#pragma once

#include <array>

#include "cfiles/toolpath/cls.h"

enum class ClsRole {
  Plain,  // acts once, where it stands
  Mode,   // holds until the next of its sort
  Block,  // opens or closes a hole cycle, a helix or a spiral
};

// Points to the records that it was shown, null where there was none.
struct ClsModes {
  // The last marker, COLOR record and RAPID or FEDRAT, in their order: the last of them sets the speed.
  std::array<const ClsRecord *, 3> speeds{};
  // The last keywords LOADTL, SPINDL, COOLNT and CUTCOM.
  const ClsRecord *tool = nullptr, *spindle = nullptr, *coolant = nullptr, *cutcom = nullptr;
  // What opened the block: a CYCLE, as a record or a keyword; or HELIX/START or SPIRAL/START and its two records.
  std::array<const ClsRecord *, 3> block{};

  // To be called for every record, in order.
  ClsRole Note(const ClsRecord &record);

  bool InBlock() const { return block[0]; }
  bool InCycle() const;
  bool IsCrossing() const;  // at rapid or transfer speed
  bool operator==(const ClsModes &) const = default;
};

// Turns CUTCOM/LEFT into CUTCOM/RIGHT and back; other records stay.
void cls_SwapCutcomSide(ClsRecord &record);

class ClsComposer {
 public:
  // The records will follow a place at which these modes hold.
  explicit ClsComposer(const ClsModes &before = {}) : current(before) {}

  // A copy.
  ClsRecord &Append(const ClsRecord &record);
  void AppendMarker(MotionCode code);

  // Append what it takes for the next move to have the wanted modes. A move for which no speed was ever set becomes a
  // cut, never a rapid.
  void Restore(const ClsModes &wanted);
  void RestoreSettings(const ClsModes &wanted);  // all but speed and block
  // The next Restore says speed and compensation again even if they seem to hold.
  void Distrust() { distrusted = true; }

  void OpenBlock(const ClsModes &wanted);
  void CloseBlock();

  const ClsModes &Modes() const { return current; }
  ClsToolpath &Composed() { return composed; }

 private:
  void AppendKeyword(std::string_view keyword, std::string_view text);
  void AppendCutIfNeeded(const ClsModes &wanted);
  void RestoreSpeed(const ClsModes &wanted);

  ClsToolpath composed;
  ClsModes current;
  bool distrusted = false;
};
