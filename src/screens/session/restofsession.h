// Runs the loaded session to its end at once.
#pragma once

class Options_Screens;

// Afterwards every vehicle has finished and the session is over. The menus, when given, are drawn meanwhile.
void SimulateRestOfSession(Options_Screens* screens);
