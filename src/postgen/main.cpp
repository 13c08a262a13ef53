/*
 * Runs the application if there is a display; otherwise it prints a line to stderr and returns 0.
 */
#include <cstdio>

#include "postgen/CPPGApp.h"

int main(int argc, char **argv) {
  if (Application::HasDisplay()) return CPPGApp(argc, argv).Run();
  std::fputs("QXPostGen: no display\n", stderr);
  return 0;
}
