// Answers for what is not built yet: the pieces that stand here are missing.
#include "tyre/rigidring/rigidringtire.h"

void RigidRingTire::LoadFromFile(const pTavik::pmRigidBody*, std::string_view, double, double, double, double,
                                 double) {}
bool RigidRingTire::IsLoaded() const { return false; }
double RigidRingTire::GetRadius() const { return 0; }
RigidRingTire::ProfilePoint RigidRingTire::GetProfilePoint(int) const { return {}; }
void RigidRingTire::ResetState(const Vec3d&, const Vec3d&, const Vec3d&, const Vec3d&) {}
void RigidRingTire::Step(pTavik::pmRigidBody&, bool, double, double) {}
RigidRingTire::Readings RigidRingTire::GetReadings() const { return {}; }
bool RigidRingTire::GetContactNode(int, ContactNode&) const { return false; }
RigidRingTire::NodeSample RigidRingTire::GetNodeSample(int) const { return {}; }
RigidRingTire::Pose RigidRingTire::GetPose() const { return {}; }
