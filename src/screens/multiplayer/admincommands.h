// The buttons that send a command to the server as a line of chat, as administrators do.
#pragma once

class Options_BaseGizmo;

void SendNetworkInstruction(Options_BaseGizmo* caller);  // CAPTION2, and the selected driver if it needs one
