// A plain driver for the player's car, at a test wheel: out of the garage, once round the track with the
// inner wheels on the kerbs, and through the whole pit lane.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "ai/path/aidatabase.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"

class TestDriver {
  public:
    struct Inputs {
        float steering, throttle, brake;
    };

    explicit TestDriver(const Vehicle& vehicle) : car(vehicle) {
        PlanRoute();
        PlanSpeeds();
    }

    bool HasArrived() const { return at + 1 == route.size(); }
    bool IsBoundForPitLane() const { return route[at].waypoint->branchId == Waypoint::firstPitLane; }
    float GetStray() const {  // m beside the route
        return std::fabs(Dot(car.position - route[at].position, route[at].waypoint->perpendicular));
    }

    Inputs Drive() {
        while (!HasArrived() && DistanceTo(at + 1) < DistanceTo(at)) ++at;
        constexpr float turnIn = 9, garagePace = 5;  // m from the lane, m/s
        leftGarage = leftGarage || GetStray() < turnIn;
        const float lacking = (leftGarage ? route[at].speed : garagePace) - car.GetForwardSpeed();
        return {leftGarage ? Steer() : 0, std::clamp(lacking / 2, 0.f, 1.f),
                std::clamp(-lacking / 4, 0.f, 0.8f)};
    }

  private:
    struct Mark {
        const Waypoint* waypoint;
        Vec3 position;
        float speed = 0;  // m/s
    };

    static bool IsPitLane(const Waypoint* w) { return w && w->branchId == Waypoint::firstPitLane; }
    float DistanceTo(size_t i) const { return (route[i].position - car.position).Length(); }

    void Add(const Waypoint* w) {
        constexpr float halfTrack = 0.75f;  // m, half the distance between left and right wheels
        const float bend = w->lines[0].turnCurvature;
        const float kerb = bend > 0 ? w->roadRight + w->cutRight / 2 : w->roadLeft + w->cutLeft / 2;
        const float inwards = IsPitLane(w) ? 0 : std::clamp(bend * 200, -1.f, 1.f);
        route.push_back({w, w->position + w->perpendicular * (inwards * (kerb - halfTrack))});
    }

    void PlanRoute() {
        const Waypoint* w = nullptr;
        const auto away = [&](const Waypoint& other) { return (other.position - car.position).Length(); };
        for (const Waypoint& other : aiDatabase->waypoints)
            if (other.inUse && IsPitLane(&other) && (!w || away(other) < away(*w))) w = &other;
        for (; IsPitLane(w); w = w->next) Add(w);
        for (; !IsPitLane(w->branch) || IsPitLane(w->branch->prev); w = w->next) Add(w);
        for (w = w->branch; IsPitLane(w); w = w->next) Add(w);
    }

    void PlanSpeeds() {
        constexpr float top = 50, inPitLane = 16, sideways = 8, braking = 6;  // m/s, m/s, m/s2, m/s2
        route.back().speed = inPitLane;
        for (size_t i = route.size() - 1; i-- > 0;) {
            const Waypoint* const w = route[i].waypoint;
            const float next = route[i + 1].speed, way = (route[i + 1].position - route[i].position).Length();
            const float inBend = std::sqrt(sideways / std::max(std::fabs(w->lines[0].turnCurvature), 1e-4f));
            route[i].speed = std::min(
                {IsPitLane(w) ? inPitLane : top, inBend, std::sqrt(next * next + 2 * braking * way)});
        }
    }

    // Steers on the arc that leads to a point ahead.
    float Steer() const {
        size_t aim = at;
        while (aim + 1 < route.size() && DistanceTo(aim) < 10 + 0.35f * car.GetSpeed()) ++aim;
        const Vec3 way = car.orientation.TransposeTimes(route[aim].position - car.position);
        const float wheelbase = car.wheels[2].wheelPosition.z - car.wheels[0].wheelPosition.z;
        const float angle = -2 * wheelbase * way.x / way.LengthSquared();
        return std::clamp(angle / float(car.setup->GetValue(GarageSetup::SteerLock)), -1.f, 1.f);
    }

    const Vehicle& car;
    std::vector<Mark> route;
    size_t at = 0;
    bool leftGarage = false;
};
