// The small dialogs of the toolpath editor. Each asks for its numbers, and on OK has the editor do the edit.
// The editor has a toolpath.
#pragma once

class ToolpathEditor;

void AskArcFit(ToolpathEditor &editor);
void AskInstanceXY(ToolpathEditor &editor);
void AskInstanceZ(ToolpathEditor &editor);
void AskMoveInZ(ToolpathEditor &editor);
void AskReduction(ToolpathEditor &editor);
// Modeless.
void AskTransform(ToolpathEditor &editor);
