#include "hud/layout/hudlayout.h"

#include <span>

#include "foundation/folderregistry.h"
#include "render/font.h"
#include "world/vidman.h"

namespace {

#define HUD_PARAMETER_NAME(name, value) #name,
constexpr std::string_view parameterNames[] = {HUD_PARAMETERS(HUD_PARAMETER_NAME)};

constexpr std::string_view gaugeNames[] = {"SPEEDOMETER",  "TACHOMETER",    "WATER_TEMP", "OIL_TEMP",
                                           "OIL_PRESSURE", "FUEL_PRESSURE", "FUEL_LEVEL"};

// clang-format off
constexpr std::string_view lampNames[LampKind::count] = {
    "EngineOverheating", "SpeedLimiterEngaged", "LowFuel", "DriveThruActive", "StopGoActive",
    "BlackFlagActive", "YellowFlagActive", "PitsClosed", "BlueFlagActive", "RearFlapStatus",
    "CheckeredFlagActive", "OneLapToGoFlagActive",
    "SDID_RPM1", "SDID_RPM2", "SDID_RPM3", "SDID_RPM4", "SDID_RPM5", "SDID_RPM6", "SDID_RPM7", "SDID_RPM8",
    "SDID_RPM9", "SDID_RPM10", "SDID_RPM11", "SDID_RPM12", "SDID_RPM13", "SDID_RPM14", "SDID_RPM15",
    "SDID_RPM16", "SDID_RPM17", "SDID_RPM18", "SDID_RPM19", "SDID_RPM20", "SDID_RPM21", "SDID_RPM22",
    "SDID_RPM23"};

constexpr std::string_view textNames[TextKind::count] = {
    "CurrentGearString", "CurrentSpeedUnits", "CurrentSpeed", "CurrentLapTimeHeader", "CurrentLapTime",
    "BestLapTime For Current Slot", "BestLapTimeHeader", "BestLapTime", "CurrentSectorGapHeader",
    "CurrentSectorGap", "NextBestSectorHeader", "NextBestSector", "NextSelfSectorHeader", "NextSelfSector",
    "DriverAheadSplitHeader", "DriverAheadSplit", "DriverBehindSplitHeader", "DriverBehindSplit",
    "LapsOutOfMaxHeader", "LapsOutOfMax", "PositionOutOfMaxHeader", "PositionOutOfMax",
    "FuelAmountAndLapsHeader", "FuelAmountAndLaps", "NextPitStopLapHeader", "NextPitStopLap",
    "TimeRemainingHeader", "TimeRemaining", "MyPlayerType",
    "TireAverageTemp LF", "TireAverageTemp RF", "TireAverageTemp LR", "TireAverageTemp RR"};
// clang-format on

int Find(std::span<const std::string_view> names, std::string_view name) {
    const auto found = std::ranges::find(names, name);
    return found == names.end() ? -1 : int(found - names.begin());
}

std::string_view Name(std::span<const std::string_view> names, int index) {
    return size_t(index) < names.size() ? names[size_t(index)] : "";
}

}  // namespace

int FindParameterName(std::string_view name) { return Find(parameterNames, name); }
int FindLampName(std::string_view name) { return Find(lampNames, name); }
int FindTextName(std::string_view name) { return Find(textNames, name); }
int FindGaugeName(std::string_view name) { return Find(gaugeNames, name); }
std::string_view GetParameterName(int index) { return Name(parameterNames, index); }
std::string_view GetLampName(int kind) { return Name(lampNames, kind); }
std::string_view GetTextName(int kind) { return Name(textNames, kind); }
std::string_view GetGaugeName(int kind) { return Name(gaugeNames, kind); }

std::array<float, HudParam::count> HudLayout::GetDefaults() {
#define HUD_PARAMETER_DEFAULT(name, value) float(value),
    return {HUD_PARAMETERS(HUD_PARAMETER_DEFAULT)};
}

void ResetHudLayout() {
    HudLayout fresh;
    for (const size_t kept : {HudParam::MSGCTR_SCREENXTEXT, HudParam::MSGCTR_SCREENYTEXT})
        fresh.params[kept] = hudLayout.params[kept];
    hudLayout = std::move(fresh);
}

FlatRect HudLayout::GetRect(int firstParameter) const {
    const float* const values = &params[size_t(firstParameter)];
    FlatRect rect{values[0], values[1], values[2], values[3]};
    if (firstParameter == HudParam::HUDTACH_SCREENXPOS) {
        rect.x += rect.width * (1 - tachNarrowing) / 2;
        rect.width *= tachNarrowing;
    }
    return rect;
}

FlatRect HudLayout::GetBox(int32_t attachedTo) const {
    constexpr int boxes[] = {HudParam::HUDSTATSBAR_SCREENXPOS, HudParam::HUDTACH_SCREENXPOS,
                             HudParam::HUDMFDA_SCREENXPOS, HudParam::HUDMFDB_SCREENXPOS};
    return attachedTo >= onStatBar && attachedTo <= onLargeMfd ? GetRect(boxes[attachedTo - onStatBar])
                                                               : wholeRect;
}

std::string_view HudLayout::GetMessageFontName() const {
    const size_t index = size_t(ToPixel(params[HudParam::TVOP_MCfont]));
    return index < fontNames.size() && FindFont(fontNames[index]) ? std::string_view(fontNames[index])
                                                                  : "KELVANEFTHUD";
}

int HudParameterToPixels(int index) {
    const float value = GetHudParameter(index);
    const PixelPoint point =
        HudBoxToPixels(hudLayout.GetBox(hudLayout.attachment[size_t(index)]), {value, value});
    return index % 2 ? point.y : point.x;
}

PixelPoint HudBoxToPixels(const FlatRect& box, FlatPoint point) {
    return {ToPixel((point.x * box.width + box.x) * float(vidMan->uiWidth)),
            ToPixel((point.y * box.height + box.y) * float(vidMan->uiHeight))};
}

HudFiles::HudFiles() : ScopedArchive(MakePath(Folder::hud, hudLayout.masFile), MakePath(Folder::hud)) {}

OwnedTexture LoadHudTexture() { return LoadFlatTexture("HUDTEXTURE.TGA"); }
