// FennPrint [FILE]
#include <cstdio>

#include "fennprint/MachinePrintApp.h"

int main(int argc, char **argv) {
  // Asked before Qt starts, which would end the program without a display.
  if (!Application::HasDisplay()) {
    std::fputs("FennPrint needs a display.\n", stderr);
    return 1;
  }
  const CMachinePrintApp application(argc, argv);
  // Without an argument value gives an empty string.
  CMachinePrintApp::Run(application.arguments().value(1));
  return 0;
}
