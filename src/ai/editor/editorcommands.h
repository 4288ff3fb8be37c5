// The values of the path editor's buttons, and what its pages share. The pages that record places number
// their buttons themselves.
#pragma once

#include <cstdint>
#include <string_view>

#include "hud/editormessages.h"

struct EditorCommand {
    enum : int32_t {
        none = -1,  // also of a button that only tells something
        recordPath = 1,
        locationMenu = 2,
        deleteLine = 4,
        recordBest = 5,
        auxLocations = 9,
        startLocations,
        altStartLocations,
        pitLocations,
        garageLocations,
        deleteAllWaypoints,
        classifyTurns = 21,
        gridFollowsPit,
        gridFollowsMain,
        gridOff,
        altGridFollowsPit,
        altGridFollowsMain,
        altGridOff,
        findCorridors,
        pathMenu,
        closeEditor,
        deleteSelected = 32,
        insertBetween,
        unselectAll,
        resetLine,
        joinToMain,
        joinAsBranch,
        deleteLink,
        save,
        storeAsMain,
        storeAsFirstPit,
        storeAsSecondPit,
        replaceMainPath,
        storeAsFirstExtension,
        storeAsSecondExtension,
        storeAsGeneric,
        showHideMenu,
        specialMenu,
        editDriverStats,
        blendWidths = 66,
        normalizeOrientations,
        resetOrientations,
        normalizeCurve,
        toggleInterpolation,
        resetSpecialWaypoints = 100,
        toggleSpeedText,
        resetCutCorridors,
        stopTiming,
        resetBestTime,
        toggleSlowdown = 106,
        copyLine,
        nameLine = 109,
        back,
        loadMenu = 119,
        toggleDriverStats,
        firstPickedFile,
        loadPitSpots = 136,
        recalculateGroove = 140,
        simulateFuel,
        markTeleportSpot,
        capSegment = 144,
        forceNextLine,
        toggleQuickKeys,
        narrowSpacing,
        widenSpacing,
        saveAndLeave = 156,
        discardAndLeave,
        applyReverb,
        choosePathType,
        deleteWhenSure,
    };
};

constexpr std::string_view backLabel = "<-- Back";
constexpr const char* DoneMark(bool done) { return done ? " *" : ""; }

inline void TellPathMaker(std::string_view text, float seconds = 1) {
    constexpr int x = 320, y = 240;
    AddScreenMessage(text, x, y, 0, 0, seconds);
}
