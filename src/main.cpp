/*
 * Hands the command line to RunProgram, whose result becomes the exit code.
 */
#include "app/shell/StartUpU.h"

int main(int argc, char** argv) {
  return RunProgram(argc, argv);
}
