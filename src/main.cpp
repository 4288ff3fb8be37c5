// Entry point of the program.
#include "game/startup.h"

int main(int argc, char** argv) { return RunProgram(JoinArguments(argc, argv)); }
