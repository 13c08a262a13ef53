// The sheet of every operation, behind one function.
//
//   MopBlocks copies = operation;
//   if (RunOperationSheet(operation.type, copies, {.metric = true, .part = box}) == SheetOutcome::Generate) ...
//
// The pages are in a folder for each family, whose first header names its sheets: roughing/, finishing/, planar/ (the
// 2.5-axis operations), holes/ and rotary/. What several pages have is in groups/, what they show in pictures/. The
// dialogs of the document's own records are in settings/; spare/ has pages that no sheet shows.
#pragma once

#include "cfiles/machining/MopCodes.h"
#include "cfiles/machining/MopSheetRequest.h"
#include "dialogs/SheetScene.h"

struct MopBlocks;

// The blocks that the type has must be there, and change only on Generate and Save; a type without a sheet gives
// Cancel.
//
// Only a modeless sheet uses `request`. It edits the two blocks that this points to, or else those of `blocks`; they
// have to live until the request has been handled or the sheet is closed.
SheetOutcome RunOperationSheet(MopType type, MopBlocks &blocks, const SheetScene &scene, MopSheetRequest request = {});
