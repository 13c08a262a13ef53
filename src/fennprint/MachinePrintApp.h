// CMachinePrintApp: FennPrint, which sends a prepared machine file to a printer queue. It is one dialog, and remembers
// the printer from run to run.
#pragma once

#include "classlib/Application.h"

class CMachinePrintApp : public Application {
 public:
  CMachinePrintApp(int &argc, char **argv) : Application(argc, argv, "FennPrint") {}

  // Shows the dialog until it closes; with a file, sending starts at once.
  static void Run(const QString &file);
};
