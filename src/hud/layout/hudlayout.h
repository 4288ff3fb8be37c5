// The look of the in-race HUD, as its layout file gives it: numbers, fonts, and the lamps, texts and gauges
// on the stat bar and the tachometer.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "hud/drawing/flat.h"
#include "hud/layout/hudparameters.h"

struct LampKind {
    enum : int32_t {
        EngineOverheating,
        SpeedLimiterEngaged,
        LowFuel,
        DriveThruActive,
        StopGoActive,
        BlackFlagActive,
        YellowFlagActive,
        PitsClosed,
        BlueFlagActive,
        RearFlapStatus,
        CheckeredFlagActive,
        OneLapToGoFlagActive,
        SDID_RPM1,
        count = SDID_RPM1 + 23
    };
};

struct TextKind {
    enum : int32_t {
        CurrentGearString,
        CurrentSpeedUnits,
        CurrentSpeed,
        CurrentLapTimeHeader,
        CurrentLapTime,
        OwnBestLapTime,
        BestLapTimeHeader,
        BestLapTime,
        CurrentSectorGapHeader,
        CurrentSectorGap,
        NextBestSectorHeader,
        NextBestSector,
        NextSelfSectorHeader,
        NextSelfSector,
        DriverAheadSplitHeader,
        DriverAheadSplit,
        DriverBehindSplitHeader,
        DriverBehindSplit,
        LapsOutOfMaxHeader,
        LapsOutOfMax,
        PositionOutOfMaxHeader,
        PositionOutOfMax,
        FuelAmountAndLapsHeader,
        FuelAmountAndLaps,
        NextPitStopLapHeader,
        NextPitStopLap,
        TimeRemainingHeader,
        TimeRemaining,
        MyPlayerType,
        TireAverageTemp,  // one for each wheel
        count = TireAverageTemp + 4
    };
};

// Places of elements are fractions of their box; a kind of -1 shows nothing.
struct HudImage {
    int32_t kind = 0;      // `LampKind`
    int32_t polygon = -1;  // index in `HudState::imagePolygons`
    FlatRect screen;
    FlatRect texture;  // pixels of the HUD texture
};

struct HudText {
    int32_t kind = 0;  // `TextKind`
    FlatPoint screenPos, scale{1, 1};
    int32_t font = 0;                                 // in `fontNames`, from 1; 0: the HUD's own
    uint32_t colour1 = 0xFF0000, colour2 = 0xFFFFFF;  // RGB: usually, and when the readout warns
};

struct HudGauge {
    int32_t kind = 0;  // `CockpitInfo::Gauge`
    std::string texture = "HUDTEXTURE.TGA";
    std::vector<FlatPoint> frames;  // the path along which the texture is revealed, in its pixels
    FlatRect screen;
};

struct HudElements {
    std::vector<HudImage> images;
    std::vector<HudText> texts;
    std::vector<HudGauge> gauges;
};

enum HudAttachment : int32_t { noAttachment, onStatBar, onTach, onSmallMfd, onLargeMfd };

struct HudLayout {
    std::string masFile = "KVHUD.MAS";  // in the HUD folder: textures and fonts
    std::array<float, HudParam::count> params = GetDefaults();
    std::array<int32_t, HudParam::attachable> attachment{};
    HudElements statBar, tach;
    std::vector<std::string> fontNames;
    // The share of its width that the tachometer keeps on this screen. It is not stored, since the file is
    // meant for all screens.
    float tachNarrowing = 1;

    static std::array<float, HudParam::count> GetDefaults();
    FlatRect GetRect(int firstParameter) const;
    FlatRect GetBox(int32_t attachedTo) const;  // fractions of the HUD area
    // The font of the messages and the exit menu. Without a loaded one in the list it is the HUD's own font.
    std::string_view GetMessageFontName() const;
};

inline HudLayout hudLayout;

[[nodiscard]] std::string GetHudLayoutPath();
void ResetHudLayout();
void ReadHudLayout();  // the profile's file, else any in the HUD folder, else the defaults
void ParseHudLayout(std::string_view text, std::string_view fileName, HudLayout& layout);
[[nodiscard]] std::string FormatHudLayout(const HudLayout& layout);
[[nodiscard]] bool WriteHudLayout(const HudLayout& layout);  // to the file that was read
[[nodiscard]] bool IsHudLayoutSaved();                       // no change since it was read or written

[[nodiscard]] inline float GetHudParameter(int index) { return hudLayout.params[size_t(index)]; }
// `HudParameterToPixels` and `HudBoxToPixels` give pixels from the corner of the HUD area.
[[nodiscard]] int HudParameterToPixels(int index);  // for parameters that can be attached to a box
[[nodiscard]] PixelPoint HudBoxToPixels(const FlatRect& box, FlatPoint point);

// The `Find` functions give -1 for an unknown name, the `Get` functions "" for an unknown number.
[[nodiscard]] int FindParameterName(std::string_view name);
[[nodiscard]] int FindLampName(std::string_view name);
[[nodiscard]] int FindTextName(std::string_view name);
[[nodiscard]] int FindGaugeName(std::string_view name);
[[nodiscard]] std::string_view GetParameterName(int index);
[[nodiscard]] std::string_view GetLampName(int kind);
[[nodiscard]] std::string_view GetTextName(int kind);
[[nodiscard]] std::string_view GetGaugeName(int kind);

// While an object of this class lives, the files of the HUD folder and of the layout's archive are found by
// their names.
class HudFiles : public ScopedArchive {
  public:
    HudFiles();
};
[[nodiscard]] OwnedTexture LoadHudTexture();  // works only while a `HudFiles` object lives
