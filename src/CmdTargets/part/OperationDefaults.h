// OperationDefaults: the blocks that a new operation starts from. At first they are those of MopDefaults.h, and then
// those that the user last confirmed for that kind, or a related one, in that unit. They are not saved.
//
// In Drilling and Engraving a step that was only shortened for a narrower tool, and left alone by the user, isn't
// remembered. The step that was last chosen stays, and with it the width of the tool for which it was chosen.
//
// What Drilling starts from depends on the tool:
// - A tool that has made marks, or holes as shallow as for a magnet or a hinge, starts from the last one that it made,
//   until it drills a deeper hole.
// - A new centre drill starts from the last mark of another one, or else goes at most as deep as its pilot is long.
// - Every other tool starts from the last hole, also if that was corrected since, or came with a part file.
// - A reamer starts from the last hole, too, but with the depth that was typed for a reamer since then, if any.
//   What a reamer makes never counts as the last hole.
// - A hole for a hinge, which a wide or a flat drill makes without its tip, also counts as the last hole. But whether a
//   narrow drill adds its tip stays as it was before that hole, for it may well go through.
#pragma once

#include <cmath>
#include <map>
#include <vector>

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/machining/mop.h"

// How wide a tool cuts, at its tip and at most.
struct ToolWidth {
  double tip = 0, most = 0;
  bool isShaped = false;  // a tapered or user-defined mill, as for chamfers and mouldings
};
ToolWidth defaults_WidthOf(const ToolEntry &tool);

// The widths of the tools for which the steps were chosen. The two differ only in Engraving, where the levels of
// roughing and finishing may have been chosen for different tools.
// `rough.isShaped` tells whether the Stock was typed for a shaped mill: one that only took over the Stock of a fit
// doesn't count.
struct StepWidths {
  StepWidths(const ToolWidth &all = {}) : rough(all), finish(all) {}
  ToolWidth rough, finish;
};

// The zero from which the heights of an operation are measured.
struct HeightZero {
  ObjectId setMcs = 0;  // its birth; 0 for the machine's own zero, also behind a turned table
  CoordFrame frame;
  double partTop = NAN;  // of the part's surfaces, if there are any
};

// Whether a drilling only spots or countersinks holes that another tool makes. Every depth up to the length of the
// drill's point counts as a mark, though it may go through a sheet. A shallow hole, as for a magnet, is no mark.
bool defaults_IsMark(const MopRecord &op);

struct LastDrilling {
  MopHoleParams hole;
  ToolWidth width;  // of the drill for which its step was chosen; the usual one for the values of MopDefaults.h
};

class OperationDefaults {
 public:
  // The blocks that a new operation of this type starts from: its strategy, hole or rotation. For Drilling take the
  // hole from DrillingWith, since it depends on the tool.
  MopBlocks Get(MopType type, UnitMode units) const;
  // The widths of the tools for which the steps in these blocks were chosen. The steps of MopDefaults.h are for the
  // usual width.
  StepWidths WidthsOf(MopType type, UnitMode units) const;
  // The zero from which the heights in these blocks are measured; none while they are those of MopDefaults.h.
  std::optional<HeightZero> ZeroOf(MopType type, UnitMode units) const;
  // Remembers the blocks of a new operation that the user has confirmed, and the zero from which its heights are
  // measured. It leaves out rotations, the hole of Drilling (RememberDrilling), and the depth and the top of a facing:
  // each face has its own.
  void Remember(UnitMode units, const HeightZero &zero, const MopRecord &op);
  // Call this when the newest operation of its kind has got another tool: its Stock now counts as typed for that tool.
  void NoteOtherTool(UnitMode units, const ToolWidth &before, const MopRecord &op);

  // Whether the "Top (T)" that a new operation takes over was typed on a lower side of the part, before the table
  // turned. False on a side for which AcceptTop was called.
  bool HasTopOfLowerSide(const HeightZero &zero, UnitMode units, const MopRecord &op) const;
  void AcceptTop(UnitMode units, const HeightZero &zero, const MopRecord &op);

  // What Drilling starts from with this tool.
  LastDrilling DrillingWith(const ToolEntry &tool, UnitMode units) const;
  // Remembers the hole of a drilling that was made, edited or read from a file. Other operations are ignored. For an
  // edited drilling `before` has the old values. If nothing was changed, or an older hole was corrected, the last hole
  // stays the last; but a drill whose last hole was that older, shallow one starts from the corrected hole.
  void RememberDrilling(UnitMode units, const MopRecord &op, const MopRecord *before = nullptr);

  // Calls `change(type, cut)` for each remembered cut block in this unit.
  template <class Change>
  void ChangeCuts(UnitMode units, Change &&change) {
    for (auto &[key, cut] : cuts) {
      if (key.second == units) change(key.first, cut);
    }
  }
  // Call this when the part has moved, and every Set MCS with it: the remembered zeros follow.
  void MoveZeros(UnitMode units, const Vec3 &way);

 private:
  using Key = std::pair<MopType, UnitMode>;

  // A side of the part, and how far its surfaces rise above the "Top (T)" there.
  struct TopSide {
    Vec3 up;
    double above = 0;
  };

  static TopSide SideOf(const HeightZero &zero, const MopCutParams &cut);
  bool IsTopLeftAlone(const Key &key, const HeightZero &zero, const MopCutParams &cut) const;
  bool IsOlderHole(UnitMode units, const MopRecord &op) const;
  bool BecomesLastHole(UnitMode units, const MopRecord &op, const MopRecord &before) const;
  void CorrectOlderHole(UnitMode units, const MopRecord &op, const MopRecord &before);
  void RememberMark(UnitMode units, const MopRecord &op, const LastDrilling &last);
  void RememberReamed(UnitMode units, const MopRecord &op);

  std::map<Key, MopCutParams> cuts;
  std::map<Key, MopEntryExitParams> entryExits;
  std::map<Key, MopHoleParams> holes;
  std::map<UnitMode, MopHoleAuxParams> holeAuxes;
  std::map<Key, StepWidths> widths;
  std::map<Key, HeightZero> zeros;
  std::map<Key, std::vector<TopSide>> topSides;  // where it was typed, and then where it was accepted
  // What a tool starts from that has last made a mark or a shallow hole, by the tool's name.
  std::map<std::pair<std::string, UnitMode>, LastDrilling> marks;
  std::map<UnitMode, double> lastMarkDepths;  // since the last hole
  std::map<UnitMode, LastDrilling> lastCentrings, lastHoles;
  std::map<UnitMode, std::int32_t> lastTips;      // what was last chosen for a hole that wasn't shallow
  std::map<UnitMode, LastDrilling> lastInSheets;  // holes that may be marks: they count until there are others
  std::map<UnitMode, double> reamedDepths;        // that were typed since the last hole
};

// Suits the blocks of a new operation to its tool. The last operation can't tell what depends on the tool: the pitch of
// a thread, the hand of a tap, how wide a countersink can be, what a larger tool has left to this one, the steps, if
// they suited a wider tool, and in profiles the Stock below 0 of a chamfer or a moulding.
void defaults_SuitTool(const ToolEntry &tool, const StepWidths &last, MopType type, MopBlocks &blocks);
// Suits the blocks of an operation that gets another tool. Only the hand of a tap and the steps change: threads and
// countersinks belong to the part.
void defaults_SuitOtherTool(const ToolEntry &tool, const StepWidths &last, MopType type, MopBlocks &blocks);
