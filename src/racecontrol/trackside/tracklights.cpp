#include "racecontrol/trackside/tracklights.h"

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackside/trackobjects.h"
#include "scene/animation.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

constexpr float longBefore = -1e9f;  // s

// The lap distance of the waypoint, on one branch, that is nearest to the object, or to the stand-in for a
// missing one.
float GetLapDistanceOf(Instance* object, Instance* standIn, int32_t branch) {
    if (!object) object = standIn;
    const Waypoint* waypoint =
        object ? aiDatabase->ScanNearestWaypoint(GetPlaceOfObject(*object), branch) : nullptr;
    return waypoint ? waypoint->lapDistance : 0;
}

bool IsApproaching(const VehicleSlot& slot, const PitOfficial& official, int32_t state) {
    constexpr float noticed = 3.75f, watched = 5.25f;  // s
    constexpr float beside = 10;                       // m
    const float distance = field::ShorterWay(official.lapDistance - slot.vehicle->GetTrackDistance());
    const float warning = state == PitOfficial::idle ? noticed : watched;
    return distance > -beside && distance < GetVehicleSpeed(*slot.vehicle) * warning + beside;
}

}  // namespace

// --- one light, one official ----------------------------------------------------------------------
void TrackLight::SetUpLight(std::string_view lightName, std::string_view glowName) {
    light = FindTrackObject(lightName);
    glow = FindTrackObject(glowName);
    if (!light) TRACE(1, "Could not find light \"%s\"", std::string(lightName).c_str());
    if (!glow) TRACE(1, "Could not find glow \"%s\"", std::string(glowName).c_str());
    shown = -1;
    ShowLightState(0);
}

void TrackLight::ShowLightState(int32_t state) {
    if (std::exchange(shown, state) == state) return;
    for (Instance* object : {light, glow}) {
        if (!object) continue;
        object->RewindTextureAnimations();  // also stops them
        object->SetTextureAnimationFrame(state);
    }
}

void PitOfficial::SetUpOfficial(std::string_view name) {
    *this = {.figure = FindTrackObject(name)};
    if (!figure || figure->meshes.empty()) return;
    const Mesh& mesh = *figure->meshes.front();
    animations = {mesh.FindAnimation("EXITOFFICIAL_IDLE"), mesh.FindAnimation("EXITOFFICIAL_HOLD"),
                  mesh.FindAnimation("EXITOFFICIAL_WAVE")};
    if (!animations[idle]) animations[idle] = mesh.FindAnimation("EXITOFFICIAL_IDLEA");
    if (animations[hold]) animations[hold]->flags |= Animation::hold;
    SetOfficialState(idle);
}

void PitOfficial::SetOfficialState(int32_t state) {
    if (state == shown || size_t(state) >= animations.size()) return;
    SwitchAnimation(shown >= 0 ? animations[size_t(shown)] : nullptr, animations[size_t(state)]);
    shown = state;
}

// --- all of them ----------------------------------------------------------------------------------
void TrackLights::SetUp() {
    start.SetUpLight("STARTLIGHT", "STARTGLOW");
    pitIn.SetUpLight("PITLIGHTIN", "PITGLOWIN");
    pitOut.SetUpLight("PITLIGHTOUT", "PITGLOWOUT");
    FindCautionLights();
    pitInOfficial.SetUpOfficial("PITOFFICIAL_000");
    pitOutOfficial.SetUpOfficial("PITOFFICIAL_001");
}

void TrackLights::FindCautionLights() {
    constexpr std::string_view word = "CautionLight";
    cautionLights.clear();
    const Scene* scene = vidMan->trackScene;
    if (!scene) return;
    for (const Instance* object : scene->ListInstances())
        if (const size_t at = FindTextNoCase(object->name, word); at != word.npos)
            cautionLights.emplace_back().SetUpLight(
                object->name, UpperCase("CautionGlow" + object->name.substr(at + word.size())));
}

void TrackLights::LocateLights() {
    pitInOfficial.lapDistance = GetLapDistanceOf(pitInOfficial.figure, pitIn.light, Waypoint::firstPitLane);
    pitOutOfficial.lapDistance =
        GetLapDistanceOf(pitOutOfficial.figure, pitOut.light, Waypoint::firstPitLane);
    Instance* exit = pitOut.light ? pitOut.light : pitOutOfficial.figure;
    if (!exit) exit = FindTrackObject("XPITOUT");  // a track without a light still has the exit line
    pitExitDistance = GetLapDistanceOf(exit, nullptr, Waypoint::mainPath);
    pitExitPosition = exit ? std::optional(GetPlaceOfObject(*exit)) : std::nullopt;
}

// Sets the lights as a session begins. Its first step tells the other players, since `lastBroadcast` is long
// ago.
void TrackLights::Restart() {
    for (auto& state : requested) state = 0;
    SetLightState(pitInSignal, PitLight::warning);
    SetLightState(pitOutSignal, PitLight::closed);
    vehicleAtPitExit = false;
    lastBroadcast = longBefore;
}

void TrackLights::Clear() {
    start = pitIn = pitOut = {};
    cautionLights.clear();
    pitInOfficial = pitOutOfficial = {};
    pitExitPosition.reset();
}

void TrackLights::RequestLightState(Signal signal, int32_t state) {
    if (GetState(signal) == state) return;
    SetLightState(signal, state);
    Broadcast();
}

void TrackLights::Broadcast() {
    lastBroadcast = field::Now();
    const auto pair = [this](Signal low, Signal high) {
        return uint8_t(GetState(high) << 4 | (GetState(low) & 15));
    };
    const EventHandle event = field::Post(Delivery::repeated, EventCategory::vfx, VfxEvent::RaceLights, 3);
    event->Put(0, pair(startSignal, cautionSignal));
    event->Put(1, pair(pitInSignal, pitOutSignal));
    event->Put(2, pair(pitInOfficialSignal, pitOutOfficialSignal));
}

void TrackLights::UpdateStep() {
    constexpr float repeatAfter = 3;  // s
    const float now = field::Now();
    if (GetState(pitOutSignal) != PitLight::closed) {
        const bool blink = vehicleAtPitExit && now - std::floor(now) >= 0.5f;
        RequestLightState(pitOutSignal, blink ? PitLight::warning : PitLight::open);
    }
    UpdateOfficials();
    if (now - lastBroadcast > repeatAfter) Broadcast();
}

void TrackLights::UpdateOfficials() {
    const auto update = [this](const PitOfficial& official, Signal own, Signal light, auto isOnItsWay) {
        if (!official.figure) return;
        const bool approached = std::ranges::any_of(field::Slots(), [&](const VehicleSlot& slot) {
            return isOnItsWay(slot) && IsApproaching(slot, official, GetState(own)) &&
                   !slot.vehicle->IsInGarage();
        });
        const int32_t gesture = GetState(light) == PitLight::closed ? PitOfficial::hold : PitOfficial::wave;
        RequestLightState(own, approached ? gesture : PitOfficial::idle);
    };
    update(pitInOfficial, pitInOfficialSignal, pitInSignal, [](const VehicleSlot& slot) {
        const Waypoint* waypoint = slot.vehicle->GetNearestWaypoint();
        return waypoint && waypoint->branchId == Waypoint::firstPitLane;
    });
    update(pitOutOfficial, pitOutOfficialSignal, pitOutSignal, field::IsInPitLane);
}

// --- the main thread ------------------------------------------------------------------------------
void TrackLights::Show(Signal signal, int32_t state) {
    switch (signal) {
        case startSignal:
            return start.ShowLightState(state);
        case cautionSignal:
            for (TrackLight& light : cautionLights) light.ShowLightState(state);
            return;
        case pitInSignal:
            return pitIn.ShowLightState(state);
        case pitOutSignal:
            return pitOut.ShowLightState(state);
        case pitInOfficialSignal:
            return pitInOfficial.SetOfficialState(state);
        default:
            return pitOutOfficial.SetOfficialState(state);
    }
}

void TrackLights::UpdateFrame() {
    for (int signal = 0; signal < signalCount; ++signal) Show(Signal(signal), GetState(Signal(signal)));
}

// An instance's own events come back a frame late, so they must not undo what it has decided since.
void TrackLights::ApplyRaceLights(const GameEvent& event) {
    if (event.payloadLength < signalCount / 2) return;
    const bool fromHost = !game->HasAuthority() && event.sender != netComm->GetLocalNodeId();
    for (int signal = 0; signal < signalCount; ++signal) {
        const int32_t state = event.Get<uint8_t>(signal / 2) >> (signal % 2 * 4) & 15;
        if (fromHost) SetLightState(Signal(signal), state);
        Show(Signal(signal), state);
    }
}
