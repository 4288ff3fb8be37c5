// The commands of the multiplayer pages. Each gets the widget that runs it, or none.
#pragma once

class Options_BaseGizmo;

// The filter of vehicle classes, and the page's lists "GOODLIST" and "BADLIST" of those in it and out of it.
void AddToMultiplayerFilter(Options_BaseGizmo* caller);
void RemoveFromMultiplayerFilter(Options_BaseGizmo* caller);
void FillMultiplayerFilter(Options_BaseGizmo* caller);
void EmptyMultiplayerFilter(Options_BaseGizmo* caller);
void InvertMultiplayerFilter(Options_BaseGizmo* caller);

void InitiateMultiplayerJoin(Options_BaseGizmo* caller);
void SendNetworkInstruction(Options_BaseGizmo* caller);  // its CAPTION2, as a line of chat
