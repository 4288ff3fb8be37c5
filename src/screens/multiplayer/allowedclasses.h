// The filter of vehicle classes on the host's page, with the lists "GOODLIST" and "BADLIST" of those in it
// and out of it. Each command gets the widget that runs it, or none.
#pragma once

class Options_BaseGizmo;

void AddToMultiplayerFilter(Options_BaseGizmo* caller);
void RemoveFromMultiplayerFilter(Options_BaseGizmo* caller);
void FillMultiplayerFilter(Options_BaseGizmo* caller);
void EmptyMultiplayerFilter(Options_BaseGizmo* caller);
void InvertMultiplayerFilter(Options_BaseGizmo* caller);
