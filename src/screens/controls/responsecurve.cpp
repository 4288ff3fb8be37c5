/*
 * Plots, one pixel column after another, how strongly a control acts along its way, and fills the
 * part that it has covered now. UpdatePicture marks a sample as due; the next DrawFrame takes it
 * through the shared sampler, and later pictures reuse it. With an axis, both the curve and the
 * present travel come from the device. Without one, the curve comes from ApplySensitivity and the
 * travel from the ramped sample.
 */
#include "screens/controls/responsecurve.h"

#include <cmath>

#include "game/game.h"
#include "render/engine.h"
#include "screens/controls/controlaxis.h"
#include "ui/drawing/drawing.h"

namespace {

// Analog input that runs at keyboard rates counts as having no axis here, so its travel is read
// from the ramped sample.
std::optional<ControlAxis> FindPlottedAxis(Control control) {
    return controller->useKeyboardRatesForAnalog ? std::nullopt : ControlAxis::Of(control);
}

// A pedal uses its own half of the axis. The steering uses both halves, and left is below 0.
template <class ReadHalf>
float ReadAxis(const ControlAxis& axis, bool steering, ReadHalf readHalf) {
    // With left on the lower half, own is -1, and a wheel turned fully left reads 0 - 1 = -1.
    const int own = axis.upperHalf ? 1 : -1;
    return steering ? readHalf(-own) - readHalf(own) : readHalf(own);
}

float GetTravel(const ControlAxis& axis, bool steering, float position) {
    return ReadAxis(axis, steering,
                    [&](int sign) { return axis.GetDevice().GetCentredHalf(axis.axis, position, sign); });
}

// Reads the controls once a frame, for all pictures together.
struct Sampler {
    void SampleIfDue(float frameTime);

    bool due = false;
    // Keys ramp here as they do in the car. The car's own ramps belong to the simulation thread.
    ControlShapingState ramps;
    VehicleControls sample;
} sampler;

void Sampler::SampleIfDue(float frameTime) {
    if (!std::exchange(due, false)) return;
    hwInput->CheckDeviceChange();
    hwInput->ApplyAxisZones();
    const std::lock_guard held(hwInput->lock);
    ControlEntries controls;
    for (int32_t i = 0; i < controlCount; ++i) controls[size_t(i)] = hwInput->GetControl(i);
    const VehicleControls raw = ReadFrameControls(controls);
    // At, say, 400 steps a second, a frame of 0.016 s makes 7 steps of about 2.3 ms. The cap
    // limits the number of steps after a long frame, not the time they cover. A frame time of 0
    // makes no step and keeps the old sample.
    const auto steps = int(std::ceil(std::min(frameTime, 1.0f) * Game::stepsPerSecond));
    for (int i = 0; i < steps; ++i) sample = ramps.Shape(raw, controls, frameTime / float(steps));
}

}  // namespace

void Options_TestInput::OnPageEnter() { ApplyControllerSettings(); }

void Options_TestInput::UpdatePicture() { sampler.due = true; }

Options_TestInput::Response Options_TestInput::RespondAlong(float fraction) const {
    const bool steering = input.control == CC_SteerLeft;
    const std::optional<ControlAxis> axis = FindPlottedAxis(input.control);
    if (!axis) {
        const float travel = steering ? 2 * fraction - 1 : fraction;
        return {travel, ApplySensitivity(std::fabs(travel), input.sensitivity)};
    }
    const float ownEnd = axis->upperHalf ? 1 : 0;
    // If left is the upper half, the steering runs from 1 down to 0, so that left is still drawn
    // on the left. A pedal starts at the zone's centre.
    const float position = steering ? std::lerp(ownEnd, 1 - ownEnd, fraction)
                                    : std::lerp(axis->GetZone().centre, ownEnd, fraction);
    return {GetTravel(*axis, steering, position), ReadAxis(*axis, steering, [&](int sign) {
                return axis->GetDevice().GetHalfWithSensitivity(axis->axis, position, sign,
                                                                input.sensitivity);
            })};
}

float Options_TestInput::GetCurrentTravel() const {
    const std::optional<ControlAxis> axis = FindPlottedAxis(input.control);
    return axis ? GetTravel(*axis, input.control == CC_SteerLeft, axis->GetPosition())
                : sampler.sample.*input.shaped;
}

std::vector<Options_TestInput::Column> Options_TestInput::Plot(int width) const {
    const float current = GetCurrentTravel();
    std::vector<Column> columns;
    for (int i = 0; i < width; ++i) {
        const auto [travel, output] = RespondAlong(width > 1 ? float(i) / float(width - 1) : 0);
        // With a present travel of -0.5, the columns from -0.5 to 0 are filled; at 0.2 the product
        // is negative.
        columns.push_back(
            {std::fabs(output), travel * current >= 0 && std::fabs(travel) <= std::fabs(current)});
    }
    return columns;
}

void Options_TestInput::DrawFrame() {
    // Stands before the early return, so that a due sample is taken even if this picture cannot be
    // drawn.
    sampler.SampleIfDue(GetFrameTime());
    const FlatRect box = ToPixels(GetRect());
    if (!visible || !GetOffsetRect(0) || box.height <= 0 || !GetMenuTarget()) return;
    const float base = box.y + box.height;
    const uint32_t fill = input.colour | fullAlpha;
    Vec3 previous{box.x - 1, (input.control == CC_SteerLeft ? box.y : base) - 1, 0};
    std::vector<ScreenLine> lines;
    for (const auto [height, filled] : Plot(int(box.width))) {
        const Vec3 point{previous.x + 1, base - height * (box.height - 2) - 1, 0};
        if (filled) lines.push_back({point, {point.x, base, 0}, fill, fill});
        lines.push_back({previous, point, opaqueWhite, opaqueWhite});
        previous = point;
    }
    DrawScreenRects(*GetMenuTarget(), lines, ownLineColors);
}
