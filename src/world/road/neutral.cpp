// Answers for what is not built yet: the pieces that stand here are missing.
#include "world/road/gripline.h"
#include "world/road/wetroad.h"

void Gripline::Setup() {}
void Gripline::Release() {}
void Gripline::Step(double, int) {}
void Gripline::ReplayStep(int) {}
void Gripline::Receive(const GameEvent&) {}
void Gripline::UploadVertexBytes() {}
int Gripline::FindMeshTriangles(const Mesh&) const { return -1; }
void Gripline::AddRoadReflector(Instance&) {}
int WetRoad::Init() { return -1; }
void WetRoad::ApplyManualValues() {}
void WetRoad::Clear() {}
