#include "world/road/gripline.h"

#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "scene/view.h"
#include "vehicle/vehicle.h"
#include "world/road/roadvalues.h"
#include "world/road/roadweathering.h"
#include "world/road/roadwiper.h"
#include "world/sky/weathergfx.h"
#include "world/vidman.h"
#include "world/weather/weatherparts.h"

struct Gripline::Simulation {
    RoadValues values;
    RoadWeathering weathering;
    RoadWiper wiper;
    std::array<VehicleTrail, VehicleSlot::safetyCar + 1> trails{};
};

namespace {

// Both four times a second, and never in the same step.
bool IsSendingPhase(int phase) { return phase == 0 || phase == 13 || phase == 25 || phase == 38; }
bool IsBlendingPhase(int phase) { return phase == 6 || phase == 19 || phase == 31 || phase == 44; }

WetRoad* FindWetRoad() { return weather->gfx ? weather->gfx->wetRoad.get() : nullptr; }

// For the date and the place that the sky has before a session gives it the track's.
RoadShade BuildShadeWords(WeatherGfx& gfx, std::span<const Vec3> points) {
    const RoadShade::Key key{int32_t(points.size()), gfx.GetTime(), gfx.GetLocation(),
                             int32_t(playerFile->trackDetail)};
    const std::string besideScene = std::string(StripExtension(vidMan->sceneFile)) + ".rrshd";
    const std::string cached = MakePath(Folder::log, "CBash\\" + std::string(GetPathFileName(besideScene)));
    RoadShade shade;
    if (shade.Read(besideScene, key) || shade.Read(cached, key)) return shade;

    platform::LocalTime time = key.date;
    for (size_t sample = 0; sample < RoadShade::sampleCount; ++sample) {
        const int seconds = RoadShade::firstSample + int(sample) * RoadShade::sampleInterval;
        time.hour = seconds / 3600, time.minute = seconds / 60 % 60, time.seconds = seconds % 60;
        shade.sunPath[sample] = gfx.GetSunDirection(time);
    }
    shade.Compute(points, CollectShadeCasters(gfx.scene));
    MakeDirectoryTree(StripToFolder(cached));
    shade.Write(cached, key);  // else it is worked out again the next time
    return shade;
}

// How many of so many points a frame takes, to get round at that rate.
size_t GetUploadCount(size_t points, double roundsPerSecond, double step) {
    constexpr size_t fewest = 100;
    return std::max(fewest, size_t(std::llround(std::abs(step) * double(points) * roundsPerSecond)));
}

}  // namespace

Gripline::Gripline() = default;
Gripline::~Gripline() = default;

// --- a track comes and goes -----------------------------------------------------------------------

void Gripline::Setup() {
    Release();
    WetRoad* const wetRoad = FindWetRoad();
    if (!wetRoad) return;
    wetRoad->ReleaseVertexVectors();
    if (wetRoad->GetPoints().empty()) return;

    const std::lock_guard guard(lock);
    road = wetRoad;
    road->notify = [this](WetRoad::Access access) { GriplineLock(access); };
    replayShown = replayMan->IsPlayingBack();
    if (MakesOwnWeather())
        simulation = std::make_unique<Simulation>(
            RoadValues(road->cells),
            RoadWeathering(BuildShadeWords(*weather->gfx, road->GetPoints()), TrackCollisionMesh),
            RoadWiper(TrackCollisionMesh));
}

void Gripline::Release() {
    const std::lock_guard guard(lock);
    road = nullptr;
    simulation.reset();
    clientQueue.Clear();
    replayQueue.Clear();
    lastStepTime = 0;
    uploadCursor = nearbyCursor = 0;
    damageTold = false;
}

int Gripline::FindMeshTriangles(const Mesh& mesh) const {
    const WetRoad* const wetRoad = FindWetRoad();
    return wetRoad ? wetRoad->FindMeshTriangles(mesh) : -1;
}

void Gripline::AddRoadReflector(Instance& instance) {
    if (WetRoad* const wetRoad = FindWetRoad()) wetRoad->AddRoadReflector(instance);
}

void Gripline::GriplineLock(WetRoad::Access access) {
    using enum WetRoad::Access;
    if (access == beforeClear) return Release();
    if (access == beforeLoad || access == beforeSave || access == beforeManual) return lock.lock();
    if (access == afterLoad && road) {
        clientQueue.Clear();  // it would bring the old road back
        if (simulation) simulation->values.Take(road->cells);
        road->ApplyVertexBytes(WetRoad::allPoints, 0, road->cells);
    }
    lock.unlock();
}

// --- the simulation -------------------------------------------------------------------------------

void Gripline::Step(double time, int phase) {
    const std::lock_guard guard(lock);
    if (!road) return;
    // The road stays from one session to the next, but not the clock.
    if (time < std::exchange(lastStepTime, time)) clientQueue.MakeAllDue();
    if (IsBlendingPhase(phase)) clientQueue.ApplyGriplineQueue(time, road->cells);
    if (simulation && !road->IsManual()) Simulate(time, phase);
}

void Gripline::Simulate(double time, int phase) {
    auto& [values, weathering, wiper, trails] = *simulation;
    const auto wipe = [&](const VehicleSlot& slot) {
        wiper.WipeVehicle(values, trails[size_t(slot.index)], slot.vehicle->position, slot.vehicle->velocity);
    };
    if (dynMan->IsSafetyCarInUse()) wipe(dynMan->GetSafetyCar());
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) wipe(*dynMan->GetSlot(i));
    weathering.Step(values, phase, float(GetPhysicsWeather().GetRainDensity()), weather->GetTimeOfDay());
    if (!IsSendingPhase(phase)) return;

    std::array<uint8_t, GriplinePayload::longest> payload{};
    const size_t length = values.BuildPayload(payload);
    const auto event = eventQueues->stepB.AddEvent();
    event->Init(Delivery::reliable, EventCategory::misc, float(time), MiscEvent::Gripline, int(length));
    std::ranges::copy(payload, event->payload.begin());
}

// --- events ---------------------------------------------------------------------------------------

void Gripline::Receive(const GameEvent& event) {
    const std::lock_guard guard(lock);
    if (!road || (!replayMan->IsPlayingBack() && event.session != game->GetSession())) return;
    if (!std::isfinite(event.time) || event.payloadLength > GriplinePayload::longest ||
        !GriplinePayload({event.payload.data(), event.payloadLength}, road->cells.size()).IsSound()) {
        if (!std::exchange(damageTold, true))
            TRACE(1, "A Gripline event is damaged or does not fit this track");
        return;
    }
    if (replayMan->IsPlayingBack())
        replayQueue.AddReplayed(event, replayMan->GetTargetTime(), road->replayCells);
    else
        clientQueue.Add(event);
}

void Gripline::ReplayStep(int phase) {
    const std::lock_guard guard(lock);
    if (road && IsBlendingPhase(phase))
        replayQueue.ApplyGriplineQueue(replayMan->GetTargetTime(), road->replayCells);
}

// --- frames ---------------------------------------------------------------------------------------

void Gripline::UploadVertexBytes() {
    const std::lock_guard guard(lock);
    if (!road) return;
    const bool replay = replayMan->viewActive || replayMan->IsPlayingBack();
    // An instant replay starts from the road as it is, and not from a clean one.
    if (!std::exchange(replayShown, replay) && replay) road->replayCells = road->cells;
    // Only the drawing ends here: the road's state counts for the tyres even when it is not shown.
    if (!renderDevice->GetD3DDevice() || !weather->gfx->switches.griplineSystem) return;

    const std::span<const RoadCell> cells = replay ? road->replayCells : road->cells;
    UploadInTurn(cells, vidMan->graphicsStep);
    if (const View* view = cameraManager->GetActiveView())
        UploadNear(cells, vidMan->graphicsStep, -view->GetPosition());
}

void Gripline::UploadInTurn(std::span<const RoadCell> cells, double step) {
    constexpr double roundsPerSecond = 0.2;
    const size_t count = std::min(cells.size(), GetUploadCount(cells.size(), roundsPerSecond, step));
    const size_t toEnd = std::min(count, cells.size() - uploadCursor);
    road->ApplyVertexBytes(int(toEnd), uploadCursor, cells);
    road->ApplyVertexBytes(int(count - toEnd), 0, cells);
    uploadCursor = (uploadCursor + count) % cells.size();
}

void Gripline::UploadNear(std::span<const RoadCell> cells, double step, const Vec3& eye) {
    constexpr float reach = 400;  // m
    constexpr double roundsPerSecond = 2;
    const auto isNear = [&](const Vec3& point) { return (point - eye).LengthSquared() < reach * reach; };
    const std::span<const Vec3> points = road->GetPoints();
    size_t budget = GetUploadCount(size_t(std::ranges::count_if(points, isNear)), roundsPerSecond, step);
    for (size_t seen = 0; seen < points.size() && budget > 0; ++seen) {
        if (isNear(points[nearbyCursor])) road->ApplyVertexBytes(1, nearbyCursor, cells), --budget;
        if (++nearbyCursor == points.size()) nearbyCursor = 0;
    }
}

void Gripline::DrawFootprints() {
    constexpr uint32_t color = 0x00FF00;
    const std::lock_guard guard(lock);
    View* const view = cameraManager->GetActiveView();
    if (!simulation || !view) return;
    for (const RoadWiper::Footprint& corners : simulation->wiper.GetLatestFootprints())
        for (const auto& [from, to] : {std::pair(0u, 1u), {1u, 3u}, {3u, 2u}, {2u, 0u}})
            colorBatch.push_back({corners[from], corners[to], color, color});
    FlushColorBatch(*view);
}
