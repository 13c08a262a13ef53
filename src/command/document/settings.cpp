// The commands that edit the machine, the clearance and an operation's texts.
#include "dialogs/settings/settings.h"

#include <algorithm>
#include <cfloat>
#include <utility>

#include "CmdTargets/operations/LowClearances.h"
#include "CmdTargets/operations/OperationEdits.h"
#include "CmdTargets/operations/RotarySetup.h"
#include "cfiles/base/geometry/bs.h"
#include "command/document/operations.h"
#include "cppfiles/frame/handlers.h"

namespace {

// The user may type any length. An axis without one stays as it was.
void MakeAxesUnit(const MachineRecord &before, MachineRecord &machine) {
  if (bs_Normalize(machine.primaryAxis) != Status::Ok) machine.primaryAxis = before.primaryAxis;
  if (bs_Normalize(machine.secondaryAxis) != Status::Ok) machine.secondaryAxis = before.secondaryAxis;
}

// The functions that update the part while its machine is edited. The part counts as changed only with OK. But what is
// generated while the sheet is open takes the machine as it is at that moment.
MachineChanged FollowMachine() {
  const MachineRecord before = Doc().machine;
  const auto show = [before, last = before, opened = NextObjectId()](bool live) mutable {
    MakeAxesUnit(before, Doc().machine);
    rotary_OutdateWhatTurns(std::exchange(last, Doc().machine), opened, Doc());
    Doc().viewExtras.liveEdit = live;
    Doc().UpdateAllViews(HintRepaint);
  };
  const auto keep = [before](const MachineRecord &atLastOk) {
    MakeAxesUnit(before, Doc().machine);
    rotary_FollowMachine(atLastOk, Doc());
  };
  return {show, keep};
}

// The top of what there is; without anything every height is too low.
double LowestAbsoluteClearance(const MopRecord *op = nullptr) {
  if (Doc().GetObjectCount() == 0 && !Doc().GetStock()) return DBL_MAX;
  MopClearanceParams tops;
  Doc().GetClearanceExtents(op, tops);
  return std::max(tops.partTop, tops.stockTop);
}

void OnClearanceControl() {
  MachiningDefaults &defaults = Doc().GetDefaults();
  const MachiningDefaults before = defaults;
  if (EditClearance(&defaults.clearance, &defaults.clearance4, LowestAbsoluteClearance()) == ClearanceEdit::Changed) {
    Doc().UpdateAllViews(HintClearanceChanged);
    clearances_OfferHigher(before, Doc());
  }
}

void OnOperationProperties() {
  MopRecord &op = *Doc().GetCurrentOperation();
  OperationProperties texts{op.name, op.partNumber, op.comment, op.outputPath, op.postDate};
  if (EditOperationProperties(texts)) mopedit_SetTexts({texts.name, texts.programNumber, texts.comments}, op, Doc());
}

const Command kSetupMachine{{.id = 33224, .name = "Setup Machine", .prompt = "Setup Machine Tool", .run = [] {
                               OpenMachineSetup(Doc().machine, FollowMachine());
                             }}};
const Command kTableRotation{{.id = 34006,
                              .name = "Table Rotation Params",
                              .prompt = "Set 4th Axis Table Rotation Params",
                              .enabled = [] { return Doc().GetObjectCount() > 0; },
                              .run = [] { OpenTableRotationParams(Doc().machine, FollowMachine()); }}};
const Command kClearance{
    {.id = 32836, .name = "Clearance Control", .prompt = "Specify Clearance Control", .run = OnClearanceControl}};
const Command kProperties{{.id = 31244,
                           .name = "Properties",
                           .prompt = "Name, program number and comments of the operation",
                           .enabled = [] { return Doc().GetCurrentOperation() != nullptr; },
                           .run = OnOperationProperties}};

}  // namespace

void EditOperationClearance(MopRecord &op) {
  MopClearanceParams *threeAxis = &*op.clearance, *fourthAxis = nullptr;
  if (mop_IsFourthAxis(op)) std::swap(threeAxis, fourthAxis);
  if (EditClearance(threeAxis, fourthAxis, LowestAbsoluteClearance(&op)) != ClearanceEdit::Cancelled) {
    Doc().NoteOperationEdit();
    Doc().UpdateAllViews(HintClearanceChanged);
  }
}
