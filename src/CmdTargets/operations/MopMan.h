// CMopMan: makes, edits and regenerates operations. One road serves every kind:
//
//   1. its needs are checked, each with its message (OperationRules.h);
//   2. unless it is regenerated, a sheet edits copies of its blocks;
//   3. for Generate a fresh toolpath is computed, in the machining frame (Workbench.h), and finished;
//   4. only then the operation changes and the views are told. A failure or a cancel leaves it as it was.
//
//   QX_TRY(mopMan.DefineOperation(MopType::ParallelFinishing, [](MopType, MopBlocks &blocks, const MopSheetRequest &) {
//     blocks.strategy->cut.stepoverPercent = 10;
//     return SheetOutcome::Generate;
//   }));
//
// Failures are reported here. A refusal is BadArgument; a sheet that was cancelled is Aborted, without a message.
// So are the remarks of the engine (remarks.h); about a doubt a sheet's Generate asks, and may show the sheet again.
// That of an edit, and of Drilling, also comes again when the computation fails or is cancelled.
// The part holds the operations (PartModel.h). OperationEdits.h has the changes that compute nothing.
#pragma once

#include "CmdTargets/operations/MopDraft.h"
#include "CmdTargets/operations/Workbench.h"

// Of the menu command that makes it; None and 0 where there is none.
MopType mopman_GetOperationType(int commandId);
int mopman_GetCommandId(MopType type);
// Whether such operations can be made and computed.
bool mopman_IsAvailable(MopType type);

// As mop_GetOutdatedParts, without the feeds where the toolpath does not hold them.
unsigned mopman_OutdatedPartsOfToolpath(const MopRecord &op);

struct RegenerateResult {
  Status status = Status::Ok;  // of the first failure
  const MopRecord *failed = nullptr;
};

class CMopMan {
 public:
  explicit CMopMan(PartModel &model) : part(model), workbench(model) {}

  // A new one, with the current tool, the selected curves and the values last confirmed for its kind. It goes to the
  // place of insertion and becomes the current operation.
  Status DefineOperation(MopType type, const OperationSheet &sheet);
  // It keeps its name, tool and regions. After Save it keeps its toolpath too, which is then out of date.
  Status EditOperation(MopRecord &op, const OperationSheet &sheet);

  // The end of a modeless sheet. For Set MCS the frame is that of the entry "MCS" at this moment.
  Status OnMopGenerate(const MopSheetRequest &request);
  Status OnMopSave(const MopSheetRequest &request);

  // These ask before they replace a toolpath that was edited by hand: "Generate All" once for all, and No keeps them.
  // The batch keeps one if nothing else has changed, and leaves a remark either way.

  // From its own blocks. When only its feeds have changed, and the toolpath does not hold them, nothing is computed.
  Status RegenerateOperation(MopRecord &op);
  // "Generate All": of several selected operations those, else really all.
  RegenerateResult GenerateAll();
  // Each is simulated too; only a cancel stops it. What was chosen for the next operation stays.
  RegenerateResult RegenerateOperations(OperationSelection operations);
  // For the batch: every one is computed, none simulated but for re-roughing, and the first failure stops it. It leaves
  // the remarks to the caller.
  RegenerateResult RecomputeAll();
  // "Simulate To End".
  void SimulateOperations(OperationSelection operations);

  // What a new re-roughing would follow: the nearest operation before it that cuts, or null.
  MopRecord *GetReferenceOperation() const;

 private:
  Status RunSheet(const std::shared_ptr<MopDraft> &draft);
  Status TakeRequest(const MopSheetRequest &request, SheetOutcome outcome);
  Status Confirm(const std::shared_ptr<MopDraft> &draft, SheetOutcome outcome);
  bool WouldReplaceEdits(const MopRecord &op) const;
  Status Refresh(MopRecord &op);
  Status Recompute(MopRecord &op);
  Status Compute(MopDraft &draft);
  bool FitsWithoutStock(MopDraft &draft);
  void Commit(MopDraft &draft);
  void EndRun(const OperationSelection &operations, const NextChoice &choice);

  PartModel &part;
  Workbench workbench;
};
