// A field that exists on paper only: slots in use on a lap of 1000 m, whose scores the test writes itself.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/keyvalue.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "support/dataroot.h"
#include "vehicle/vehicle.h"

struct PaperField : testing::Test, DataRoot {
    static constexpr float lap = 1000;

    void Enter(int count, int32_t session = SessionNumber::race) {
        aiDatabase->lap_length = lap;
        game->SetRaceGridPlaces(session);
        for (int i = 0; i < count; ++i) {
            VehicleSlot& slot = Slot(i);
            slot.vehicle->controlMode = aiKinematic;
            slot.inSession = true;
            slot.pitState->inPitLane = false;
            slot.gridNumber = slot.scoring->place = i + 1;
            slot.SetDriverName("Driver " + std::to_string(i));
        }
        dynMan->BuildSlotMap();
    }
    static VehicleSlot& Slot(int i) { return dynMan->slots[size_t(i)]; }
    static VehicleScoring& Score(int i) { return *Slot(i).scoring; }

    static void SetRules(std::string_view lines) {
        contentSettings.Clear();
        contentSettings.ReadText(lines, "rules");
    }
    // Runs race control alone for that many seconds.
    static void Run(double seconds) {
        for (int64_t left = std::llround(seconds * Game::stepsPerSecond); left > 0; --left) {
            game->SetSimTime(game->GetSimTime() + Game::stepLength);
            steward->UpdateStep();
            eventQueues->Process(eventQueues->stepB);
        }
    }
    // The events of that type that wait in the step's queue.
    static std::vector<GameEvent> Posted(EventCategory category, int type) {
        std::vector<GameEvent> events;
        for (int position = 0; const GameEvent* event = eventQueues->stepB.ReadNext(position);)
            if (event->Is(category, type)) events.push_back(*event);
        return events;
    }
    static std::vector<int> Bytes(const GameEvent& event) {
        return {event.payload.begin(), event.payload.begin() + event.payloadLength};
    }
    template <class Get>
    static std::vector<int> OfEach(Get get) {
        std::vector<int> values;
        for (VehicleSlot& slot : field::Slots()) values.push_back(int(std::invoke(get, slot)));
        return values;
    }
    static std::vector<int> Places() {
        return OfEach([](const VehicleSlot& slot) { return slot.scoring->place; });
    }
};
