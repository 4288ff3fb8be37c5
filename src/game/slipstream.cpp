#include "game/slipstream.h"

#include <algorithm>
#include <span>

#include "camera/cameramanager.h"
#include "foundation/keyvalue.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "input/hwinput.h"
#include "racecontrol/steward.h"
#include "render/engine.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// Shares of a vehicle's velocity that the air has right at its tail and right at its nose.
constexpr float tailShare = 0.8f, noseShare = 0.1f;
constexpr float spreading = 0.03f;  // m by which the wake widens with every metre
constexpr float reach = 60;         // m behind a vehicle to which its wake is felt
constexpr float slowest = 5;        // m/s below which a vehicle leaves no wake

struct Source {
    const Vehicle* car;
    Vec3 position, direction;
};

float FadeWith(float distance, const DraftingParams& params, float exponent) {
    return std::pow(1 + std::max(params.baseDropoff, 0.0f) * distance, -std::max(exponent, 0.0f));
}

float GetShareAt(const Source& source, const Vec3& point) {
    const Vec3 offset = point - source.position;
    const float along = Dot(offset, source.direction);
    const auto& extents = source.car->extents;
    return GetWakeShare(*source.car->draftingParams, {along - extents.front, -along - extents.rear,
                                                      (offset - source.direction * along).Length()});
}

// Wakes do not add up: in a queue the air is no faster than the strongest of them makes it.
struct Air {
    float strongest = 0;
    Vec3 velocity;

    void Feel(const Source& source, const Vec3& point) {
        const float share = GetShareAt(source, point);
        if (std::abs(share) > strongest) strongest = std::abs(share), velocity = source.car->velocity * share;
    }
};

void UpdateWind(Vehicle& car, std::span<const Source> sources) {
    const Vec3 forward = -car.orientation.Column(2);
    Air front, rear;
    for (const Source& source : sources) {
        if (source.car == &car || (source.position - car.position).LengthSquared() > reach * reach) continue;
        front.Feel(source, car.position + forward * car.extents.front);
        rear.Feel(source, car.position - forward * car.extents.rear);
    }
    car.SetWind(front.velocity, rear.velocity);
}

}  // namespace

float GetWakeShare(const DraftingParams& params, const WakePoint& point) {
    const float width = std::max(params.vehicleWidth, 0.1f);
    const float inLine = 1 - point.beside / (width + spreading * std::max(point.behind, 0.0f));
    if (inLine > 0 && point.behind > 0)
        return tailShare * inLine * FadeWith(point.behind, params, params.followingExponent);
    if (inLine > 0)
        return noseShare * inLine * FadeWith(std::max(point.ahead, 0.0f), params, params.leadingExponent);

    // The air that the nose pushes aside flows back along the flanks, and holds up a car that runs there.
    const float onFlank = 1 - std::abs(point.beside / width - 1.5f) * 2;
    if (onFlank <= 0) return 0;
    const float exponent = point.ahead > 0 ? params.sideLeadingExponent : params.sideFollowingExponent;
    return -noseShare * params.sideEffect * onFlank * FadeWith(std::abs(point.ahead), params, exponent);
}

void UpdateWakes() {
    std::array<Source, VehicleSlot::fieldCount> sources;
    size_t count = 0;
    for (int i = 0; i < dynMan->GetActiveCount() && !steward->rules.privateSession; ++i) {
        const Vehicle& car = *dynMan->GetSlot(i)->vehicle;
        if (const float speed = car.GetSpeed(); speed > slowest && car.draftingParams)
            sources[count++] = {&car, car.position, car.velocity / speed};
    }
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
        Vehicle& car = *dynMan->GetSlot(i)->vehicle;
        if (car.controlMode == localPhysics || car.controlMode == aiKinematic)
            UpdateWind(car, {sources.data(), count});
    }
}

// --- what a vehicle file and the mod say of it ----------------------------------------------------

const DraftingParams* DynMan::FindDraftingParams(DraftingParams values) {
    struct Default {
        const char* name;
        float DraftingParams::*value;
        float standard;
    };
    constexpr Default defaults[] = {
        {"BaseDropoff", &DraftingParams::baseDropoff, 0.195f},
        {"LeadingExponent", &DraftingParams::leadingExponent, 2},
        {"FollowingExponent", &DraftingParams::followingExponent, 2},
        {"VehicleWidth", &DraftingParams::vehicleWidth, 1.9f},
        {"SideEffect", &DraftingParams::sideEffect, 0.35f},
        {"SideLeadingExponent", &DraftingParams::sideLeadingExponent, 2},
        {"SideFollowingExponent", &DraftingParams::sideFollowingExponent, 5},
    };
    const KeyValueNode* group = contentSettings.root.Find("Drafting");
    for (const Default& entry : defaults) {
        float& value = values.*entry.value;
        if (value != DraftingParams::unset) continue;
        const auto text = group ? group->GetValue(entry.name) : std::nullopt;
        value = text ? std::strtof(std::string(*text).c_str(), nullptr) : entry.standard;
    }
    const auto found = std::find(draftingParams.begin(), draftingParams.end(), values);
    return found != draftingParams.end() ? &*found : &draftingParams.emplace_back(values);
}

// --- to look at it --------------------------------------------------------------------------------

// Draws the wind at the nose and at the tail of each car.
void DynMan::DrawFlowDebug() {
    constexpr uint16_t switchKey = TypedKey::ctrl | ScanCode::z;
    constexpr double pause = 0.125;  // s until the key switches again, since a held key repeats
    if (std::ranges::count(GetFrameTypedKeys(), switchKey) > 0)
        if (const double now = platform::PerformanceTime(); now - flowDebug.switchTime >= pause)
            flowDebug = {!flowDebug.on, now};
    View* const view = flowDebug.on ? cameraManager->GetActiveView() : nullptr;
    if (!view) return;
    for (const VehicleSlot* slot : slotMap) {
        const StepLock lock;
        const Vehicle& car = *slot->vehicle;
        const VehicleGraphics& shown = *car.graphics;
        for (const auto& [z, wind] :
             {std::pair{-car.extents.front, car.windFront}, {car.extents.rear, car.windRear}}) {
            constexpr float shownTime = 0.05f;  // s: a line is as long as the way of the wind in this time
            const Vec3 point = shown.body.orientation * Vec3(0, 1, z) + shown.referencePosition;
            colorBatch.push_back({point, point + (wind - shown.velocity) * shownTime, 0xFFFFFF, 0x0080FF});
        }
    }
    FlushColorBatch(*view);
}
