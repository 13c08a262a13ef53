#include "cppfiles/document/PostChecks.h"

#include <map>
#include <optional>

#include "CmdTargets/operations/MopMan.h"
#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/Machine.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

auto ShapeOf(const ToolEntry &entry) {
  const CuttingTool &tool = Tool_Record(entry);
  const int kind = entry.mill ? static_cast<int>(entry.mill->shape) : static_cast<int>(entry.drill->kind);
  return std::tuple(kind, tool.radius, tool.cornerRadius, tool.taperAngle, tool.tipAngle, tool.threadPitch,
                    entry.mill ? entry.mill->profileFile : "", entry.drill ? entry.drill->tipDiameter : 0);
}

std::string NameOf(const ToolEntry &entry) { return text_Cp1252ToUtf8(Tool_Record(entry).name); }

void AddUnfitToolpaths(const OperationSelection &operations, std::vector<PostObjection> &objections) {
  std::string names;
  bool any = false;
  for (const MopRecord *op : operations) {
    if (post_IsToolpathUnfit(*op)) names += (std::exchange(any, true) ? ", " : "") + text_Cp1252ToUtf8(op->name);
  }
  if (!any) return;
  objections.push_back({{63009, "These operations have no toolpath or are out of date: %1.  Post anyway?", {names}},
                        {0, "These operations have no toolpath or are out of date: %1.", {names}}});
}

void AddSharedNumber(const OperationSelection &operations, std::vector<PostObjection> &objections) {
  std::map<int, const ToolEntry *> firstWith;
  for (const MopRecord *op : operations) {
    if (!op->tool || !op->toolpath) continue;
    const auto &[number, first] = *firstWith.emplace(Tool_Record(*op->tool).toolNumber, op->tool).first;
    if (ShapeOf(*first) == ShapeOf(*op->tool)) continue;
    const std::vector facts{NameOf(*first), NameOf(*op->tool), std::to_string(number)};
    objections.push_back(
        {{0,
          "The tools %1 and %2 differ but have the same tool number %3; the second would never be loaded.  Post "
          "anyway?",
          facts},
         {0, "The tools %1 and %2 differ but have the same tool number %3; the second would never be loaded.", facts}});
    return;
  }
}

// Degrees, counter-clockwise; 0 without a rotation.
double AngleOf(const MopRecord *turn) {
  if (!turn) return 0;
  return turn->rotation->direction ? -turn->rotation->angle : turn->rotation->angle;
}

// Only a Rotate Table operation turns the table; those behind it count on that.
void AddMissingRotation(const OperationSelection &operations, const OperationRing &all,
                        std::vector<PostObjection> &objections) {
  const MopRecord *needed = nullptr, *posted = nullptr;
  for (const Owned<MopRecord> &op : all) {
    const bool isPosted = std::ranges::count(operations, op.get()) > 0;
    if (op->rotation) needed = op.get();
    if (op->rotation && isPosted) posted = op.get();
    if (!isPosted || !op->toolpath || AngleOf(needed) == AngleOf(posted)) continue;
    const std::vector names{text_Cp1252ToUtf8(op->name), text_Cp1252ToUtf8(needed->name)};
    objections.push_back({{0, "%1 needs the table turned by %2, which is not selected.  Post anyway?", names},
                          {0, "%1 needs the table turned by %2, which is not selected.", names}});
    return;
  }
}

// Of the operations that set up the machine only the last one counts, so a turn of the table drops the zero before it.
void AddLostZero(const OperationSelection &operations, const OperationRing &all,
                 std::vector<PostObjection> &objections) {
  const MopRecord *zero = nullptr, *turn = nullptr;
  for (const Owned<MopRecord> &op : all) {
    if (op->mcsFrame) {
      zero = op->mcsFrame->origin != Vec3{} ? op.get() : nullptr;
      turn = nullptr;
    }
    if (op->rotation) turn = op.get();
    if (!zero || !turn || !op->toolpath || op.get() == turn || std::ranges::count(operations, op.get()) == 0) continue;
    const std::vector names{text_Cp1252ToUtf8(op->name), text_Cp1252ToUtf8(zero->name), text_Cp1252ToUtf8(turn->name)};
    objections.push_back(
        {{0, "%1 does not count from the zero of %2, for %3 stands between them.  Post anyway?", names},
         {0, "%1 does not count from the zero of %2, for %3 stands between them.", names}});
    return;
  }
}

// A table that turns on its own for a tilted frame says so in the program.
bool TurnsFor(const Matrix3 &axes, const MachineRecord &machine) {
  RotarySolution solution;
  if (machine_SolveRotaryAngles(axes, machine, solution) != Status::Ok) return false;
  const RotaryAngles &angles = solution.candidates.front();
  return !bs_IsEqual(angles.primary, 0) || !bs_IsEqual(angles.secondary, 0);
}

// No program moves the zero or clamps the part anew. So all its operations must count from one frame, as it lies on the
// table before that turns.
void AddSecondZero(const OperationSelection &operations, const OperationRing &all, const MachineRecord &machine,
                   std::vector<PostObjection> &objections) {
  CoordFrame table;
  std::optional<CoordFrame> common;
  for (const Owned<MopRecord> &op : all) {
    if (op->rotation) (void)mop_GetSetupFrame(machine, *op, table);
    if (!op->toolpath || op->rotation || std::ranges::count(operations, op.get()) == 0) continue;
    const CoordFrame &frame = op->toolpath->msys;
    if (TurnsFor(frame.axes, machine)) continue;
    const auto turned = [&](const Vec3 &axis) { return ToLocal(table.axes, axis); };
    const CoordFrame onTable{ToLocal(table, frame.origin),
                             {turned(frame.axes.x), turned(frame.axes.y), turned(frame.axes.z)}};
    if (!common) common = onTable;
    if (part_IsSameFrame(onTable, *common)) continue;
    const std::vector name{text_Cp1252ToUtf8(op->name)};
    objections.push_back(
        {{0,
          "%1 needs another zero than the operations before it, or the part clamped in another way.  Post all in one "
          "program?",
          name},
         {0,
          "%1 needs another zero than the operations before it, or the part clamped in another way.  Post it as a "
          "second program.",
          name}});
    return;
  }
}

}  // namespace

bool post_IsToolpathUnfit(const MopRecord &op) {
  const bool editedByHand = op.toolpath && op.toolpath->id > op.id;
  return mopman_OutdatedPartsOfToolpath(op) & ~(editedByHand ? kMopToolpathOutdated : 0);
}

std::vector<PostObjection> post_FindObjections(const OperationSelection &operations, const OperationRing &all) {
  std::vector<PostObjection> objections;
  AddUnfitToolpaths(operations, objections);
  AddSharedNumber(operations, objections);
  AddMissingRotation(operations, all, objections);
  return objections;
}

std::vector<PostObjection> post_FindOtherZeros(const OperationSelection &operations, const OperationRing &all,
                                               const MachineRecord &machine) {
  std::vector<PostObjection> objections;
  AddLostZero(operations, all, objections);
  if (objections.empty()) AddSecondZero(operations, all, machine, objections);
  return objections;
}
