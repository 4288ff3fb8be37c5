// What the in-race HUD needs besides its layout, for the length of a session: fonts, textures, the backdrops
// of its boxes, and its pages. Main thread.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "hud/drawing/alignedtext.h"
#include "hud/race/damagedisplay.h"
#include "hud/tvoverlay.h"

// The bits of the profile's "HUD".
struct HudPart {
    enum : int32_t { raceStats = 1, tachometer = 2, mfd = 4 };
};

// The boxes of the HUD. A page's flags have a bit for each.
struct HudElement {
    enum : uint32_t {
        statBar = 0x10,
        tach = 0x20,
        smallMfd = 0x40,
        pitMfd = 0x80,
        statusPicture = 0x100,
        statusMfd = 0x200,  // drawn behind `statusPicture`
        aidsMfd = 0x400,
        anyMfd = 0x3FC0
    };
    static constexpr size_t count = 7;
};

// Characters of the icon font.
struct HudIcon {
    enum : unsigned char {
        firstPlace = 33,
        anyPlace = firstPlace + 57,
        paceCar,
        yellowFlag = 0x5C,
        blackFlag = 0x5D,
        blueFlag = 0x5F,
        chequeredFlag = 0x60,
        lowFuel = 0x62,
        whiteFlag = 0x63,  // also the lights that show who sits in the car
        pitsClosed = 0x64,
        stopGo = 0x66,
        driveThrough = 0x67,
        progressMark = 0x6B,
        overheating = 0x82,
        pitting = 0x8C
    };
    static constexpr int numberedPlaces = 55;
};

struct HudState {
    static constexpr float designWidth = 1280, designHeight = 960;
    static constexpr uint32_t gold = 0xFFC0C000, yellow = 0xFFFFFF00, red = 0xFFFF0000, green = 0xFF00FF00;

    float scaleX = 1, scaleY = 1;  // from the design's pixels to the screen's
    float aspectFactor = 1;        // below 1 on screens wider than 4:3

    // Any font, texture or polygon may be missing. It is null then, and is not drawn.
    OwnedFont iconFont, textFont, hudFont;
    std::vector<OwnedFont> layoutFonts;
    OwnedTexture hudTexture;
    std::array<OwnedPolygon, HudElement::count> elementPolygons;
    std::vector<OwnedPolygon> imagePolygons;
    OwnedPolygon aidsPolygon;
    DamageDisplay damage;

    TvOverlay overlay;
    bool temporaryMfdOn = false;  // the display shows for a pit stop, although the driver has it off
    int32_t hudMfdBefore = 0;     // the profile's "HUD MFD" before `temporaryMfdOn` was set
    bool editorOpen = false;

    Font* GetHudFont(int32_t number) const;  // the font of a `HudText`
    TextPen GetPen(Font* font, float sx, float sy) const { return {font, scaleX * sx, scaleY * sy}; }
    void ShowMfd(bool on) const;  // shows or hides the box of the selected page

    // Both build from the layout, but only `BuildHudElements` is called again when that has changed.
    void LoadHudFonts();
    void BuildHudElements();
};

inline HudState hudState;

void InitHud();
void ResetHud();
void ReleaseHudFonts();
void UpdateHud();  // every frame
void DrawStatusIcons();

// The place is in pixels of the design.
void DrawHudText(uint32_t colour, std::string_view text, int anchor, float x, float y, Font* font,
                 float fontScaleX, float fontScaleY);
void DrawElementBackdrops(uint32_t flags);
void DrawImagePolygon(int32_t index);
[[nodiscard]] std::string GetAttachmentChoices();  // for the editor's tool bar
