// Where the world is heard from and how loudly, and the sound that a camera itself makes.
#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/tracksidecameramanager.h"
#include "game/settings/plrfile.h"
#include "scene/scene.h"
#include "sound/soundsystem.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

using oxaCam::oxaBaseCam;

void CameraManager::PlaceListener() {
    const oxaBaseCam* camera = current->GetActiveCamera();
    const View* view = GetActiveView();
    if (!camera && !view) return;
    // Cameras and views hold their position negated.
    const Vec3 position = -(camera ? camera->GetPosition() : view->GetPosition());
    const VehicleGraphics* vehicle = GetViewedGraphics();
    Vec3 velocity;
    if (IsAttachedCurrent() && vehicle) velocity = vehicle->velocity;
    if (IsTracksideCurrent() && camera) velocity = camera->running.velocity;
    soundSystem->SetListenerGain(camera ? camera->listenerVolume : 1);
    soundSystem->SetListenerWithVelocity(position, camera ? camera->orientation : view->GetOrientation(),
                                         velocity);
    PlayCameraSound(position, velocity);
}

void CameraManager::PlayCameraSound(const Vec3& position, const Vec3& velocity) {
    constexpr int32_t priority = 2;
    const oxaBaseCam* camera = current->GetActiveCamera();
    const auto playing = playingSound.lock(), wanted = camera ? camera->running.sound : nullptr;
    if (playing && wanted != playing) playing->Stop();  // even when paused: nothing else would end its loop
    const float volume =
        soundSystem->GetMasterVolume() * playerFile->soundFXVolume * playerFile->cameraVolume;
    if (wanted && (camera->sound.loop == 1 || wanted != playing))
        wanted->Play(priority, position, velocity, volume, 1, false);
    playingSound = wanted;
}
