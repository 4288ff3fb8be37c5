#include "racecontrol/pits/pitcrew.h"

#include <algorithm>
#include <cstdio>

#include "camera/cameramanager.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/devices/keyboard.h"
#include "input/scancodes.h"
#include "racecontrol/pits/crewfiles.h"
#include "scene/scene.h"

namespace {

constexpr int32_t detailForShadows = 2;
constexpr int32_t refreshFrames = 2;
constexpr float releaseSignal = 3.6f;  // s before the vehicle may go

int32_t ReadNumber(const KeyValueNode& node, std::string_view key, int32_t absent) {
    const auto text = node.GetValue(key);
    return text ? std::atoi(std::string(*text).c_str()) : absent;
}

Vec3 ReadVector(const KeyValueNode& node, std::string_view key) {
    Vec3 v;
    std::sscanf(std::string(node.GetValue(key).value_or("")).c_str(), " ( %f , %f , %f", &v.x, &v.y, &v.z);
    return v.IsFinite() ? v : Vec3();
}

Vec3 GetEditorMove(int32_t key) {
    constexpr float step = 1.f / 128;  // m
    const auto along = [&](int32_t more, int32_t less) {
        return key == more ? step : key == less ? -step : 0;
    };
    return {along(ScanCode::down, ScanCode::up), along(ScanCode::comma, ScanCode::period),
            along(ScanCode::left, ScanCode::right)};
}

}  // namespace

// --- cues -----------------------------------------------------------------------------------------

CrewCues CrewCues::ForStop(const CrewTimeline& timeline) {
    CrewCues cues;
    auto& at = cues.times;
    const auto cancel = [&](std::initializer_list<int32_t> unused) {
        for (const int32_t cue : unused) at[size_t(cue)] = never;
    };
    const bool front = timeline.wheelChanged[0] || timeline.wheelChanged[1];
    const bool rear = timeline.wheelChanged[2] || timeline.wheelChanged[3];
    float done = timeline.workingTime + timeline.wait;

    if (front || rear) {
        for (size_t wheel = 0; wheel < 4; ++wheel)
            at[firstWheel + wheel] = timeline.wait + timeline.wheelTimes[wheel];
        const float lastWheel = timeline.wait + std::ranges::max(timeline.wheelTimes);
        at[afterLastWheel] = at[firstWheel + 3] + 2;
        at[frontJackDown] = at[rearJackDown] = lastWheel - 1;
        done = std::max(done, lastWheel);
    }
    if (!front) cancel({firstWheel, firstWheel + 1});
    if (!rear) cancel({rearJackUp, rearJackDown, firstWheel + 2, firstWheel + 3, afterLastWheel});
    if (timeline.fuel) {
        at[fuelOn] = timeline.wait + timeline.fuelDelay;
        at[fuelOff] = at[fuelOn] + timeline.fillTime - 1;
        done = std::max(done, at[fuelOn] + timeline.fillTime);
    } else {
        cancel({fuelOn, fuelOff});
    }
    at[release] = done - releaseSignal;
    // Even when no front tyre is changed, the front jack comes down late, since it also holds the vehicle
    // back.
    if (!front) at[frontJackDown] = std::max(done - 1, 0.f);
    return cues;
}

CrewCues CrewCues::ForStopGo(float seconds) {
    CrewCues cues;
    cues.times[penaltyRelease] = seconds - releaseSignal;
    cues.times[penaltyFirstQuarter] = seconds / 4;
    cues.times[penaltyHalfWay] = cues.times[penaltySecondQuarter] = seconds / 2;
    cues.times[penaltyThirdQuarter] = 3 * seconds / 4;
    return cues;
}

// --- loading --------------------------------------------------------------------------------------

PitCrew::PitCrew(Scene* scene, std::string_view crewFile, std::string_view name) {
    if (!scene) return;
    CrewFiles files;
    files.AddFolder(StripToFolder(crewFile));
    files.AddArchive("PITANIMS.MAS");
    root = scene->CreateInstance(name, "STARTBOX.GMT", Instance::moveable);
    if (!root) {
        TRACE(1,
              "Sorry, could not create pitcrew because we couldn't find mesh STARTBOX.GMT (used as a parent "
              "instance)");
        return;
    }
    castsShadows = playerFile->pitcrewDetail >= detailForShadows;
    if (castsShadows) MakeShadowCaster(*root);
    ReadFigures(crewFile);
    scene->PrepareInstance(*root, true);
    if (castsShadows) scene->AddShadowInstance(*root);
    root->SetVisibility(0, 0, true);
}

PitCrew::~PitCrew() { UnloadInstance(root); }

void PitCrew::ReadFigures(std::string_view crewFile) {
    KeyValueTree tree;
    if (!tree.ReadFile(crewFile)) return;
    for (const auto& node : tree.root.children)
        if (TextEqualNoCase(node->name, "Figure") &&
            ReadNumber(*node, "Detail", 1) <= playerFile->pitcrewDetail)
            AddFigure(*node);
}

void PitCrew::AddFigure(const KeyValueNode& description) {
    Member member;
    Figure& figure = member.figure;
    if (!figure.Load(*root->scene, description.value.value_or(""), description.GetValue("Mesh").value_or(""),
                     castsShadows))
        return;
    root->AddChild(figure.instance);
    figure.position = ReadVector(description, "Position");
    figure.angles = ReadVector(description, "Angles") * radiansPerDegreeF;
    figure.ApplyPose();
    member.visibleAtRest = ReadNumber(description, "VisibleAtRest", 1);
    member.governed = ReadNumber(description, "Governed", 0);
    member.animationSlot = ReadNumber(description, "Slot", -1);

    // Each animation is a line "Animation = cue, file".
    for (const auto& line : description.children) {
        const std::string text = line->value.value_or("");
        if (!TextEqualNoCase(line->name, "Animation")) continue;
        if (AnimationTrack* track = figure.AddTrack(TrimBlanks(text.substr(text.find(',') + 1))))
            track->cue = std::clamp(std::atoi(text.c_str()), 0, AnimationTrack::noCue);
    }
    members.push_back(std::move(member));
}

// --- orders ---------------------------------------------------------------------------------------

void PitCrew::Place(const Vec3& position, const Vec3& angles) {
    constexpr Vec3 middleOfVehicle{0, 0.4f, 2.1f};  // m from its reference point
    Matrix33 axes;
    axes.SetEuler(angles);
    const std::lock_guard held(lock);
    rootPosition = position + axes * middleOfVehicle;
    rootAngles = angles;
    poseRefreshes = refreshFrames;
}

void PitCrew::Show(bool idleOnly) {
    const std::lock_guard held(lock);
    if (std::exchange(visible, true)) return;
    for (Member& member : members) member.shown = member.visibleAtRest || (idleOnly && !member.governed);
    poseRefreshes = refreshFrames;
}

void PitCrew::Hide() {
    const std::lock_guard held(lock);
    visible = animating = false;
}

bool PitCrew::IsVisible() const {
    const std::lock_guard held(lock);
    return visible;
}

bool PitCrew::ShowForStop(bool working) {
    const std::lock_guard held(lock);
    bool any = false;
    for (Member& member : members) {
        if (member.animationSlot < 0) continue;
        const std::vector<AnimationTrack>& tracks = member.figure.tracks;
        const bool tookPart = tracks.empty() || tracks.front().start != CrewCues::never;
        member.shown = working || tookPart != member.visibleAtRest;
        any = true;
    }
    return any;
}

void PitCrew::SetCues(const CrewCues& cues) {
    const std::lock_guard held(lock);
    for (Member& member : members)
        for (AnimationTrack& track : member.figure.tracks) track.StartAt(cues.times[size_t(track.cue)]);
}

void PitCrew::SetStartTime(float time) {
    const std::lock_guard held(lock);
    startTime = time;
    animating = true;
}

// --- frames ---------------------------------------------------------------------------------------

void PitCrew::Update(float now, float frameTime, bool inPicture) {
    const std::lock_guard held(lock);
    if (!root || (!visible && !root->IsVisible())) return;
    UpdateScene(visible && inPicture);
    if (visible && !members.empty()) UpdateEditor(frameTime);
    if (animating && inPicture)
        for (Member& member : members) member.figure.Evaluate(now - startTime);
}

void PitCrew::UpdateScene(bool seen) {
    if (root->IsVisible() != seen) root->SetVisibility(seen, seen);
    for (Member& member : members) member.figure.SetShown(seen && member.shown);
    if (!seen || poseRefreshes == 0) return;
    --poseRefreshes;
    root->SetPositionAndOrientation(rootPosition, rootAngles);
    for (Member& member : members) {
        member.figure.ApplyPose();
        member.figure.ForgetTime();
        member.figure.Evaluate(-CrewCues::never);  // the pose at rest, whatever the last cues were
    }
}

// Ctrl+A switches the crew's editor on and off. In it A selects a figure, and the arrow keys, comma and
// period move that.
void PitCrew::UpdateEditor(float frameTime) {
    for (const int32_t key : GetFrameTypedKeys()) {
        if (key == (TypedKey::ctrl | ScanCode::a)) {
            editor.active = !editor.active;
            constexpr int detailLevel = 3;
            AddMessageCenterMessage(
                TranslateText(editor.active ? "Pitcrew Editor Enabled" : "Pitcrew Editor Disabled"),
                detailLevel);
            for (Member& member : members) member.shown = true;
        } else if (editor.active && key == ScanCode::a) {
            editor.selected = (editor.selected + 1) % members.size();
        } else if (const Vec3 move = GetEditorMove(key); editor.active && move != Vec3()) {
            members[editor.selected].figure.position += move;
            poseRefreshes = refreshFrames;
            WritePositions();
        }
    }
    if (!editor.active) return;
    cameraManager->RestoreDrivingView();
    constexpr float blinkPeriod = 0.5f;  // s
    editor.clock = std::fmod(editor.clock + frameTime, blinkPeriod);
    members[editor.selected].figure.SetShown(editor.clock < blinkPeriod / 2);
}

void PitCrew::WritePositions() const {
    constexpr const char* fileName = "pitcrewposition.txt";
    const bool written = WriteSafely(fileName, [&](SmartFile& file) {
        for (const Member& member : members) {
            const Vec3d p(member.figure.position);
            file.Printf("%s\n  Position %f %f %f\n\n", member.figure.instance->name.c_str(), p.x, p.y, p.z);
        }
    });
    if (!written) TRACE(1, "Could not write %s", fileName);
}
