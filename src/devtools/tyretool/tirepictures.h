// What the tyre tool draws into the colour batch.
#pragma once

class QuasiStaticTireModel;
class TireTestRig;

void DrawTireRig(const TireTestRig& rig);               // rim and ring, and the sidewalls between them
void DrawTireModel(const QuasiStaticTireModel& model);  // its mesh, the ground and the ground's forces
// Draws the tyre's section, as it is defined and as it is deformed, in a square at the top of the screen.
// `right` and `side` are in pixels.
void DrawCrossSection(const QuasiStaticTireModel& model, double right, double side);
