#include "ai/driver/tracklearning.h"

#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/keywordfile.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"

namespace {

constexpr float bigError = 0.5f, smallError = 0.15f;  // m
constexpr float spareGrip = 0.8f;       // below this use of the front tyres the car could go faster
constexpr double turning = 0.006;       // a turn sum from which on the car is in a bend
constexpr float mostLearnedSpeed = 15;  // m/s
constexpr int mostEntries = 1 << 20;
constexpr size_t longestPath = 511;

bool learningMode = false;

bool IsAloneWithPlayer() { return dynMan->GetActiveCount() == 2; }

// Draws the values of a waypoint and of its two neighbours a little towards their mean.
void Smooth(Waypoint& middle, float Waypoint::*value, float most = FLT_MAX) {
    if (!middle.prev || !middle.next) return;
    const float mean = (middle.prev->*value + middle.*value + middle.next->*value) / 3;
    for (Waypoint* waypoint : {middle.prev, &middle, middle.next})
        waypoint->*value = std::min(0.75f * waypoint->*value + 0.25f * mean, most);
}

// Where slowing down in the bend itself has not helped, the car has to arrive more slowly.
void SlowEntry(Waypoint& waypoint, float loss) {
    Waypoint* entry = waypoint.prev;
    for (int i = 1; i < 50 && entry->prev && std::abs(entry->learnedOffset) > 0.1f; ++i) entry = entry->prev;
    entry->learnedSpeed -= loss;
    Smooth(*entry, &Waypoint::learnedSpeed);
}

void SlowDown(Waypoint& waypoint, float overload, bool driftsOut, float weight) {
    waypoint.learnedSpeed = std::min(waypoint.learnedSpeed, 0.0f);
    const bool inVain = waypoint.learnedSpeed < -4 || std::abs(waypoint.learnedOffset) > 1;
    if (inVain) SlowEntry(waypoint, std::min(1.0f, overload));
    if (driftsOut) waypoint.learnedSpeed -= overload * (inVain ? 0.3f : 1) * weight;
}

float Learned(const Waypoint& waypoint, float Waypoint::*whileLearning, const std::vector<float>& loaded) {
    if (waypoint.branchId != Waypoint::mainPath) return 0;
    if (learningMode) return waypoint.*whileLearning;
    return size_t(waypoint.index) < loaded.size() ? loaded[size_t(waypoint.index)] : 0;
}

}  // namespace

// --- learning -------------------------------------------------------------------------------------

// Whether an error may be blamed on the present bend. One that is carried over from a bend the other way says
// nothing about this one.
bool TrackLearning::FollowTurn(double turnSum, float error) {
    const bool changed = turnSide * turnSum < -turning;
    if (changed && std::abs(error) > bigError) armed = false;
    if (std::abs(turnSum) > turning) turnSide = turnSum > 0 ? 1 : -1;
    return armed && !changed;
}

void TrackLearning::Rearm(float now) {
    if (now > rearmTime) {
        armed = true;
        turnSide = 0;
        rearmTime = FLT_MAX;
    } else if (rearmTime == FLT_MAX) {
        rearmTime = now + 1;
    }
}

// The further a waypoint's line has been moved already, the more of the correction goes to the waypoints
// before it.
void TrackLearning::CorrectOffset(Waypoint& waypoint, float error, float sum, float weight,
                                  const Driving& driving) {
    const float sign = sum > 0 ? 1 : -1;
    const float moved = -sign * waypoint.learnedOffset;
    const float size = (moved > 0 ? 2 : 1) * weight * std::abs(sum);
    const auto move = [&](Waypoint& at, float share) {
        at.learnedOffset -= sign * std::min(1.0f, share * size);
    };
    if (moved > 6) {
        constexpr int deepest = 50;
        if (depth == deepest) return;
        ++depth;
        Adapt(*waypoint.prev, error, driving, false);
        --depth;
    } else if (moved >= 2) {
        move(waypoint, 0.1f);
        move(*waypoint.prev, moved > 4 ? 0.15f : 0.1f);
    } else {
        move(waypoint, 0.2f);
    }
}

void TrackLearning::Adapt(Waypoint& waypoint, float error, const Driving& driving, bool first) {
    if (!waypoint.prev) return;
    const float sum = first ? lastError + error : error, grip = driving.frontGrip;
    const bool mayCorrect = FollowTurn(driving.turnSum, sum);
    if (std::abs(error) > bigError) {
        ++bigErrors;
        rearmTime = FLT_MAX;
        lapError += std::abs(error) - bigError;
    } else {
        bigErrors = 0;
    }
    const float weight = 1 - 0.1f * float(std::min(bigErrors, 10));
    const bool driftsOut = float(turnSide) * error <= -0.1f;
    const float gain = std::max(0.0f, spareGrip - grip) * 0.25f;

    if (first && std::abs(sum) <= smallError) {
        if (!driftsOut) waypoint.prev->learnedSpeed += gain;
        Rearm(driving.now);
    } else if (mayCorrect) {
        if (grip > 1) SlowDown(waypoint, grip - 1, driftsOut, weight);
        if (first && driftsOut) waypoint.prev->learnedSpeed += gain;
        if (!first || std::abs(lastError) < std::abs(sum))
            CorrectOffset(waypoint, error, sum, weight, driving);
    }
    if (first) lastError = error;
    Smooth(waypoint, &Waypoint::learnedOffset);
    Smooth(waypoint, &Waypoint::learnedSpeed, mostLearnedSpeed);
}

// --- the file -------------------------------------------------------------------------------------

std::string GetTrackLearningFileName() {
    const TrackEntry* track = GetCurrentTrackEntry();
    return track ? std::string(GetPathFileName(track->path)) + ".ini" : std::string();
}

void TrackLearning::Load(std::string_view path) {
    Clear();
    KeywordFile file;
    if (path.size() > longestPath || !file.Open(path)) return;
    while (file.NextLine()) {
        int size = 0;
        float index = 0, offset = 0, speed = 0;
        if (file.Ints("size", size)) {
            if (size < 0 || size > mostEntries) file.Report("size %d is out of range", size), size = 0;
            learnedOffsets.assign(size_t(size), 0);
            learnedSpeeds.assign(size_t(size), 0);
        } else if (file.Floats("lat", index, offset, speed)) {
            if (!(index >= 0 && index < float(learnedOffsets.size()) && std::isfinite(offset) &&
                  std::isfinite(speed)))
                continue;
            learnedOffsets[size_t(index)] = offset;
            learnedSpeeds[size_t(index)] = std::min(speed, mostLearnedSpeed);
        }
    }
}

bool WriteTrackLearningFile() {
    const std::string name = GetTrackLearningFileName();
    const std::string path =
        std::string(StripToFolder(dynMan->slots[TrackLearning::learningSlot].vehicleFile)) + name;
    if (name.empty() || path.size() > longestPath) return false;
    return WriteSafely(path, [](SmartFile& file) {
        file.Printf("size=%d\n", aiDatabase->WaypointCount());
        for (int i = 0; const Waypoint& waypoint : aiDatabase->waypoints)
            file.Printf("lat=(%d,%.3f,%.3f)\n", i++, waypoint.learnedOffset, waypoint.learnedSpeed);
        file.Puts("\n");
    });
}

// --- the mode -------------------------------------------------------------------------------------

bool IsTrackLearningMode() { return learningMode; }

void SetTrackLearningMode(bool on) {
    if (on && !IsAloneWithPlayer())
        return PostAddMessageEvent(TranslateText("Learning mode requires only 1 AI be present and testing"));
    PostAddMessageEvent(TranslateText(on ? "Learning mode Activated" : "Learning mode Deactivated"));
    if (!on && !WriteTrackLearningFile())
        TRACE(1, "Could not write the track learning file %s", GetTrackLearningFileName().c_str());
    learningMode = on;
}

void AbandonTrackLearning() { learningMode = false; }

bool AIDriver::StartTrackLearning() {
    Expect(HoldsSteps());
    if (!playerFile->autocalibrateAIMode || !IsAloneWithPlayer() ||
        slot->index != TrackLearning::learningSlot)
        return false;
    learning.tolerance = 0;
    SendChat(TranslateText("Track learning started.  Stay out of my way, human."));
    SetTrackLearningMode(true);
    return true;
}

void AIDriver::ReportLearningLap() {
    if (!learningMode || !IsAloneWithPlayer() || slot->index != TrackLearning::learningSlot) return;
    if (learning.lapError < learning.tolerance) {
        SetTrackLearningMode(false);
        return SendChat(FormatText("Track Learning successful at %0.2f meters", learning.lapError));
    }
    SendChat(FormatText("I can do better. Off by %0.2f meters", learning.lapError));
    learning.tolerance += 0.02f;
    learning.lapError = 0;
}

void AIDriver::OnLearningChat(std::string_view text) {
    Expect(HoldsSteps());
    if (!learningMode) return;
    const auto says = [text](std::string_view word) { return ContainsNoCase(text, word); };
    if (says("status")) SendChat(FormatText("I am currently hoping for %0.2f meters", learning.tolerance));
    if (says("faster"))
        for (Waypoint& waypoint : aiDatabase->waypoints)
            if (waypoint.branchId == Waypoint::mainPath) waypoint.learnedSpeed += 1;
    if (says("finish")) {
        learning.tolerance = 999999;
        SendChat("next lap will be my last");
    }
}

float AIDriver::GetLearnedOffset(const Waypoint& waypoint) const {
    return Learned(waypoint, &Waypoint::learnedOffset, learning.learnedOffsets);
}

float AIDriver::GetLearnedSpeed(const Waypoint& waypoint) const {
    return Learned(waypoint, &Waypoint::learnedSpeed, learning.learnedSpeeds);
}
