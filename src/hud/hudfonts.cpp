// The fonts of the driver's displays.
#include "foundation/masmanager.h"
#include "foundation/tracelog.h"
#include "hud/hudstate.h"
#include "hud/layout/hudlayout.h"

void ReleaseHudFonts() {
    for (OwnedFont* font : {&hudState.iconFont, &hudState.textFont, &hudState.hudFont}) font->reset();
    hudState.layoutFonts.clear();
}

void HudState::LoadHudFonts() {
    ReleaseHudFonts();
    const InterfaceFiles interfaceFiles;
    const HudFiles hudFiles;
    if (!interfaceFiles.IsOpen() && !hudFiles.IsOpen()) return;
    const auto load = [&](std::string_view file, void (*setDrawMode)(const Font&) = SetCutOutDrawMode) {
        OwnedFont font = LoadFlatFont(file);
        if (font) font->scaleX = scaleX, font->scaleY = scaleY, setDrawMode(*font);
        return font;
    };
    iconFont = load(MasOpenFile("FTingame01.BMP") ? "FTingame01.BMP" : "FTingame01.TGA");
    textFont = load("FTFU30WH.BMP");
    hudFont = load("KELVANEFTHUD.tga", SetBlendedDrawMode);
    for (const std::string& name : hudLayout.fontNames)
        if (!layoutFonts.emplace_back(load(name + ".TGA")) && hudFont)
            TRACE(1, "%s names the font %s, which cannot be loaded", GetHudLayoutPath().c_str(),
                  name.c_str());
}

Font* HudState::GetHudFont(int32_t number) const {
    if (number == 0) return hudFont.get();
    return size_t(number - 1) < layoutFonts.size() ? layoutFonts[size_t(number - 1)].get() : nullptr;
}
