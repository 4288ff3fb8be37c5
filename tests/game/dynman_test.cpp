#include "game/dynman.h"
#include "foundation/keyvalue.h"

#include <gtest/gtest.h>

#include "foundation/keyvalue.h"
#include "game/components.h"
#include "game/game.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

class DynManTest : public testing::Test {
  protected:
    static VehicleSlot& Load(int index, ControlMode mode = aiKinematic) {
        VehicleSlot& slot = dynMan->slots[size_t(index)];
        slot.vehicle->controlMode = mode;
        dynMan->BuildSlotMap();
        return slot;
    }
    const Components components;
};

TEST_F(DynManTest, MapHoldsTheLoadedFieldInItsOrder) {
    Load(VehicleSlot::safetyCar);
    VehicleSlot& late = Load(70);
    VehicleSlot& early = Load(3, localPhysics);
    ASSERT_EQ(dynMan->GetActiveCount(), 2);
    EXPECT_EQ(dynMan->GetSlot(0), &early);
    EXPECT_EQ(dynMan->GetSlot(1), &late);
    EXPECT_EQ(dynMan->GetSlot(2), nullptr);
    EXPECT_EQ(dynMan->GetSlot(-1), nullptr);

    EXPECT_FALSE(IsPlayerVehicleActive());
    dynMan->SetPlayerSlot(&early), dynMan->SetViewedSlot(&late);
    EXPECT_TRUE(IsPlayerVehicleActive());
    EXPECT_TRUE(early.IsPlayer());
    EXPECT_EQ(dynMan->GetViewedMapIndex(), 1);
    early.vehicle->controlMode = remoteVehicle;
    EXPECT_FALSE(IsPlayerVehicleActive());

    dynMan->ResetAllSlots();
    EXPECT_EQ(dynMan->GetActiveCount(), 0);
    EXPECT_EQ(dynMan->GetViewedMapIndex(), DynMan::noSlot);
}

TEST_F(DynManTest, FormatsTheTimesOfStandings) {
    VehicleScoring& scoring = *Load(0).scoring;
    const struct {
        int session;
        FinishStatus status;
        float bestLap, finishTime;
        const char* text;
    } cases[] = {{1, runningVehicle, -1, 0, "--:--.---"},
                 {1, runningVehicle, 59.9996f, 0, "1:00.000"},
                 {1, disqualifiedVehicle, 83.25f, 0, "1:23.250 DQ"},
                 {10, runningVehicle, 83.25f, 5000, "--:--.---"},
                 {10, finishedVehicle, 83.25f, 3723.5f, "1:02:03.500"},
                 {10, finishedVehicle, 83.25f, 0, "--:--.---"},
                 {10, retiredVehicle, 83.25f, 0, "--:--.--- DNF"}};
    scoring.laps = 3;
    for (const auto& c : cases) {
        game->SetRaceGridPlaces(c.session);
        scoring.finishStatus = c.status, scoring.bestLap = c.bestLap, scoring.finishTime = c.finishTime;
        EXPECT_EQ(dynMan->FormatVehicleTime(dynMan->slots[0]), c.text);
    }
}

TEST_F(DynManTest, DraftingRecordsAreShared) {
    contentSettings.ReadText("Drafting\n{\nVehicleWidth = 2.5\n}\n", "mod");
    const DraftingParams* standard = dynMan->FindDraftingParams({});
    EXPECT_EQ(standard->vehicleWidth, 2.5f);
    EXPECT_EQ(standard->baseDropoff, 0.195f);
    DraftingParams own;
    own.vehicleWidth = 1;
    const DraftingParams* other = dynMan->FindDraftingParams(own);
    EXPECT_NE(other, standard);
    own.vehicleWidth = 2.5f;
    EXPECT_EQ(dynMan->FindDraftingParams(own), standard);
    contentSettings.Clear();
}

TEST_F(DynManTest, RearFlapOpensWhereTheZonesAllowIt) {
    const VehicleSlot& slot = dynMan->slots[5];
    EXPECT_EQ(dynMan->GetRearFlapState(slot), 2);
    dynMan->rearFlapZones.resize(2);
    dynMan->rearFlapZones[1].states[5] = 1;
    EXPECT_EQ(dynMan->GetRearFlapState(slot), 1);
    dynMan->ClearRearFlapStates();
    EXPECT_EQ(dynMan->GetRearFlapState(slot), 0);
    dynMan->rearFlapsInSession = false, dynMan->rearFlapZones.clear();
    EXPECT_EQ(dynMan->GetRearFlapState(slot), 0);
}

TEST_F(DynManTest, TeamMatesShareAPitGroup) {
    const auto share = [](const std::string& vehicles) {
        contentSettings.Clear();
        contentSettings.ReadText(
            "PitGroupOrder\n{\nPitGroup = 1, Other\nPitGroup = " + vehicles + ", Larkfield Works\n}\n", "");
        steward->pitBoxes.Clear();
    };
    share("2");
    const struct {
        const char* team;
        int pit, spot;
    } cases[] = {{"larkfield works", 1, 0}, {"Larkfield Works", 1, 1}, {"Unknown", 17 % 15, 0}};
    for (int i = 0; i < 3; ++i) {
        VehicleSlot& slot = Load(15 + i);
        slot.teamName = cases[i].team;
        slot.AssignPit();
        EXPECT_EQ(slot.pit, cases[i].pit) << i;
        EXPECT_EQ(slot.garageSpot, cases[i].spot) << i;
    }
    share("3");
    dynMan->slots[16].AssignPit();
    EXPECT_EQ(dynMan->slots[16].garageSpot, 2);
    EXPECT_TRUE(steward->pitBoxes.numbersStale);

    // For the next weekend slots are in use before they are loaded. Garages that they had in the last one
    // must not count as taken.
    for (const int i : {15, 16}) dynMan->slots[size_t(i)].Unload();
    dynMan->slots[16].AssignPit();
    EXPECT_EQ(dynMan->slots[16].garageSpot, 0);
}

}  // namespace
