// What a modeless operation sheet is opened with, and hands to the main frame when the user generates or saves.
// The operation that it points to is the document's, and may be gone by then.
#pragma once

#include <memory>
#include <string>

#include "cfiles/machining/MopParams.h"

struct MopDraft;
struct MopRecord;
struct MopRegionList;

struct MopSheetContext {
  MopClearanceParams *clearance = nullptr;
  MopFeedsSpeeds *feedsSpeeds = nullptr;
  MopRegionList *regions = nullptr;
  MopRecord *operation = nullptr;  // the one being edited; null for a new one
};

struct MopSheetRequest {
  int commandId = 0;                  // of the menu; it tells the type of the operation
  std::string name;                   // of a new operation; empty when one is edited
  MopCutParams *cutParams = nullptr;  // the pages edit this block and the next; null for "Set MCS"
  MopEntryExitParams *entryExitParams = nullptr;
  MopSheetContext context;
  std::shared_ptr<MopDraft> draft;  // the manager's; what the pointers above lead to lives as long as it does
};

enum class SheetOutcome {
  Generate,
  Save,
  Cancel,
  Open,  // the sheet is modeless: the main frame will get the request, unless the user cancels
};

enum MopSheetMessage {
  WM_MOP_GENERATE = 0x8001,  // make or update the operation, and compute its toolpath
  WM_MOP_SAVE = 0x8003,      // without the toolpath
};
