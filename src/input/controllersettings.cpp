#include "input/controllersettings.h"

#include <cmath>
#include <cstdio>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "input/controltable.h"

namespace {

constexpr float AxisZone::*zoneValues[] = {&AxisZone::low, &AxisZone::lowerStart, &AxisZone::centre,
                                           &AxisZone::upperStart, &AxisZone::high};

}  // namespace

void PFController::Write(SmartFile& file) const {
    file.Puts(FormatText("%s=\"(%d, %d)\"\n", key.c_str(), current.device, current.element));
}

bool PFController::Parse(std::string_view valueText) {
    current = {0, 0};  // for a damaged line: no key has this code
    // At most nine digits are read, which always fit.
    return std::sscanf(std::string(valueText).c_str(), "(%9d, %9d)", &current.device, &current.element) == 2;
}

void PFController::TakeCurrent(const BasePF& other) {
    if (const auto* entry = dynamic_cast<const PFController*>(&other)) current = entry->current;
}

void PFAxisZone::Write(SmartFile& file) const {
    file.Puts(FormatText("%s=\"(%.6f,%.6f,%.6f,%.6f,%.6f)\"\n", key.c_str(), double(current.low),
                         double(current.lowerStart), double(current.centre), double(current.upperStart),
                         double(current.high)));
}

bool PFAxisZone::Parse(std::string_view valueText) {
    AxisZone zone = current;
    const int count = std::sscanf(std::string(valueText).c_str(), "( %f , %f , %f , %f , %f", &zone.low,
                                  &zone.lowerStart, &zone.centre, &zone.upperStart, &zone.high);
    for (const auto value : zoneValues)
        if (!std::isfinite(zone.*value)) return false;  // the value would get as far as the car
    current = zone;
    return count == int(std::size(zoneValues));
}

bool PFAxisZone::IsUnchanged() const {
    constexpr float lostInFile = 2e-6f;
    for (const auto value : zoneValues)
        if (std::fabs(current.*value - saved.*value) >= lostInFile) return false;
    return true;
}

void PFAxisZone::TakeCurrent(const BasePF& other) {
    if (const auto* entry = dynamic_cast<const PFAxisZone*>(&other)) current = entry->current;
}

void PFDevice::Write(SmartFile& file) const {
    if (isWritten && !current.empty()) PFString::Write(file);
}

DeviceEntries::DeviceEntries() {
    for (size_t joystick = 0; joystick < size(); ++joystick)
        (*this)[joystick].Setup(FormatText("Controller %d Device", int(joystick) + 1), {});
}

AxisZoneEntries::AxisZoneEntries() {
    constexpr const char* axisNames[axisCount] = {" X", " Y", " Z", "RX", "RY", "RZ", "S0", "S1"};
    for (size_t joystick = 0; joystick < size(); ++joystick)
        for (size_t axis = 0; axis < axisCount; ++axis) {
            PFAxisZone& entry = (*this)[joystick][axis];
            entry.key = FormatText("Controller %d Axis %s Zone", int(joystick) + 1, axisNames[axis]);
            SettingsList::Register(entry);
        }
}

AssignmentEntries::AssignmentEntries() {
    for (const ControlInfo& control : GetControlsInFileOrder()) {
        PFController& entry = (*this)[control.id];
        entry.key = control.key;
        SettingsList::Register(entry);
    }
}
