// The operations' commands, joined with their sheets.
#pragma once

#include "CmdTargets/operations/MopMan.h"

class CMainFrame;

// Declares the sheet of a type that needs the document, and so stands in a folder above.
struct DocumentSheet {
  DocumentSheet(MopType type, OperationSheet sheet);
};

// Opens the operation's sheet, and does what the user says there.
void EditOperation(MopRecord &op);

// Edits the operation's own clearance, in the sheet "Clearance Control".
void EditOperationClearance(MopRecord &op);

// From now on what a modeless sheet asks of the frame is done.
void TakeSheetRequests(CMainFrame &frame);
