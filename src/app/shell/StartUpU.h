// Start and end of the program: creates the global objects in their order, shows the main window,
// runs the event loop and takes everything down in reverse.
#pragma once

int RunProgram(int argc, char** argv);
