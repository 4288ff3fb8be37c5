// A session on the example track with the path editor at hand.
#pragma once

#include <gmock/gmock.h>

#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "support/barhand.h"
#include "support/session.h"

struct EditedTrack : testing::Test {
    static constexpr const char* pathFile = "Forgeyard/Locations/Larkfield/Larkfield.aiw";

    Session session;
    AIDatabase& path = *aiDatabase;
    BarHand bar{[this] { Frame(); }};

    EditedTrack() { playerFile->oldTireModel.SetClamped(true); }

    void Frame() { session.Run(session.stepsPerFrame * 0.0025); }
    void Load() {
        session.Unload();
        if (!session.Load()) throw std::runtime_error(session.ReadTrace());
    }
    void Open() {
        Load();
        bar.Press("Enter AIW Editor");
    }
    Waypoint& At(int32_t index) { return path.waypoints.at(size_t(index)); }
    ptrdiff_t Count(int32_t branchId) {
        return std::ranges::count(path.InUse(), branchId, &Waypoint::branchId);
    }

    // Marks the waypoints as selected, also those that the camera does not show. The click that follows opens
    // their menu.
    void Select(const std::vector<int32_t>& indices) {
        for (Waypoint& waypoint : path.waypoints)
            waypoint.selected = std::ranges::count(indices, waypoint.index) && waypoint.inUse;
        bar.DragBeside(0, 0, 0, 0);
    }
};
