#include "camera/presentation/gridwalk.h"

#include "ai/path/aidatabase.h"
#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/tracksidecameramanager.h"
#include "game/dynman.h"
#include "hud/onscreen.h"
#include "world/vidman.h"

namespace {

constexpr float topSpeed = 3.25f;  // m/s
constexpr int leadingPoints = 3;   // points of the path before the one between the first two cars
constexpr int32_t carPage = 0, afterPage = 1, titlePage = 2;  // pages of the broadcast overlay

Vec3 GetPointBehind(int place) {
    return (VehicleSlot::FindGridPlace(place).position + VehicleSlot::FindGridPlace(place + 1).position) / 2;
}

}  // namespace

Gridwalk::Gridwalk() : originalCamera(cameraManager->GetActiveCamera()), carCount(dynMan->GetActiveCount()) {
    camera.name = "GRIDWALK_CAM";
    camera.fov = camera.lens.baseFov = {90, 62.5f};
    camera.lens.lodMultiplier = 1.25f;
    camera.lens.farClip = 0;  // 0: the view keeps its clip planes
    camera.movementRate = topSpeed;
    camera.trackingRate = 2;
    BuildPath();
    camera.Reset();
    cameraManager->SelectView(ViewType::firstTrackside, true);
    RequestTvOverlayPage(titlePage);
    Place(0);
}

Gridwalk::~Gridwalk() {
    RequestTvOverlayPage(noTvOverlayPage);
    RequestTvOverlayPage(afterPage);
    cameraManager->directCamera = nullptr;
    cameraManager->SetActiveCamera(originalCamera.Find());
}

// The path comes down from ahead of the grid, and then leads between the two files of cars at the height of a
// crouching cameraman.
void Gridwalk::BuildPath() {
    constexpr float height = 0.65f, descent[leadingPoints] = {2.25f, 0.75f, 0.25f};  // m
    constexpr int lastBetween = VehicleSlot::fieldCount - 2;
    std::vector<Vec3> points;
    for (int place = -leadingPoints; place < carCount + 2; ++place) {
        // Beyond both ends of the grid, and where the track has no more places, the path goes straight on.
        Vec3 point;
        if (place < 0)
            point = GetPointBehind(0) + (GetPointBehind(1) - GetPointBehind(0)) * float(place);
        else if (place > lastBetween || !AIDatabase::IsLocationSet(aiDatabase->GetGridLocation(place + 1)))
            point = points.back() * 2 - points.end()[-2];
        else
            point = GetPointBehind(place);
        points.push_back(point);
    }
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = -(points[i] + Vec3(0, height + (i < leadingPoints ? descent[i] : 0), 0));
    camera.path.SetPoints(points);
}

// The stretch of the curve that ends at a car is as long as the straight line one control point earlier: see
// `MovementPath::GetLength`.
float Gridwalk::GetWayLeft() const {
    const auto points = camera.path.GetPoints().subspan(size_t(gridPosition + 1), 2);
    const float length = points[1].distance - points[0].distance;
    return length > 0 ? (points[1].distance - camera.GetPathDistance()) / length : 0;
}

Vec3 Gridwalk::GetAim() const {
    const int point = stage == walking ? gridPosition + leadingPoints : leadingPoints + 1;
    return -camera.path.GetPoints()[size_t(point)].position;
}

void Gridwalk::GoToNextCar() {
    if (gridPosition + 1 < carCount) {
        ++gridPosition;
        stage = walking;
        if (gridPosition == 0) RequestTvOverlayPage(carPage, true);
        AdvanceTvOverlayPage();
    } else {
        stage = lingering;
        stageTimer = 3;
    }
}

void Gridwalk::Place(float step) {
    constexpr float acceleration = 1, deceleration = 1.5f;  // m/s2
    const bool advances = stage != title;
    if (advances) {
        const float wanted = std::clamp(GetWayLeft(), 0.f, 1.f) * topSpeed;
        camera.movementRate = MoveToward(camera.movementRate, wanted,
                                         step * (wanted > camera.movementRate ? acceleration : deceleration));
    }
    camera.Update({GetAim(), {}, {}, float(vidMan->frameTime), advances ? step : 0});

    cameraManager->directCamera = &camera;
    cameraManager->skipNextUpdate = true;
    if (const TracksideCameraManager& manager = *cameraManager->trackside; manager.view) {
        manager.PlaceView(*manager.view, camera, camera.fov, camera.position, camera.orientation);
        cameraManager->attached->sideViews.PlaceSideViews(*manager.view);
    }
}

bool Gridwalk::Step(float step) {
    // Share of the stretch that may be left: the slowing camera would never get to its end.
    constexpr float arrived = 0.4f;
    stageTimer -= step;
    if (stage == lingering && stageTimer <= 0) return true;
    if (stage == title ? stageTimer <= 0 : stage == walking && GetWayLeft() < arrived) GoToNextCar();
    Place(step);
    return false;
}
