#include "screens/multiplayer/admincommands.h"

#include "foundation/text.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "multiplayer/netcomm.h"
#include "screens/session/selectedvehicle.h"
#include "ui/basegizmo.h"

namespace {

bool NamesADriver(std::string_view instruction) {
    constexpr std::string_view commands[] = {"/subpenalty",   "/addpenalty", "/changelaps", "/callvote kick",
                                             "/callvote ban", "/editgrid",   "/setmass",    "/unthrottle"};
    return std::ranges::any_of(
        commands, [&](std::string_view command) { return ContainsNoCase(instruction, command); });
}

}  // namespace

void SendNetworkInstruction(Options_BaseGizmo* caller) {
    constexpr int longest = 256;
    if (!caller || !IsNetworkGame()) return;
    std::string instruction = CopyStringN(caller->caption2, longest);
    if (const VehicleSlot* target = NamesADriver(instruction) ? FindSelectedVehicle() : nullptr)
        instruction = CopyStringN(instruction + target->GetDriverName(), longest);
    if (!instruction.empty()) game->RunOnMainThread([&] { netComm->SendChat(instruction); });
}
