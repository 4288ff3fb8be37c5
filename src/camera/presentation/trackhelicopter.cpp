#include "camera/presentation/trackhelicopter.h"

#include "foundation/folderregistry.h"
#include "foundation/random.h"
#include "game/settings/plrfile.h"
#include "scene/animation.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "sound/ambientsound.h"
#include "sound/samplefiles.h"
#include "sound/soundsystem.h"

namespace {

std::unique_ptr<beepSoundSystem::beepSound> LoadRotorSound() {
    if (!soundSystem) return nullptr;
    SampleFolders folders;
    AddAmbientFolders(folders);
    auto sound = soundSystem->CreateSound({MakePath(Folder::sounds, "Ambient\\Copter_cam.wav")},
                                          beepSoundSystem::beepSound::loop, 0);
    if (!sound || sound->Load() != 0) return nullptr;
    sound->attenuation = {playerFile->helicopterRange, playerFile->helicopterShape,
                          playerFile->helicopterAmbient};
    return sound;
}

}  // namespace

TrackHelicopter::TrackHelicopter(Instance& object) : instance(object), sound(LoadRotorSound()) {
    if (!instance.meshes.empty() && instance.meshes.front()->GetAnimationCount() > 0) {
        flight = instance.meshes.front()->skeleton->animations.front().get();
        // It must not run by itself, since `Update` sets its time.
        if (flight->IsPlaying()) flight->TogglePause();
    }
    rotor = GetMaterialLibrary().FindMaterial("HELI");
    if (rotor) instance.RewindTextureAnimations(rotor);
}

TrackHelicopter::~TrackHelicopter() = default;

void TrackHelicopter::RandomisePhase() { phase = flight ? flight->GetLength() * NextRandomUnit() : 0; }

void TrackHelicopter::Update(float time) {
    constexpr int32_t priority = 2;
    if (flight && flight->GetLength() > 0) {
        flight->SetTime(std::fmod(phase + std::max(time, 0.f), flight->GetLength()));
        // Skeletons out of sight are not updated by themselves. This one moves the helicopter, which would
        // never fly into the picture.
        instance.meshes.front()->ClearSkeletonUpdated();
        instance.meshes.front()->UpdateSkeleton();
    }

    const bool standing = std::exchange(lastTime, time) == time;
    if (sound && !standing)  // no sound in a pause: it would begin with the next frame
        sound->Play(priority, instance.GetMeshWorldCenter(0), {}, playerFile->soundFXVolume, 1, false);
    // Rewinding and playing both begin with the animation's first picture. So they are called only when the
    // rotor starts or stops: in every frame they would keep it from turning.
    if (rotor && std::exchange(rotorStands, standing) != standing)
        standing ? instance.RewindTextureAnimations(rotor) : instance.PlayTextureAnimations(rotor);
}
