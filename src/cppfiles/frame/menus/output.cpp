/*
 * Lists the commands for running a simulation and for posting a program, as two menus of ids and
 * labels.
 */
#include "cppfiles/frame/menus/mainmenu.h"

// 32874 is declared with the display commands of the view and is enabled only while the stock is
// shown.
Menu SimulateMenu() {
  return {"S&imulate",
          {{62021, "Simulate"},
           {61463, "Step"},
           {33013, "Step Z Levels"},
           {61464, "Pause"},
           {34011, "&Stop"},
           kSeparator,
           {61465, "Simulate To End"},
           {33073, "Simulate Until"},
           {61466, "Rewind"},
           kSeparator,
           {33075, "&Compare Part/Stock Models"},
           {32874, "Reset Cut Stock Color"}}};
}

// O is the access key because PartMenu already uses P.
Menu PostMenu() {
  return {"P&ost",
          {{61471, "Post Process"},
           {33255, "Post to MCU"},
           kSeparator,
           {34008, "Send to &DNC"},
           {34009, "&Edit Program"},
           kSeparator,
           {32947, "&Set Post Options"},
           {32901, "Set Post-Processors Folder"},
           {34007, "Post Processor &Generator"},
           {34010, "Machine &Configuration"}}};
}
