#include <gtest/gtest.h>

#include <thread>

#include "game/components.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

GameEvent Make(EventCategory category, int type, std::initializer_list<uint8_t> bytes, int slot) {
    GameEvent event;
    event.Init(Delivery::reliable, category, 4, type, int(bytes.size()), slot);
    std::copy(bytes.begin(), bytes.end(), event.payload.begin());
    return event;
}

TEST(Dispatcher, ReachesTheSlotThatAnEventNames) {
    const Components components;
    game->SetSessionMode(Game::sessionModeClient);
    for (int i : {2, 7}) dynMan->slots[size_t(i)].vehicle->controlMode = remoteVehicle;
    dynMan->BuildSlotMap();
    VehicleSlot& slot = dynMan->slots[7];

    DispatchEvent(Make(EventCategory::system, SystemEvent::SpeedComp, {0, 255}, 255));
    EXPECT_EQ(slot.vehicle->assistLevel, 1);
    // An event that tells of one car, while there are two, was meant for another field.
    DispatchEvent(Make(EventCategory::system, SystemEvent::SpeedComp, {0}, 255));
    EXPECT_EQ(slot.vehicle->assistLevel, 1);

    DispatchEvent(Make(EventCategory::misc, MiscEvent::AdjFormLaps, {7, 0xFE}, 255));
    EXPECT_EQ(slot.scoring->cautionLaps, -2);
    DispatchEvent(Make(EventCategory::misc, MiscEvent::AdjFormLaps, {200, 1}, 255));
    DispatchEvent(Make(EventCategory::system, SystemEvent::DNF, {}, 200));  // no such slot

    VehicleGraphics& graphics = *slot.vehicle->graphics;
    graphics.controlMode = remoteVehicle;
    graphics.packedState.fill(9);
    DispatchEvent(Make(EventCategory::vfx, VfxEvent::Terrain, {1, 2, 3, 4, 5, 6}, 7));
    EXPECT_EQ(graphics.packedState,
              (std::array<uint8_t, 16>{1, 2, 3, 4, 5, 6, 0, 9, 0, 0, 0, 0, 9, 9, 9, 9}));
    EXPECT_EQ(graphics.packedStateTime, 4);
    graphics.controlMode = localPhysics;
    DispatchEvent(Make(EventCategory::vfx, VfxEvent::Terrain, {7, 7, 7, 7, 7, 7}, 7));
    EXPECT_EQ(graphics.packedState[0], 1);
}

TEST(Dispatcher, EffectsOfStepsWaitForTheMainThread) {
    const Components components;
    VehicleGraphics& graphics = *dynMan->slots[1].vehicle->graphics;
    const GameEvent effect = Make(EventCategory::vfx, VfxEvent::Terrain, {8, 0, 0, 0, 0, 0}, 1);
    std::thread([&] {
        eventQueues->stepB.MergePending();  // makes this the thread of the steps
        PostEventCopy(effect);
        eventQueues->Process(eventQueues->stepB);
    }).join();
    EXPECT_EQ(graphics.packedState[0], 0);
    eventQueues->DispatchVfx();
    EXPECT_EQ(graphics.packedState[0], 8);
    EXPECT_EQ(eventQueues->pool.CountUsed(), 0);
}

}  // namespace
