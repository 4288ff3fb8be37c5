// The values of the camera editor's buttons. Two pages may use one value for different things.
#pragma once

#include <cstdint>

struct CameraCommand {
    enum : int32_t {
        none = -1,

        // Buttons of the main menus.
        toggleFly = 1,
        flyOptions = 2,
        zeroPitch = 10,
        zeroRoll = 11,
        zeroYaw = 12,
        splineMenu = 14,
        startSpline = 15,  // the four buttons of the spline menu do nothing
        stopSpline = 16,
        playSpline = 17,
        saveSpline = 18,
        selectCurrent = 19,
        creationMenu = 55,
        mainMenu = 56,
        createOnboard = 57,
        createStatic = 58,
        createTracking = 59,
        save = 63,
        soundManager = 64,
        closeEditor = 78,

        // Buttons for the selected cameras.
        togglePreview = 22,
        deleteSelected = 24,
        unselectAll = 25,
        placeWaypoint = 26,
        deleteWaypoint = 27,
        deletePath = 28,
        editPath = 29,
        leavePath = 30,
        placeZone = 31,
        deleteZone = 32,
        addZone = 33,
        numericValues = 35,
        soundValues = 36,
        trackingRate = 42,  // does nothing
        back = 50,
        addTrigger = 51,
        nextTrigger = 52,
        deleteTrigger = 53,
        moveTrigger = 54,
        tagCinematic = 60,
        viewSelected = 62,

        // Buttons for ambient sounds.
        deleteSound = 65,
        nextSound = 66,
        previousSound = 67,
        addSound = 67,  // the button of a sound has this value plus the sound's `AmbientKind`

        saveAndLeave = 79,
        discardAndLeave = 80,
    };
};
