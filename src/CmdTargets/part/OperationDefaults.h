// OperationDefaults: the blocks that a new operation starts from. At first they are those of MopDefaults.h, and then
// those that the user last confirmed for that kind, or a related one, in that unit. They are not saved.
//
// A step of Drilling or Engraving that was left alone, and only shortened for a small tool, isn't among them: the last
// one that was chosen stays, and how wide the tool was for which that was.
//
// For Drilling marks belong to their tool, and holes to the part: who has marked holes goes on marking, and every other
// tool makes the last hole again. So a correction of that counts, too, and what a part holds that is opened. Only the
// depth that was typed for a reamer is the next reamer's, until another hole is drilled. A shallow hole that a wide or
// a flat drill makes without the tool tip, as for a hinge, is both: its tool makes it again, and others go as deep. But
// narrow drills keep the tip, for they may well go through.
#pragma once

#include <cmath>
#include <map>
#include <vector>

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/machining/mop.h"

// How wide a tool cuts, at its tip and at most.
struct ToolWidth {
  double tip = 0, most = 0;
};
ToolWidth defaults_WidthOf(const ToolEntry &tool);

// Of the tools for which the steps were chosen. Only Engraving has one of its own for its finishing levels.
struct StepWidths {
  StepWidths(const ToolWidth &all = {}) : rough(all), finish(all) {}
  ToolWidth rough, finish;
};

// From where the heights of an operation count.
struct HeightZero {
  ObjectId setMcs = 0;  // its birth; 0 for the machine's own zero, also behind a turned table
  CoordFrame frame;
  double partTop = NAN;  // of the part's surfaces, if there are any
};

// Whether a drilling only spots or sinks holes that another tool makes. Of a sheet it may be the hole itself; a shallow
// hole, as for a magnet, is none.
bool defaults_IsMark(const MopRecord &op);

struct LastDrilling {
  MopHoleParams hole;
  ToolWidth width;  // of the drill for which its step was chosen; the usual one for the values of MopDefaults.h
};

class OperationDefaults {
 public:
  // The blocks of the strategy, the hole or the rotation, as the type has them. The hole of Drilling depends on the
  // tool, and comes from DrillingWith.
  MopBlocks Get(MopType type, UnitMode units) const;
  // For the steps of MopDefaults.h the usual one.
  StepWidths WidthsOf(MopType type, UnitMode units) const;
  // From where the heights in them count; none for those of MopDefaults.h.
  std::optional<HeightZero> ZeroOf(MopType type, UnitMode units) const;
  // A rotation always starts from zero, and a facing without a depth and a top: each face has its own.
  void Remember(UnitMode units, const HeightZero &zero, const MopRecord &op);

  // Whether the "Top (T)" of a new one, which is remembered, was typed on a lower side of the part, before the table
  // turned. On a side where it was accepted it never is.
  bool HasTopOfLowerSide(const HeightZero &zero, UnitMode units, const MopRecord &op) const;
  void AcceptTop(UnitMode units, const HeightZero &zero, const MopRecord &op);

  // What Drilling starts from with this tool.
  LastDrilling DrillingWith(const ToolEntry &tool, UnitMode units) const;
  // Of an operation that is made, or comes from a file. Passes over other kinds. Of one that is there already `before`
  // has the old values: who only looks at it, or corrects an older hole, goes on with the last one. Only the drill of a
  // shallow hole makes it again as it was corrected.
  void RememberDrilling(UnitMode units, const MopRecord &op, const MopRecord *before = nullptr);

  // Of every kind that was confirmed.
  template <class Change>
  void ChangeCuts(UnitMode units, Change &&change) {
    for (auto &[key, cut] : cuts) {
      if (key.second == units) change(key.first, cut);
    }
  }
  // Each Set MCS has moved with the part.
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
  // Of the tools that have last made one, or a shallow hole.
  std::map<std::pair<std::string, UnitMode>, LastDrilling> marks;
  std::map<UnitMode, double> lastMarkDepths;  // since the last hole
  std::map<UnitMode, LastDrilling> lastCentrings, lastHoles;
  std::map<UnitMode, std::int32_t> lastTips;      // what was last chosen for a hole that wasn't shallow
  std::map<UnitMode, LastDrilling> lastInSheets;  // holes that may be marks: they count until there are others
  std::map<UnitMode, double> reamedDepths;        // that were typed since the last hole
};

// What a new operation can't have from the last one, because it depends on the tool: the pitch of its thread, the hand
// of its tap, how wide it can countersink, what a larger tool has left to it, and the steps that suited a wider one.
void defaults_SuitTool(const ToolEntry &tool, const StepWidths &last, MopType type, MopBlocks &blocks);
// For an operation that gets another tool only the hand and the steps: threads and countersinks belong to the part.
void defaults_SuitOtherTool(const ToolEntry &tool, const StepWidths &last, MopType type, MopBlocks &blocks);
