/*
 * Loads a model with its animations and poses it for a given moment. `Load` has to come first,
 * since `AddTrack` needs the instance to bind an animation to each mesh. `Evaluate` then turns the
 * figure's time into a track and a time within its animation, and poses the meshes only when that
 * differs from the last call. Place and visibility are set apart from this, and without an
 * instance those calls do nothing.
 */
#include "racecontrol/pits/crewfigure.h"

#include <algorithm>

#include "foundation/engineerror.h"
#include "foundation/tracelog.h"
#include "scene/scene.h"

namespace {

// Poses a mesh as the animation has it at that time. The animation is paused there, since a mesh ignores
// stopped ones. At the last key `hold` keeps the mesh from blending on to the first one.
void PoseBy(Animation& animation, float time) {
    // With a length of 2 s and a frame time of 0.04 s, `hold` is set from 1.96 s on.
    const bool atLastKey = time >= animation.GetLength() - animation.file->frameTime;
    // The flags are assigned, not added, so a `hold` from an earlier pose goes away when the time
    // moves back.
    animation.flags = Animation::paused | (atLastKey ? Animation::hold : 0);
    animation.SetTime(time);
}

}  // namespace

void MakeShadowCaster(Instance& instance) {
    for (const auto& mesh : instance.meshes) mesh->flags |= Mesh::shadowCaster | Mesh::registeredCaster;
}

bool Figure::Load(Scene& scene, std::string_view name, std::string_view meshFile, bool castsShadow) {
    instance = scene.CreateInstance(name, meshFile, Instance::moveable);
    if (!instance) {
        TRACE(1, "ORBA error loading pitcrew mesh %s: %s", std::string(meshFile).c_str(),
              GetEngineError().text.c_str());
        return false;
    }
    if (castsShadow) MakeShadowCaster(*instance);
    return true;
}

// The track is stored only when each mesh has taken the animation. The pointer returned is good
// until the next `AddTrack`, which may move the vector's elements.
AnimationTrack* Figure::AddTrack(std::string_view animationFile) {
    if (!instance) return nullptr;
    AnimationFile* const file = instance->scene->LoadAnimation(animationFile);
    AnimationTrack track;
    for (const auto& mesh : instance->meshes) {
        if (!file || mesh->BindAnimation(*file) != 0) {
            TRACE(1, "ORBA error loading animation file %s: %s", std::string(animationFile).c_str(),
                  GetEngineError().text.c_str());
            return nullptr;
        }
        track.animations.push_back(mesh->FindAnimation(file->name));
    }
    track.to = track.end = file ? file->duration : 0;
    // `emplace_back` may move the tracks, and `lastTrack` would then point at freed memory.
    ForgetTime();
    return &tracks.emplace_back(std::move(track));
}

void Figure::ApplyPose() {
    if (instance) instance->SetPositionAndOrientation(position, angles);
}

void Figure::SetShown(bool on) {
    if (instance && instance->IsVisible() != on) instance->SetVisibility(on, on, true);
}

void Figure::Evaluate(float time) {
    if (tracks.empty()) return;
    // The tracks must stand in the order in which they end. The search leaves out the last one,
    // which is therefore the answer for later times: with ends at 2 and 5 s, time 2 gives the
    // first track, 3 and 9 the second.
    const AnimationTrack& track = *std::find_if(tracks.begin(), tracks.end() - 1,
                                                [&](const AnimationTrack& t) { return time <= t.end; });
    // A track without length never reaches the division. One that plays from 2 to 5 s is half way
    // at 3.5 s.
    const float share = time <= track.start ? 0
                        : time >= track.end ? 1
                                            : (time - track.start) / (track.end - track.start);
    const float animationTime = track.from + share * (track.to - track.from);
    if (&track == lastTrack && animationTime == lastTime) return;
    // The new track's animations are rewound too, so this must come before they are posed.
    if (&track != lastTrack)
        for (const AnimationTrack& other : tracks)
            for (Animation* animation : other.animations) animation->Rewind();
    for (Animation* animation : track.animations) PoseBy(*animation, animationTime);
    lastTrack = &track;
    lastTime = animationTime;
}
