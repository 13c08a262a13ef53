// The dialogs of the document's own records. Each is given its record and knows no document. The two that the CAD
// commands and the toolpath editor open have headers of their own: CPartingPlaneDlg.h and ReduceToolpathDlg.h.
#pragma once

#include <functional>
#include <string>

struct MachineRecord;
struct MopClearanceParams;

struct MachineChanged {
  // After every change of the machine; `live` while the view should show its axes.
  std::function<void(bool live)> show;
  // When the user has said OK.
  std::function<void(const MachineRecord &before)> keep = [](const MachineRecord &) {};
};

// Modeless. Both change the machine as the user works, and put all of it back unless he ends with OK. The record has
// to outlive the sheet.
void OpenMachineSetup(MachineRecord &machine, MachineChanged changed);
void OpenTableRotationParams(MachineRecord &machine, MachineChanged changed);

enum class ClearanceEdit {
  Cancelled,
  Same,  // the blocks were stored with new ids, and the heights in force are as before
  Changed,
};

// Either block may be null. Choosing an absolute height below `lowestAbsolute` beeps.
ClearanceEdit EditClearance(MopClearanceParams *threeAxis, MopClearanceParams *fourthAxis, double lowestAbsolute);

// Code page 1252, but for the path, which is UTF-8. The last two are only shown.
struct OperationProperties {
  std::string name, programNumber, comments, outputFile, outputDate;
};

// False when the user cancels. A text that he leaves alone keeps its bytes.
bool EditOperationProperties(OperationProperties &properties);
