// The buttons that send a command to the server as a line of chat, as administrators do.
#pragma once

class Options_BaseGizmo;

// Sends CAPTION2, followed by the name of the selected driver if the command needs one.
void SendNetworkInstruction(Options_BaseGizmo* caller);
