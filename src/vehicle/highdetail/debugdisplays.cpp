/*
 * Turns the driver's inputs, the tyres' contact points and the mirror's edges into coloured lines
 * on the screen or in the world. The input history and each wheel's contact entries are filled and
 * drawn under a lock of their own. The history is made when the graph is first shown, and its
 * pointer is published atomically, so RecordInput stores nothing before that. CaptureContact
 * copies contact nodes, with their colours, into the wheel's entries; DrawTireContactDisplay later
 * sorts them and joins neighbours. Whether the graph or the mirror box shows is kept in function
 * statics, so it is shared by the whole program and not held for each car.
 */
#include "vehicle/highdetail/debugdisplays.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "camera/cameramanager.h"
#include "foundation/text.h"
#include "game/framelock.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/devices/keyboard.h"
#include "tyre/rigidring/rigidringtire.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

constexpr uint16_t graphKey = 0x102F, boxKey = 0x8019;  // Ctrl+V, Shift+P

}  // namespace

// --- the graph of controls and force feedback -----------------------------------------------------

void InputHistory::Add(const Record& record) {
    const std::scoped_lock hold(lock);
    records[next] = record;
    // The slot that is written next is also the oldest one, and Read relies on this.
    next = (next + 1) % length;
}

// Reverses the ring in two pieces: first the slots before `next`, then those from `next` on. With
// five slots and next = 2 the order is 1, 0, 4, 3, 2. The result has the full length even when few
// steps were recorded, with default records at the end, so callers may use front() without a
// check.
std::vector<InputHistory::Record> InputHistory::Read() const {
    const std::scoped_lock hold(lock);
    std::vector<Record> newestFirst(length);
    const auto oldest = records.begin() + std::ptrdiff_t(next);
    std::reverse_copy(records.begin(), oldest, newestFirst.begin());
    std::reverse_copy(oldest, records.end(), newestFirst.begin() + std::ptrdiff_t(next));
    return newestFirst;
}

// Each value takes one pixel, and line k runs from value k - 1 to value k, so that it meets the
// next line. The first has no newer neighbour and is flat. A value of 1 or -1 lies 20 pixels from
// the middle: trace 0 covers y 11 to 51, just inside the grid lines at 10 and 52, and trace 3 has
// its middle at 73.
std::vector<ScreenLine> MakeTraceLines(std::span<const float> values, int trace, int right, size_t limit) {
    // The first three traces lie over one another, the others below.
    const float middle = 31 + 42 * float(std::max(trace - 2, 0));
    std::vector<ScreenLine> lines(std::min(values.size(), limit));
    for (size_t k = 0; k < lines.size(); ++k) {
        const float x = float(right) - float(k);
        lines[k].from = {x, middle - 20 * values[k == 0 ? 0 : k - 1], 0};
        lines[k].to = {x - 1, middle - 20 * values[k], 0};
    }
    return lines;
}

std::string FormatRawSteering(float torque) {
    return std::fabs(torque) < 10 ? FormatText("RawSteering=%5.1fNm", double(torque))
                                  : FormatText("RawSteering=%3ld Nm", std::lrint(torque));
}

void HighDetailVehicle::DrawDebugOverlay() {
    static bool shown = false, keyBefore = false;
    const std::span<const uint16_t> keys = GetFrameTypedKeys();
    // Only the change from absent to present toggles the graph, so a key that is reported in
    // several frames in a row counts once.
    const bool key = std::find(keys.begin(), keys.end(), graphKey) != keys.end();
    if (key && !keyBefore) shown = !shown;
    keyBefore = key;
    if (!shown) return;
    if (!ownedHistory) {
        ownedHistory = std::make_unique<InputHistory>();
        // The release store pairs with the acquire load in RecordInput: whoever sees the pointer
        // also sees a fully built history.
        inputHistory.store(ownedHistory.get(), std::memory_order_release);
    }

    Texture* const target = renderDevice->GetActiveColorTarget();
    const int right = vidMan->uiWidth;
    std::vector<ScreenLine> grid(11);
    for (size_t j = 0; j < grid.size(); ++j) {
        const float y = 10 + 21 * float(j);
        grid[j].from = {0, y, 0}, grid[j].to = {float(right), y, 0};
    }
    renderDevice->DrawScreenLines(target, grid, 0x7F7F7F);

    using Record = InputHistory::Record;
    struct Trace {
        uint32_t color;
        float (*value)(const Record&, float scale);
    };
    // The order decides the place, as MakeTraceLines lays the first three traces over one another
    // and gives the others a row each. The torque is multiplied by the steering scale by which
    // RecordInput divided it, which takes it back to the range of the graph.
    constexpr Trace traces[] = {
        {0x0000FF, [](const Record& r, float) { return r.controls.steering; }},
        {0x5F3F2F, [](const Record& r, float scale) { return r.steeringTorque * scale; }},
        {0xDF9F00, [](const Record& r, float) { return r.forceFeedback; }},
        {0x00FF00, [](const Record& r, float) { return r.controls.throttle; }},
        {0xFF0000, [](const Record& r, float) { return r.controls.brake; }},
        {0xFFFF00, [](const Record& r, float) { return r.controls.clutch; }},
        {0x00FFFF,
         [](const Record& r, float) { return float(r.controls.shiftUp) - float(r.controls.shiftDown); }},
    };
    const std::vector<Record> records = ownedHistory->Read();
    // Without the lower bound a width of 0 would become a huge unsigned number, and all the
    // records would be drawn. At a width of 800 the graph shows the newest 799.
    const size_t limit = size_t(std::max(vidMan->screenWidth - 1, 0));
    std::vector<float> values(records.size());
    for (int trace = 0; trace < int(std::size(traces)); ++trace) {
        const auto& [color, value] = traces[trace];
        for (size_t k = 0; k < records.size(); ++k) values[k] = value(records[k], float(steeringGear.scale));
        renderDevice->DrawScreenLines(target, MakeTraceLines(values, trace, right, limit), color);
    }
    RemoveMessageCenterMessage("RawSteering", true);
    AddMessageCenterMessage(FormatRawSteering(records.front().steeringTorque), 3);
}

// --- the tyres' contact with the ground -----------------------------------------------------------

namespace {

// Black in the cold, then blue, red, yellow and white.
uint32_t TemperatureColour(double kelvin) {
    // Each band is 50 K wide, and 50 * 5.1 = 255, so a ramp fills one colour channel and never
    // spills into the next. Each band moves one channel only, which makes the bands meet without a
    // jump. At 293.15 K the red is 20 * 5.1 = 102, which gives 0x6600FF.
    const auto ramp = [&](double from) { return uint32_t(std::lrint((kelvin - from) * 5.1)); };
    return kelvin < 223.15   ? 0
           : kelvin < 273.15 ? ramp(223.15)
           : kelvin < 323.15 ? ramp(273.15) << 16 | 0xFF
           : kelvin < 373.15 ? 0xFF00FF - ramp(323.15)
           : kelvin < 423.15 ? (ramp(373.15) + 0xFF00) << 8
           : kelvin < 473.15 ? ramp(423.15) + 0xFFFF00
                             : 0xFFFFFF;
}

}  // namespace

// Gives up instead of waiting when the lock is taken, and the previous contacts then stay. The
// chassis' orientation and the wheel's place are stored with the nodes, so that drawing does not
// mix them with a later pose of the car.
void HighDetailWheel::CaptureContact(const pmModelBody& chassis) {
    const std::unique_lock lock(contactDisplay.lock, std::try_to_lock);
    if (!lock) return;  // the display is being drawn
    contactDisplay.orientation = chassis.orientation;
    contactDisplay.position = chassis.orientation * staticPosition + chassis.position;
    // Cleared before the test for a ring tyre, so that a wheel without one shows nothing instead
    // of old contacts.
    contactDisplay.count = 0;
    if (!ringTire) return;
    auto& entries = contactDisplay.entries;
    int& count = contactDisplay.count;
    RigidRingTire::ContactNode node;
    // Nodes in contact beyond the room in the entries are dropped.
    for (int i = 0; i < RigidRingTire::nodeCount && size_t(count) < entries.size(); ++i)
        if (ringTire->GetContactNode(i, node))
            entries[size_t(count++)] = {node.position, TemperatureColour(node.temperature), node.row,
                                        node.element};
}

void AddContactLines(HighDetailWheel::ContactDisplay& display, int wheel, std::vector<ScreenLine>& lines) {
    using Entry = HighDetailWheel::ContactEntry;
    const std::span<Entry> nodes(display.entries.data(), size_t(display.count));
    // Sorting by row and then element puts neighbours on the tyre next to each other, which the
    // test for joined nodes below needs.
    std::sort(nodes.begin(), nodes.end(), [](const Entry& a, const Entry& b) {
        return std::tie(a.row, a.element) < std::tie(b.row, b.element);
    });
    constexpr double scale = 100;  // pixels for each metre
    // Wheels 0 and 1 stand above 2 and 3, with centres 50 pixels apart. At 100 pixels for each
    // metre a patch may reach 0.25 m from its centre before it enters the next wheel's part.
    const double centreX = wheel % 2 ? 100 : 50, centreY = wheel < 2 ? 100 : 150;
    // Projects a node on the chassis' axes 0 and 2 and drops its height. A node 0.05 m along axis
    // 0 lies 5 pixels to the left of the centre.
    const auto place = [&](const Entry& node, double aside) {
        const Vec3d offset = node.position - display.position;
        return Vec3(float(centreX - scale * Dot(offset, display.orientation.Column(0)) + aside),
                    float(centreY + scale * Dot(offset, display.orientation.Column(2)) - 0.5), 0);
    };
    for (size_t i = 0; i < nodes.size(); ++i) {
        const Entry& node = nodes[i];
        // A gap in the elements or a new row ends the line. A node without such a follower becomes
        // a dash of two pixels in its own colour, so single contacts stay visible.
        const bool joined =
            i + 1 < nodes.size() && nodes[i + 1].row == node.row && nodes[i + 1].element == node.element + 1;
        ScreenLine line;
        line.from = place(node, -1);
        line.to = joined ? place(nodes[i + 1], 1) : line.from + Vec3(2, 0, 0);
        line.fromColor = node.colour;
        line.toColor = joined ? nodes[i + 1].colour : node.colour;
        lines.push_back(line);
        line.from.y += 1, line.to.y += 1;  // two pixels thick
        lines.push_back(line);
    }
}

void HighDetailVehicle::DrawTireContactDisplay() {
    if (playerFile->oldTireModel || !playerFile->tgmDisplay) return;
    Texture* const target = renderDevice->GetActiveColorTarget();
    if (!target) return;
    renderDevice->FillRect(*target, 25, 75, 100, 100, 0);
    std::vector<ScreenLine> lines;
    for (int wheel = 0; wheel < 4; ++wheel) {
        HighDetailWheel::ContactDisplay& display = At(wheel).contactDisplay;
        const std::scoped_lock hold(display.lock);
        AddContactLines(display, wheel, lines);
    }
    renderDevice->DrawScreenLines(target, lines, ownLineColors);
}

// --- the mirror's area and the driver's eye -------------------------------------------------------

void HighDetailVehicle::DrawEditorOverlay(int mode) {
    if (!owner) return;
    editorMode = mode;
    constexpr double duration = 15;  // s
    // This start is so far from any clock value that the box stays hidden until the first press.
    static double shownAt = -DBL_MAX;
    const std::span<const uint16_t> keys = GetFrameTypedKeys();
    if (!keys.empty() && keys.front() == boxKey) shownAt = vidMan->graphicsTime;
    View* const view = cameraManager->GetActiveView();
    // The absolute difference also hides the box when the clock has jumped back by 15 s or more.
    if (!view || std::fabs(shownAt - vidMan->graphicsTime) >= duration) return;

    const VehicleGraphics& graphics = *owner->vehicle->graphics;
    const auto& [left, right, top, bottom] = graphics.mirrorEdges;
    // Takes x and z from a side edge and y from the top or bottom edge, then carries the point
    // from the body's frame into the world.
    const auto corner = [&](const Vec3& side, const Vec3& height) {
        return graphics.body.orientation * Vec3(side.x, height.y, side.z) + graphics.body.position;
    };
    const Vec3 corners[] = {corner(left, top), corner(right, top), corner(right, bottom),
                            corner(left, bottom)};
    const Vec3 eye = ReadBetweenSteps([&] { return graphics.GetDriverEyePoint().position; }),
               half(0, 0.02f, 0);
    std::vector<ScreenLine> lines;
    for (size_t i = 0; i < 4; ++i) lines.push_back({corners[i], corners[(i + 1) % 4]});
    lines.push_back({eye + half, eye - half});
    renderDevice->DrawWorldLines(view, renderDevice->GetActiveColorTarget(), lines, 0xFF0000);
}
