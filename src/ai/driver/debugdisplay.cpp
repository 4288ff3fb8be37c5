// Shows the makers of a track what an AI driver sees and does. It runs on the main thread, so the values may
// come from different steps.
#include <algorithm>

#include "ai/driver/aidriver.h"
#include "ai/path/waypoint.h"
#include "camera/cameramanager.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "racecontrol/safetycar.h"
#include "render/font.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

constexpr int rowHeight = 18, textWidth = 350;  // pixels
using Rows = std::vector<std::string>;

int Percent(float share) { return int(share * 100); }

// Darkens the screen between two heights, which are shares of the screen's.
void DrawBand(float top, float bottom) {
    constexpr uint32_t shade = 0x80000000;
    Polygon* const band = CreatePolygon(Polygon::screen, nullptr, Polygon::alphaBlended);
    if (!band) return;
    // The usual shader would multiply the colour by a texture that is not there.
    band->SetLayerShaderByName(renderDevice->FindShader("L0SCREENT0", true), {});
    const auto width = float(vidMan->screenWidth), height = float(vidMan->screenHeight);
    band->SetScreenVertex(0, 0, top * height, 0, 0, 0, shade);
    band->SetScreenVertex(1, 0, bottom * height, 0, 0, 1, shade);
    band->SetScreenVertex(2, width, bottom * height, 0, 1, 1, shade);
    band->SetScreenVertex(3, width, top * height, 0, 1, 0, shade);
    std::ignore = band->Draw(renderDevice->GetActiveColorTarget(), nullptr);
    DestroyPolygon(band);
}

void DrawRows(const Rows& rows, int x, int y) {
    Font* font = FindFont("ARIAL");
    if (!font && !(font = FindFont("FTFRAMERATE"))) return;
    for (const std::string& row : rows) {
        font->DrawText(row, x, y, renderDevice->GetActiveColorTarget());
        y += rowHeight;
    }
}

void DrawWorldLines(const AIDriver& driver) {
    constexpr uint32_t red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF, yellow = 0xFFFF00;
    constexpr float headingLength = 10, axisLength = 2;  // m
    View* const view = cameraManager->GetActiveView();
    const Waypoint* const target =
        driver.route
            .lookAhead[size_t(std::min(driver.aim.targetSegment + 1, DriverRoute::lookAheadCount - 1))];
    if (!view || !target) return;
    const Vec3 from = driver.place.position, side = driver.slot->vehicle->orientation.Column(0) * axisLength;
    const ScreenLine lines[] = {{from, from + driver.place.heading * headingLength, red, red},
                                {from, target->position, green, green},
                                {from, Vec3(driver.aim.aimPoint), yellow, yellow},
                                {from - side, from + side, blue, blue}};
    renderDevice->DrawWorldLines(view, renderDevice->GetActiveColorTarget(), lines, ownLineColors);
}

Rows DescribeCar(const AIDriver& driver) {
    const Vehicle& car = *driver.slot->vehicle;
    const auto& [frontLeft, frontRight, rearLeft, rearRight] = car.wheels;
    const LateralControl& lateral = driver.lateral;
    const LineChoice& line = driver.line;
    const int brake = Percent(car.brake), throttle = Percent(car.throttle),
              unfiltered = Percent(car.throttleEcho);
    const float ahead = driver.aim.lookAheadDistance;
    return {FormatText("Grip %3d%% %3d%% %3d%% %3d%%", Percent(frontLeft.usage), Percent(frontRight.usage),
                       Percent(rearLeft.usage), Percent(rearRight.usage)),
            FormatText("flr %.2f %.2f %.2f %.2f", frontLeft.saturation, frontRight.saturation,
                       rearLeft.saturation, rearRight.saturation),
            unfiltered == throttle
                ? FormatText("Brakes %d%% ahead %.2f Throttle %d%%", brake, ahead, throttle)
                : FormatText("Brakes %d%% ahead %.2f Throttle %d%% (unf=%d%%)", brake, ahead, throttle,
                             unfiltered),
            FormatText("dir:(%5.2f,%5.2f,%5.2f,%5.2f)g", lateral.lateralShift, lateral.lateralRoomLeft,
                       lateral.lateralOffset, lateral.lateralRoomRight),
            FormatText("LL:%.2f Rel:%.2f RL:%.2f", lateral.lateralMin, driver.place.lineError,
                       lateral.lateralMax),
            FormatText("State:(%s), %d, %.2f, %.2f, %d, %.2f", std::string(driver.GetStateName()).c_str(),
                       line.currentLine, driver.speed.initialDecel, line.lineBlend, line.previousLine,
                       line.lineBlendOffset)};
}

Rows DescribePace(const AIDriver& driver) {
    const LateralControl& lateral = driver.lateral;
    const PathPlace& place = driver.place;
    return {FormatText("AI %3d%%  ID %d  Line %d", playerFile->Current().aiDriverStrength.current,
                       driver.slot->index, driver.line.currentLine),
            FormatText("track %.2f obst %.2f per %.2f", driver.speed.trackSpeedMargin,
                       driver.caps.hardSpeedCap - place.currentSpeed, place.speedRatio),
            safetyCar.deployed ? FormatText("paceP %.2f paceV %.2f", safetyCar.GetLapDistance(),
                                            dynMan->GetSafetyCar().vehicle->GetSpeed())
                               : FormatText("crrt %.2f max %.2f lat %.2f long %.2f", driver.pace.speedScale,
                                            driver.talent.speed, place.lateralVelocity, place.speedAlongLine),
            FormatText("linc (%.2f)%.2f %d rinc (%.2f) %.2f %d", lateral.baseAvoidRateLeft,
                       lateral.avoidRateLeft, lateral.leftIncrease, lateral.baseAvoidRateRight,
                       lateral.avoidRateRight, lateral.rightIncrease)};
}

// Draws a column for each neighbour, in the order in which they drive from left to right.
void DrawNeighbours(const DriverTraffic& traffic) {
    auto neighbours = traffic.neighbours;
    std::ranges::stable_sort(neighbours, {}, &Neighbour::lateralGap);
    int x = 0;
    for (const Neighbour& neighbour : neighbours) {
        if (!neighbour.neighbourCar) continue;
        const int index = neighbour.neighbourCar->index;
        const std::string decision(GetPassDecisionName(traffic.opponents[size_t(index)].passDecision));
        DrawRows(
            {FormatText("%d  plan:%s", index, decision.c_str()),
             FormatText("%s %s", std::string(GetRelationName(neighbour.relation)).c_str(), decision.c_str()),
             FormatText("lr:%.4f lc:%.4f  /  rr:%.4f rc:%.4f", neighbour.leftRatio, neighbour.leftTime,
                        neighbour.rightRatio, neighbour.rightTime),
             FormatText("x:%.4f z:%.4f", neighbour.lateralGap, neighbour.neighbourDistance)},
            x, 0);
        x += vidMan->screenWidth / DriverTraffic::neighbourCount;
    }
}

}  // namespace

void AIDriver::DrawDebugText(int mode) const {
    constexpr int drivingValues = 1;
    const bool driving = slot->GetControlMode() == aiKinematic;
    if (driving) DrawWorldLines(*this);
    DrawBand(0, 0.15f);
    if (mode != drivingValues) return DrawNeighbours(traffic);
    const int x = (vidMan->screenWidth - textWidth) / 2;
    DrawRows(DescribeCar(*this), x, 0);
    if (!driving) return;
    DrawBand(0.8f, 1);
    const Rows rows = DescribePace(*this);
    DrawRows(rows, x, vidMan->screenHeight - int(rows.size()) * rowHeight);
}
