// Answers for what is not built yet: the pieces that stand here are missing.
#include "collision/collisionpass.h"
#include "collision/collobjects.h"
#include "collision/searchgrid.h"

#include "foundation/tracelog.h"

void SearchGrid::Init() { TRACE(2, "Entered SearchGrid::Init()"); }
void SearchGrid::Post() { TRACE(2, "Entered SearchGrid::Post()"); }

void CollisionContactPass(double) {}
void CollisionImpulsePass() {}
void PostCollisionObjectStates() {}
void UpdateObjectGraphics(double) {}

void LoadCollisionObjects() {}
void PlaceCollisionObjects() {}
void ReleaseCollisionObjects() {}
void ApplyReceivedObjectState(const GameEvent&) {}
