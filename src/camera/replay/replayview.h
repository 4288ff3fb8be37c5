// What the replay view holds while it is active, and what it gives back to the live session afterwards.
#pragma once

#include <array>
#include <bitset>
#include <optional>

#include "camera/replay/playback.h"
#include "game/events/programevents.h"

// To the log and into the message centre.
void ReportReplayFault(std::string_view text, const std::string& path);

struct ReplayView {
    ReplayView(ReplayRecording& recording, bool live) : playback(recording, live) {}

    ReplayPlayback playback;
    float fadeTimer = 0;  // s left of the fade at its beginning or end
    bool ending = false;
    bool haltsSession = false;  // it has paused the live one, which goes on afterwards

    // From before it began.
    SetCamera camera;
    std::bitset<VehicleSlot::count> hidden;
    std::array<int, VehicleSlot::count> wiperStates{};

    // Within a step, between `ReplayMan::Update` and `ReplayMan::RestoreLive`.
    std::optional<std::array<int32_t, VehicleSlot::count>> liveControlModes;
};
