// The collision pass, 50 times a second: everything that moves meets the track, the loose objects and each
// other. The first half of it finds the contacts, the second solves them.
#pragma once

struct CollisionObject;

void CollisionContactPass(double time);  // simulation time, s
void CollisionImpulsePass();
void ForgetContacts();  // to be called before the objects that they refer to are released

// Tells race control which lines on the track the vehicle's body touches.
void DetectTimingLineCrossings(const CollisionObject& vehicle);
