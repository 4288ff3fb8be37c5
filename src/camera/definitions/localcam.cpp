#include "camera/definitions/localcam.h"

#include <algorithm>
#include <utility>

#include "camera/definitions/cameraentry.h"
#include "foundation/text.h"
#include "foundation/units.h"

namespace {

constexpr float fastTurn = 2;  // rad/s

float WithinHalfTurn(float angle) { return std::remainder(angle, 2 * piF); }

}  // namespace

namespace oxaCam {

// The swingman's offsets are added angle by angle, so that it keeps its horizon when it is swung round.
Vec3 oxaLocalCam::GetWantedOrientation(const Vec3& vehicleAngles) const {
    if (TextEqualNoCase(name, "SWINGMAN")) return vehicleAngles + orientationOffset;
    Matrix33 vehicle, offset;
    vehicle.SetEuler(vehicleAngles);
    offset.SetEuler(orientationOffset);
    return (vehicle * offset).GetEuler();
}

void oxaLocalCam::Update(const CameraTarget& target) {
    const bool snap = std::exchange(running.snapPending, false);
    const Vec3 wanted = GetWantedOrientation(target.angles);
    Vec3& now = currentOrientation;
    for (int axis = 0; axis < 3; ++axis) {
        const float share = snap ? 1 : EaseShare(orientationRate[axis], target.frameTime);
        now[axis] = WithinHalfTurn(now[axis] + WithinHalfTurn(wanted[axis] - now[axis]) * share);
    }
    if (!now.IsFinite()) now = {};  // so that the camera recovers as soon as its vehicle does
    if (orientationRate.z == 0) now.z = 0;
    orientation = {now.x, piF - now.y, now.z};

    Matrix33 vehicle;
    vehicle.SetEuler(target.angles);
    const Vec3 forward{-std::sin(now.y) * std::cos(now.x), std::sin(now.x),
                       -std::cos(now.y) * std::cos(now.x)};
    position = forward * radius - (vehicle * positionOffset + target.position);
    running.velocity = target.velocity;
    SetFarShadowCasters(false);
}

void oxaLocalCam::AdjustOrientation(int axis, bool increase, float angle) {
    for (Vec3* angles : {&orientationOffset, &currentOrientation})
        (*angles)[axis] = std::fmod((*angles)[axis] + (increase ? angle : -angle), 2 * piF);
}

void oxaLocalCam::AdjustOrientationX(bool increase, bool fast, float time) {
    AdjustOrientation(0, increase, (fast ? fastTurn : 0.5f) * time);
}
void oxaLocalCam::AdjustOrientationY(bool increase, bool fast, float time) {
    AdjustOrientation(1, increase, (fast ? fastTurn : 0.2f) * time);
}

void oxaLocalCam::AdjustRadius(bool increase, float time) {
    constexpr float speed = 6;  // m/s
    radius += (increase ? speed : -speed) * time;
}

// --- camera files ---------------------------------------------------------------------------------

void oxaLocalCam::ReadKey(CameraEntryReader& entry) {
    entry.Read("RadiusLimits", radiusLimits[0], radiusLimits[1]);
    if (float first = 0, second = 0; entry.Read("PitchLimits", first, second)) {
        constexpr float lowest = -3.1101768f;
        pitchLimits[0] = std::clamp(-first * radiansPerDegreeF, -piF / 2, piF / 2);
        pitchLimits[1] = std::clamp(-second * radiansPerDegreeF, lowest, pitchLimits[0]);
    }
    entry.Read("OrientationRate", orientationRate);
    entry.Read("PositionOffset", positionOffset);
    entry.Read("OrientationOffset", orientationOffset);
    entry.Read("Radius", radius);
    entry.Read("ArrayPos", arrayPos[0], arrayPos[1]);
}

void oxaLocalCam::Write(SmartFile& file, int indentation) const {
    constexpr float degrees = 57.295776f;
    const CameraEntryWriter entry(file, indentation, "LocalCam=" + name);
    WriteCommonKeys(entry, fov);
    entry.Line("RadiusLimits=(%f, %f)", radiusLimits[0], radiusLimits[1]);
    entry.Line("PitchLimits=(%f, %f)", pitchLimits[0] * -degrees, pitchLimits[1] * -degrees);
    entry.Vector("OrientationRate", orientationRate);
    entry.Vector("PositionOffset", positionOffset);
    entry.Vector("OrientationOffset", orientationOffset);
    entry.Line("Radius=(%f)", radius);
    entry.Line("ListenerVol=(%f)", listenerVolume);
    entry.Line("RainVol=(%f)", rainVolume);
    entry.Line("ArrayPos=(%d, %d)", arrayPos[0], arrayPos[1]);
}

}  // namespace oxaCam

bool VehicleCameras::ReadFile(std::string_view fileName) {
    constexpr std::array<std::string_view, 4> names = {"NOSECAM", "COCKPIT", "TVCOCKPIT", "SWINGMAN"};
    KeywordFile file;
    if (fileName.empty() || !file.Open(fileName)) return false;
    bool hasText = false, any = false;
    for (std::string name; file.NextLine(); name.clear()) {
        hasText = true;
        if (!file.Line().ReadTextPair("LOCALCAM", name)) continue;
        any = true;
        if (const auto place = std::ranges::find(names, name); place != names.end()) {
            oxaCam::oxaLocalCam& camera = named[size_t(place - names.begin())];
            if (camera.name.empty()) camera = {};
            camera.Parse(file, name);
        } else if (further.size() < mostFurther) {
            further.emplace_back().Parse(file, name);
        }
    }
    if (hasText && !any) file.Report("There is no camera: none begins with \"LocalCam=\"");
    // A named camera that no file describes turns with the vehicle at once. With its usual rate of 0 it would
    // look into the same direction for ever.
    for (oxaCam::oxaLocalCam& camera : named)
        if (camera.name.empty()) camera.orientationRate = {360, 360, 360};
    return true;
}

void VehicleCameras::SetFarClip(float distance) {
    for (oxaCam::oxaLocalCam& camera : named) camera.lens.farClip = distance;
    for (oxaCam::oxaLocalCam& camera : further) camera.lens.farClip = distance;
}
