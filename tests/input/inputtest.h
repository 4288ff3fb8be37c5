// The input component with the default keys, sampled by hand.
#pragma once

#include <gmock/gmock.h>

#include "game/game.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "support/dataroot.h"
#include "support/testinput.h"

class InputTest : public testing::Test {
  protected:
    InputTest() {
        controller->ApplyDefaultAssignments(Controller::keyboardSet);
        hwInput->wheelDriver.folder = platform::DiskPath(root.Path() + "hid");
        hwInput->Reinitialise();
    }
    void Step(int count = 1) {
        for (int i = 0; i < count; ++i) hwInput->Sample(Game::stepLength, time += Game::stepLength);
    }
    void Frame(int steps = 1) {
        Step(steps);
        hwInput->Update();
    }
    // Runs steps, and gives what the car gets in the last one.
    VehicleControls Drive(int steps = 1) {
        VehicleControls controls;
        for (int i = 0; i < steps; ++i)
            Step(), controls = hwInput->ReadControlsAtTime(time, float(Game::stepLength));
        return controls;
    }
    static void Assign(Control control, int device, int element) {
        controller->assignments[control].current = {device, element};
        hwInput->SetDefaultControlModes();
    }

    DataRoot root;
    double time = 0;
};
