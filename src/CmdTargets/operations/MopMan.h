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
// Tells the user of failures, and shows the remarks of the engine (remarks.h). A refusal is BadArgument; a cancelled
// sheet is Aborted, without a message. If the engine doubts a value, Generate asks whether to go back to the sheet.
// The sheet of an edit, or of a new drilling, also comes back when the computation fails or is cancelled.
// The part holds the operations (PartModel.h). OperationEdits.h has the changes that compute nothing.
#pragma once

#include "CmdTargets/operations/MopDraft.h"
#include "CmdTargets/operations/Workbench.h"

// The type of operation that a menu command makes, and the command that makes a type; None and 0 if there is none.
MopType mopman_GetOperationType(int commandId);
int mopman_GetCommandId(MopType type);
// Whether operations of this type can be made and computed.
bool mopman_IsAvailable(MopType type);

// What mop_GetOutdatedParts returns, but without the feeds if the toolpath doesn't hold them.
unsigned mopman_OutdatedPartsOfToolpath(const MopRecord &op);

struct RegenerateResult {
  Status status = Status::Ok;  // of the first failure
  const MopRecord *failed = nullptr;
};

class CMopMan {
 public:
  explicit CMopMan(PartModel &model) : part(model), workbench(model) {}

  // Makes a new operation, with the current tool, the selected curves and the values last confirmed for its type. It
  // goes where PartModel::AddOperation puts it, and becomes the current operation.
  Status DefineOperation(MopType type, const OperationSheet &sheet);
  // Edits an operation, which keeps its name, tool and regions. After Save it also keeps its toolpath, which is then
  // out of date.
  Status EditOperation(MopRecord &op, const OperationSheet &sheet);

  // Call these when the user confirms a modeless sheet. Set MCS takes the frame that the entry "MCS" has at this
  // moment.
  Status OnMopGenerate(const MopSheetRequest &request);
  Status OnMopSave(const MopSheetRequest &request);

  // Before the functions below replace toolpaths that were edited by hand, they ask: "Generate All" once for all of
  // them, and No keeps them. Only RecomputeAll doesn't ask: it keeps such a toolpath unless it is out of date, and
  // leaves a remark either way.

  // Regenerates an operation from its own blocks. If only its feeds have changed, and the toolpath doesn't hold them,
  // nothing is computed.
  Status RegenerateOperation(MopRecord &op);
  // The command "Generate All": regenerates the selected operations if there are several, else all.
  RegenerateResult GenerateAll();
  // Regenerates and simulates these operations. Goes on after a failure, but not after a cancel. What the user has
  // chosen for the next operation stays chosen.
  RegenerateResult RegenerateOperations(OperationSelection operations);
  // For the batch: computes all operations, and stops at the first failure. Simulates only what a re-roughing needs.
  // The caller shows the remarks.
  RegenerateResult RecomputeAll();
  // The command "Simulate To End".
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
