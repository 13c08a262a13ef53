// The operations' commands, joined with their sheets.
#pragma once

class CMainFrame;
struct MopRecord;

// Opens the operation's sheet, and does what the user says there.
void EditOperation(MopRecord &op);

// From now on what a modeless sheet asks of the frame is done.
void TakeSheetRequests(CMainFrame &frame);
