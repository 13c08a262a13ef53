/*
 * Runs the application and passes its result on as exit code.
 */
#include "cppfiles/app/CLumApp.h"

int main(int argc, char **argv) { return CLumApp(argc, argv).Run(); }
