// What the replay view holds while it is active, and what it gives back to the live session afterwards.
#pragma once

#include <array>
#include <bitset>
#include <optional>

#include "camera/replay/playback.h"
#include "game/events/programevents.h"

// Writes a fault to the log and shows it in the message centre.
void ReportReplayFault(std::string_view text, const std::string& path);

struct ReplayView {
    ReplayView(ReplayRecording& recording, bool live) : playback(recording, live) {}

    ReplayPlayback playback;
    float fadeTimer = 0;  // s left of the fade at its beginning or end
    bool ending = false;
    bool haltsSession = false;  // the view has paused the live session, which goes on afterwards

    // The state before the view began, which its end restores.
    SetCamera camera;
    std::bitset<VehicleSlot::count> hidden;
    std::array<int, VehicleSlot::count> wiperStates{};

    // Set only within a step, between `ReplayMan::Update` and `ReplayMan::RestoreLive`.
    std::optional<std::array<int32_t, VehicleSlot::count>> liveControlModes;
};
