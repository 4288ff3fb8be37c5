// The two halves of the collision pass, 50 times a second on the simulation thread, and the poses that it
// hands to the frames.
#pragma once

void CollisionContactPass(double time);  // s; also moves the vehicles that the AI or the network drives
void CollisionImpulsePass();
void PostCollisionObjectStates();       // simulation thread, every step
void UpdateObjectGraphics(double now);  // main thread, every frame: the loose objects at that time
