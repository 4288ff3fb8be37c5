// The lucky dog: the first driver who is a lap down gets that lap back under a caution.
#include "foundation/text.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "racecontrol/field.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "sound/commentary.h"

namespace {

// The first driver in the queue who is a lap down.
const VehicleSlot* FindLuckyDog(int32_t leaderLaps) {
    const VehicleSlot& leader = steward->GetLeader();
    for (const OrderLine::Entry& entry : trackOrder.first.entries) {
        const VehicleSlot* slot = field::Find(entry.slot);
        if (!slot) continue;
        const float behind = field::GetCautionDistance(leader) - field::GetCautionDistance(*slot);
        const int32_t laps = slot->scoring->laps + int32_t(behind / field::LapLength());
        const bool yetToCross =
            laps + 1 == leaderLaps && slot->scoring->lapDistance > leader.scoring->lapDistance;
        if (laps < leaderLaps && !yetToCross) return slot;
    }
    return nullptr;
}

void GiveFreePass(int index) {
    if (index >= VehicleSlot::fieldCount) return;
    VehicleSlot& slot = dynMan->slots[size_t(index)];
    --slot.scoring->cautionLaps;
    const std::string text = TranslateText("Lucky dog") + " \"" + slot.GetDriverName() + "\" " +
                             TranslateText("has free pass to lap the field");
    PostAddMessageEvent(text);
    AddResultsStreamEntry("Score", "", text);
    if (slot.IsPlayer()) TriggerCommentaryEvent("PlayerLuckyDog");
}

}  // namespace

void Steward::AwardLuckyDog(int32_t leaderLaps) {
    constexpr int32_t onOvals = 1, onRoadCourses = 2;
    caution.luckyDogDone = true;
    if (!(GetSettingOrRule(playerFile->luckyDog, "LuckyDog") & (rules.roadCourse ? onRoadCourses : onOvals)))
        return;
    if (int64_t(leaderLaps) + GetRuleInt("LuckyDogLapsLeft", 10) >= lapLimit) return;
    const VehicleSlot* dog = FindLuckyDog(leaderLaps);
    if (!dog) return;
    if (field::IsInPitLane(*dog)) {
        caution.luckyDogDone = false;
        return;
    }
    trackOrder.SendToEndOfFirstLine(*dog);
    field::Post(Delivery::reliable, EventCategory::misc, MiscEvent::LuckyDog, 1)->Put(0, uint8_t(dog->index));
    GiveFreePass(dog->index);
}

void Steward::ApplyLuckyDog(const GameEvent& event) {
    Expect(HoldsSteps());
    if (event.payloadLength >= 1) GiveFreePass(event.Get<uint8_t>(0));
}
