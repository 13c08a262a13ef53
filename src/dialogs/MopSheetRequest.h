// What a modeless operation sheet is opened with, and hands to the main frame when the user generates or saves.
// The blocks, regions and operation that it points to are the document's.
#pragma once

#include <string>

#include "cfiles/machining/MopParams.h"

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
};

enum MopSheetMessage {
  WM_MOP_GENERATE = 0x8001,  // make or update the operation, and compute its toolpath
  WM_MOP_SAVE = 0x8003,      // without the toolpath
};
