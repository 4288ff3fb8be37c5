// The icons for flags, penalties and warnings.
#include "camera/replay/replayman.h"
#include "game/automode.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "hud/hudstate.h"
#include "hud/layout/hudlayout.h"
#include "hud/onscreen.h"
#include "hud/readouts/lampsandgauges.h"

// Joins the icons of the lit lamps into one string and draws it in a single call, so unlit ones
// leave no gap and the order of `flagIcons` is the order on the screen.
void DrawStatusIcons() {
    enum Icons : int32_t { none, flags, flagsAndVehicle };
    constexpr std::pair<int32_t, unsigned char> flagIcons[] = {
        {LampKind::BlueFlagActive, HudIcon::blueFlag},
        {LampKind::BlackFlagActive, HudIcon::blackFlag},
        {LampKind::StopGoActive, HudIcon::stopGo},
        {LampKind::DriveThruActive, HudIcon::driveThrough},
        {LampKind::OneLapToGoFlagActive, HudIcon::whiteFlag},
        {LampKind::CheckeredFlagActive, HudIcon::chequeredFlag},
        {LampKind::PitsClosed, HudIcon::pitsClosed},
        {LampKind::YellowFlagActive, HudIcon::yellowFlag}};
    // The test for a viewed slot has to come before the lamps are asked, because they read that
    // slot without checking it.
    if (playerFile->displayIcons == none || autoMode->IsQuickRaceOrReplay() || replayMan->viewActive ||
        !dynMan->GetViewedSlot() || !hudState.iconFont)
        return;
    HudString icons;
    const auto add = [&](bool on, unsigned char icon) {
        if (on) icons += HudString::Format("%c", icon);
    };
    for (const auto& [lamp, icon] : flagIcons) add(IsLampOn(lamp), icon);
    // With the setting at `flags` the string ends here; the three warnings about the vehicle
    // itself follow the flags only at `flagsAndVehicle`.
    if (playerFile->displayIcons == flagsAndVehicle) {
        add(IsLampOn(LampKind::EngineOverheating), HudIcon::overheating);
        add(IsLampOn(LampKind::LowFuel), HudIcon::lowFuel);
        add(IsVehicleStatusActive(), HudIcon::pitting);
    }
    // The horizontal scale serves both directions, so the icons keep their proportions.
    const float scale = hudState.scaleX * GetHudParameter(HudParam::TVOP_flagfontScale);
    const FlatRect place = GetHudArea().Part(hudLayout.GetRect(HudParam::HUDFLAGS_SCREENXPOS));
    TextPen{hudState.iconFont.get(), scale, scale}.Draw(icons, ToPixel(place.x), ToPixel(place.y),
                                                        opaqueWhite);
}
