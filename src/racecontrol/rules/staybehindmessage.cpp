// Whom the player has to stay behind, in the formation lap and under a caution, and in which line: the
// message that tells him.
#include "ai/driver/driving.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "hud/onscreen.h"
#include "racecontrol/field.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"

namespace {

// In the formation lap the two lines keep to their sides of the grid. At a restart the first line is on the
// right.
bool IsInRightLine(const VehicleSlot& slot) {
    const bool inFirst = trackOrder.IsInFirstLine(slot);
    const OrderLine& line = inFirst ? trackOrder.first : trackOrder.second;
    const VehicleSlot* const head = field::Find(line.SlotAt(0));
    if (game->GetSessionPhase() != SessionPhase::formationLap || !head) return inFirst;
    return GetGridColumnLine(*head) == LineId::right;
}

std::string_view GetLineName(const VehicleSlot& slot) {
    const bool road = steward->rules.roadCourse;
    if (IsInRightLine(slot)) return road ? "(In Right Line)" : "(In Outside Line)";
    return road ? "(In Left Line)" : "(In Inside Line)";
}

}  // namespace

void VehicleScoring::ShowStayBehind(int32_t target, bool force) {
    if ((target == formation.stayBehindTarget && !force) || steward->lapLimit <= steward->GetLeaderLaps())
        return;
    formation.stayBehindTarget = target;
    constexpr std::string_view behindDriver = "Stay Behind", behindSafetyCar = "Stay Behind The Safety Car";
    field::RemoveMessage(behindDriver, true);
    field::RemoveMessage(behindSafetyCar, true);
    const bool isDriver = target >= 0 && target < VehicleSlot::fieldCount;
    if (game->GetSessionPhase() == SessionPhase::over || (!isDriver && !safetyCar.deployed)) return;

    const bool formationLap = game->GetSessionPhase() == SessionPhase::formationLap;
    std::string text = CopyStringN(TranslateText(formationLap ? "Formation Lap:" : "Caution Lap:"), 63) +
                       " " + TranslateText(isDriver ? behindDriver : behindSafetyCar);
    if (isDriver) text += " " + dynMan->slots[size_t(target)].GetDriverName();
    if (trackOrder.second.Count() > 0) text += " " + TranslateText(GetLineName(*slot));
    PostAddMessageEvent(text);
}

void VehicleScoring::ShowStayBehindThrottled(int32_t target) {
    constexpr float interval = 15;  // s
    if (field::Now() <= formation.stayBehindTime + interval) return;
    ShowStayBehind(target, true);
    formation.stayBehindTime = field::Now();
}
