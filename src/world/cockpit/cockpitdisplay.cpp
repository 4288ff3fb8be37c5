/*
 * Draws the instruments of a cockpit into textures of its materials. Setup resolves the names in a
 * CockpitInfo to faces, needles, fonts and target textures; what it cannot find stays null, and
 * later steps test for that. Each frame, Update first decides how much is known of the viewed car,
 * then restores the textures, prints the readouts, sets the lights, draws the page of the display
 * and last the needles. Since drawing adds to what is in a texture, restoring must come before all
 * of it.
 */
#include "world/cockpit/cockpitdisplay.h"

#include "camera/replay/replayman.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/framelock.h"
#include "game/vehicleslot.h"
#include "hud/layout/hudlayout.h"
#include "hud/onscreen.h"
#include "hud/readouts/lampsandgauges.h"
#include "hud/readouts/timing.h"
#include "platform/system.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "vehicle/vehicle.h"

namespace {

// The control mode that decides what the instruments show. An instant replay counts as a replay, too: what is
// recorded of a car is not enough for all of them.
ControlMode GetShownMode(const VehicleSlot& slot) {
    return replayMan->IsInstantReplay() ? replayPlayback : slot.GetControlMode();
}

// Passes on only textures made as render targets; an ordinary picture of the right name counts as
// not found.
Texture* IfDrawnInto(Texture* texture) {
    return texture && texture->Has(Texture::renderTarget) ? texture : nullptr;
}

// Tries the name from the cockpit's file first. The tachometer then has two further names to fall
// back on and the fuel pressure one; the other gauges have none.
OwnedTexture FindDialFace(size_t gauge, const std::string& name) {
    const auto find = [](std::string_view face) {
        return face.empty() ? nullptr : IfDrawnInto(FindTexture(face));
    };
    Texture* face = find(name);
    if (gauge == CockpitInfo::tachometer)
        for (const char* other : {"TACH_01.TGA", "TACH_COCKPIT.TGA"})
            if (!face) face = find(other);
    if (!face && gauge == CockpitInfo::fuelPressure) face = find("FUEL_COCKPIT.TGA");
    // References are counted on the first frame of an animated texture, which lies frameIndex
    // entries before this one. For frame 2 that is two entries back.
    if (face) ++(face - face->frameIndex)->references;
    return OwnedTexture(face);
}

// Reports a missing name. The usual names are not reported: they are used where the cockpit's file names
// nothing, and may be missing. Nor is anything reported when the program runs without a screen: no texture or
// material is found then.
void ReportMissing(const char* kind, const std::string& name, const std::string& usual) {
    if (!(renderDevice->flags & nullDevice) && !name.empty() && !TextEqualNoCase(name, usual))
        TRACE(1, "The cockpit finds no %s \"%s\"", kind, name.c_str());
}
constexpr const char* surface = "texture to draw into";

}  // namespace

// --- setting up -----------------------------------------------------------------------------------

void CockpitDisplay::Setup(const CockpitInfo& info, Instance& body) {
    // Must come first: it resets the whole object, isSetUp included, and so drops everything of
    // the previous vehicle.
    Release();
    isSetUp = true;
    // Both archives last until the end of this function, so the textures and fonts have to be
    // looked up within it.
    const ScopedArchive vehiclePictures(MakePath(Folder::vehicles, "CMAPS.MAS"));
    const std::string core = MakePath(Folder::coreData, "CMAPS.MAS");  // not every installation has one
    const ScopedArchive corePictures(platform::FileExists(core) ? core : "");
    SetUpDials(info);
    SetUpReadouts(info, body);
    SetUpLights(info, body);
    // Needs the target that SetUpReadouts found, so it cannot move further up.
    if (const Texture* lcd = readouts[CockpitInfo::lcd].target) pages.Setup(*lcd);
}

void CockpitDisplay::SetUpDials(const CockpitInfo& info) {
    for (size_t i = 0; i < dials.size(); ++i) {
        const GaugeInfo& gauge = info.gauges[i];
        auto& [face, needle] = dials[i];
        face = FindDialFace(i, gauge.background);
        // The dial keeps its null face, and Clear and DrawDials pass over it.
        if (!face) {
            ReportMissing(surface, gauge.background, CockpitInfo().gauges[i].background);
            continue;
        }
        needle.LoadNeedles(gauge.needleMap, gauge.needlePeakMap);
        // The centre is given as a fraction of the face: 0.5 on a face 256 wide is pixel 128. It
        // therefore fits faces of different sizes.
        needle.Place({RoundToPixel(float(face->width) * gauge.centre[0]),
                      RoundToPixel(float(face->height) * gauge.centre[1])},
                     {gauge.needleSize[0], gauge.needleSize[1]});
        needle.startAngle = gauge.startAngle, needle.endAngle = gauge.endAngle;
        needle.clockwise = gauge.clockwise;
    }
}

void CockpitDisplay::SetUpReadouts(const CockpitInfo& info, Instance& body) {
    for (size_t i = 0; i < readouts.size(); ++i) {
        const ReadoutInfo& wanted = info.readouts[i];
        // The background names a material and not a texture. The readout goes into the texture of
        // that material's first stage.
        Material* const material = GetMaterialLibrary().FindMaterial(wanted.background, &body, true);
        TextureStage* const stage = material ? material->GetStage(0) : nullptr;
        Texture* const target = IfDrawnInto(stage ? stage->textures : nullptr);
        if (!target) {
            ReportMissing(surface, wanted.background, CockpitInfo().readouts[i].background);
            continue;
        }
        // A name without a dot gets the usual ending: "DIGITS" is loaded as "DIGITS.BMP".
        const bool named = wanted.font.find('.') != std::string::npos;
        readouts[i] = {target,
                       LoadFlatFont(named ? wanted.font : wanted.font + ".BMP"),
                       {wanted.scale[0], wanted.scale[1]},
                       wanted.color};
        // A readout without a font keeps its target, so Clear still restores that texture.
        if (!readouts[i].font) ReportMissing("font", wanted.font, CockpitInfo().readouts[i].font);
    }
}

void CockpitDisplay::ResetPeaks() {
    for (Dial& dial : dials) dial.needle.ResetPeak();
}

// --- each frame -----------------------------------------------------------------------------------

void CockpitDisplay::Update(const VehicleSlot& slot) {
    // The three values are taken in one go, so that they belong to the same moment.
    const auto [mode, engineRuns, driver] = ReadBetweenSteps([&] {
        return std::tuple(GetShownMode(slot), GetShownEngineSpeed(*slot.vehicle) > 0, slot.driverKind);
    });
    const int32_t page = onScreen->mfdMode;
    // A car simulated here needs an instrument model. For others, a turning engine is the sign
    // that there is something to show.
    const bool hasData = mode == localPhysics ? HasInstrumentModel(slot) : engineRuns;
    const bool ofAnyCar = page == MfdPage::timing || page == MfdPage::standings || page == MfdPage::raceInfo;
    const bool isScored = mode == aiKinematic || mode == remoteVehicle || replayMan->replayLoaded;
    // A car simulated here has every page. Others have only timing, standings and race
    // information, and only if they are scored: a remote car can show standings, but no other kind
    // of page.
    const bool pageAvailable = hasData && (mode == localPhysics || (ofAnyCar && isScored));

    Clear();  // all before any is drawn: several dials may share a face
    if (hasData) DrawReadouts(slot);
    UpdateLights(pageAvailable, hasData);
    if (const Readout& lcd = readouts[CockpitInfo::lcd]; lcd.font) {
        if (pageAvailable)
            pages.Draw(page, lcd.GetPen(), lcd.colour);
        else if (hasData && driver != DriverKind::local)
            OnboardPages::DrawNotice(page, lcd.GetPen(), lcd.colour);
    }
    DrawDials();
    ReturnToScreen();
}

void CockpitDisplay::Clear() const {
    for (const Readout& readout : readouts)
        if (readout.target) RestoreTexture(*readout.target);
    for (const Dial& dial : dials)
        if (dial.face) RestoreTexture(*dial.face);
}

void CockpitDisplay::Print(CockpitInfo::Readout readout, std::string_view text) const {
    readouts[readout].GetPen().Draw(text, 0, 0, readouts[readout].colour);
}

void CockpitDisplay::DrawReadouts(const VehicleSlot& slot) const {
    constexpr uint32_t allChannels = 15;
    constexpr size_t longestGear = 3;
    const auto [mode, oil, water] = ReadBetweenSteps([&] {
        const AdvancedVehicleModelBase& model = *slot.vehicle->model;
        return std::tuple(GetShownMode(slot), model.GetOilTemperature(), model.GetWaterTemperature());
    });
    renderDevice->SetColorWriteMask(allChannels);
    const char letter = GetGearChar();
    const std::string_view gear(&letter, 1);
    // Forward gears print their digit. For 0 and below, the letter is translated and cut to three
    // characters.
    Print(CockpitInfo::gears, GetGear() > 0 ? gear : Translated(gear).substr(0, longestGear));
    Print(CockpitInfo::speed, HudString::Format("%3d", RoundToPixel(GetUserSpeed())));
    // What is known of a car shrinks from mode to mode, so the prints are ordered by it: gear and
    // speed for all, place and laps outside replays, the rest only with local physics.
    if (mode == replayPlayback) return;
    Print(CockpitInfo::place, GetHudText(TextKind::PositionOutOfMax).text);
    Print(CockpitInfo::laps, GetHudText(TextKind::LapsOutOfMax).text);
    if (mode != localPhysics) return;
    Print(CockpitInfo::rpm, HudString::Format("%5d", RoundToPixel(GetEngineRPM())));
    Print(CockpitInfo::oilTempDigit, FormatTemperature(oil));
    Print(CockpitInfo::waterTempDigit, FormatTemperature(water));
}

void CockpitDisplay::DrawDials() {
    for (int32_t kind = 0; kind < CockpitInfo::gaugeCount; ++kind) {
        auto& [face, needle] = dials[size_t(kind)];
        if (!face) continue;
        const auto [minimum, maximum] = GetGaugeRange(kind);
        // Equal limits would divide by zero below.
        if (maximum <= 0 || maximum == minimum) continue;
        // The needle takes its place within the range: 5000 between 2000 and 8000 is 0.5.
        needle.SetValue((GetGaugeValue(kind) - minimum) / (maximum - minimum));
        needle.Draw(face.get());
    }
}
