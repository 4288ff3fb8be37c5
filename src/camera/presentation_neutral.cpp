// Answers for what is not built yet: the pieces that stand here are missing.
#include "camera/cinematicplayer.h"
#include "camera/trackhelicopter.h"

bool CinematicPlayer::LoadTrackScript() { return false; }
bool CinematicPlayer::StartPresentation() { return false; }
void CinematicPlayer::Begin() {}
void CinematicPlayer::Update() {}
bool CinematicPlayer::IsRunning() const { return false; }
void CinematicPlayer::Stop() {}
void CinematicPlayer::Reset() {}

void TrackHelicopter::Init(Instance&) {}
void TrackHelicopter::RandomisePhase() {}
void TrackHelicopter::Update(float) {}
