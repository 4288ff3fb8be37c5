#include "devtools/harness/orbitcamera.h"

#include <algorithm>
#include <utility>

#include "foundation/units.h"
#include "input/devices/keyboard.h"
#include "input/devices/mouse.h"
#include "render/colorbatch.h"
#include "scene/view.h"

namespace {

constexpr float widestZoom = 2;

float KeyAxis(int less, int more) {
    return float(IsKeyTriggeredInFrame(more)) - float(IsKeyTriggeredInFrame(less));
}

uint32_t Faded(uint32_t color, float factor) {
    uint32_t faded = 0;
    for (const int shift : {0, 8, 16})
        faded |= uint32_t(RoundFloatToInt(float(color >> shift & 0xFF) * factor)) << shift;
    return faded;
}

}  // namespace

OrbitCamera::OrbitCamera(const MouseState& mouse) : mouseX(mouse.x), mouseY(mouse.y) {}

void OrbitCamera::Turn(float byPitch, float byYaw) {
    pitch = std::remainder(pitch + byPitch, 2 * piF);
    yaw = std::remainder(yaw + byYaw, 2 * piF);
}

void OrbitCamera::TurnByKeys(float amount) {
    constexpr float narrowestZoom = 0.04f;
    Turn(KeyAxis(ScanCode::pad8, ScanCode::pad2) * amount / 2,
         KeyAxis(ScanCode::pad6, ScanCode::pad4) * amount);
    distance += KeyAxis(ScanCode::pad9, ScanCode::pad7) * 4 * amount;
    zoom += KeyAxis(ScanCode::pad3, ScanCode::pad1) * 0.3f * amount;
    zoom = std::clamp(zoom, narrowestZoom, widestZoom);
    if (IsKeyTriggeredInFrame(ScanCode::pad5)) NextAxisView();
}

void OrbitCamera::PanByKeys(float amount) {
    Matrix33 turned;
    turned.SetEuler(pitch, yaw, 0);
    offset += turned.Column(0) * (KeyAxis(ScanCode::left, ScanCode::right) * amount);
    offset += turned.Column(1) * (KeyAxis(ScanCode::up, ScanCode::down) * amount);
}

void OrbitCamera::FollowMouse(MouseState& mouse, float rate) {
    constexpr float turnPerPixel = 0.0125f, zoomPerNotch = 0.025f, narrowestZoom = 0.05f;
    const auto across = float(mouse.x - std::exchange(mouseX, mouse.x));
    const auto down = float(mouse.y - std::exchange(mouseY, mouse.y));
    if (mouse.leftButton) Turn(-down * rate * turnPerPixel, across * rate * turnPerPixel);
    if (const int32_t notches = std::exchange(mouse.wheel, 0))
        zoom = std::clamp(zoom + float(notches) * rate * zoomPerNotch, narrowestZoom, widestZoom);
}

void OrbitCamera::NextAxisView() {
    constexpr float quarter = piF / 2, tolerance = 0.01f;
    constexpr struct {
        float OrbitCamera::*angle;
        float at, nextPitch, nextYaw;
    } views[] = {{&OrbitCamera::pitch, -quarter, 0, 0},     {&OrbitCamera::pitch, quarter, -quarter, 0},
                 {&OrbitCamera::yaw, -quarter, quarter, 0}, {&OrbitCamera::yaw, piF, 0, -quarter},
                 {&OrbitCamera::yaw, quarter, 0, piF},      {&OrbitCamera::yaw, 0, 0, quarter}};
    const auto view = std::ranges::find_if(views, [this](const auto& from) {
        return std::fabs(std::remainder(this->*from.angle - from.at, 2 * piF)) < tolerance;
    });
    const bool onAxis = view != std::end(views);
    pitch = onAxis ? view->nextPitch : 0;
    yaw = onAxis ? view->nextYaw : 0;
    distance = 10, zoom = 1, offset = {};
}

void OrbitCamera::Aim(View& view, const Vec3& focus) const {
    const Vec3 toEye(std::sin(yaw) * std::cos(pitch), -std::sin(pitch), std::cos(yaw) * std::cos(pitch));
    view.SetPositionAndOrientation(-(focus + toEye * distance), {pitch, piF - yaw, 0});
    view.SetFOV(0, zoom);
}

void DrawLattice(const Vec3& focus) {
    constexpr int reach = 10;  // m from the focus, and from one plane of lines to the next
    constexpr uint32_t axisColors[] = {0x503030, 0x305030, 0x303050};
    constexpr uint32_t planeColors[] = {0x281818, 0x182818, 0x181828};
    const Vec3 centre(std::round(focus.x), std::round(focus.y), std::round(focus.z));
    const auto isInPlane = [](float place) { return std::fmod(place, float(reach)) == 0; };
    const auto nearness = [](float away) { return 1 - std::pow(std::fabs(away) / reach, 3.f); };

    for (int along = 0; along < 3; ++along)
        for (int i = 1 - reach; i < reach; ++i)
            for (int j = 1 - reach; j < reach; ++j) {
                const int u = (along + 1) % 3, v = (along + 2) % 3;
                Vec3 from = centre;
                from[u] += float(i), from[v] += float(j);
                const bool inU = isInPlane(from[u]), inV = isInPlane(from[v]);
                if (!inU && !inV) continue;
                const float factor = nearness(from[u] - focus[u]) * nearness(from[v] - focus[v]);
                const uint32_t color =
                    Faded(inU && inV ? axisColors[along] : planeColors[inU ? u : v], factor);
                Vec3 to = from;
                from[along] -= reach, to[along] += reach;
                colorBatch.push_back({from, to, color, color});
            }
}
