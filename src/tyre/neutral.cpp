// Answers for what is not built yet: the pieces that stand here are missing.
#include "tyre/rigidringtire.h"

void RigidRingTire::LoadFromFile(const pmRigidBody*, std::string_view, double, double, double, double,
                                 double) {}
bool RigidRingTire::IsLoaded() const { return false; }
double RigidRingTire::GetRadius() const { return 0; }
RigidRingTire::ProfilePoint RigidRingTire::GetProfilePoint(int) const { return {}; }
