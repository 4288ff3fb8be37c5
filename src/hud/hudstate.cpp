#include "hud/hudstate.h"

#include <bit>

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "hud/editor/hudeditor.h"
#include "hud/layout/hudlayout.h"
#include "hud/onscreen.h"
#include "hud/readouts/lampsandgauges.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"

namespace {

using P = HudParam;

constexpr uint32_t lightTint = 0xC0FFFFFF, darkTint = 0xC0202020;

size_t GetElementIndex(uint32_t element) { return size_t(std::countr_zero(element / HudElement::statBar)); }

OwnedPolygon CreateHudQuad(const FlatRect& fractions, const FlatRect& texels, uint32_t tint) {
    Texture* const texture = hudState.hudTexture.get();
    return CreateQuad(texture, GetHudArea().Part(fractions), ToTextureCoordinates(texels, texture), tint);
}

// The layout has the rectangles of the boxes in the order of the bits in `HudElement`.
void BuildHudElement(size_t index) {
    const bool light =
        index == GetElementIndex(HudElement::tach) || index == GetElementIndex(HudElement::statusPicture);
    const int offset = 4 * int(index);
    hudState.elementPolygons[index] =
        CreateHudQuad(hudLayout.GetRect(P::HUDSTATSBAR_SCREENXPOS + offset),
                      hudLayout.GetRect(P::HUDSTATSBAR_TEXXPOS + offset), light ? lightTint : darkTint);
}

void BuildImagePolygons(std::vector<HudImage>& images, HudAttachment box) {
    for (HudImage& image : images) {
        image.polygon = int32_t(hudState.imagePolygons.size());
        hudState.imagePolygons.push_back(
            CreateHudQuad(hudLayout.GetBox(box).Part(image.screen), image.texture, lightTint));
    }
}

OwnedPolygon CreateAidIcons() {
    OwnedPolygon icons = CreateQuads(hudState.hudTexture.get(), aidIconCount);
    const auto get = GetHudParameter;
    for (int icon = 0; icons && icon < aidIconCount; ++icon) {
        const float column = float(icon % 2), row = float(icon / 2);
        const FlatRect screen{get(P::TVOP_aidsScreenX) + column * get(P::TVOP_aidsScreenXOffset),
                              get(P::TVOP_aidsScreenY) + row * get(P::TVOP_aidsScreenYOffset),
                              get(P::TVOP_aidsScreenW), get(P::TVOP_aidsScreenH)};
        const FlatRect picture{get(P::TVOP_aidsTexX) + column * get(P::TVOP_aidsTexXOffset),
                               get(P::TVOP_aidsTexY) + row * get(P::TVOP_aidsTexYOffset),
                               get(P::TVOP_aidsTexW), get(P::TVOP_aidsTexH)};
        SetQuad(*icons, icon, GetHudArea().Part(screen), picture, 0);  // coloured when drawn
    }
    return icons;
}

void ReleaseHudElements() {
    hudState.elementPolygons = {};
    hudState.imagePolygons.clear();
    hudState.aidsPolygon.reset();
    hudState.damage = {};
    hudState.hudTexture.reset();
}

}  // namespace

// --- life -----------------------------------------------------------------------------------------

void HudState::BuildHudElements() {
    ReleaseHudElements();
    const FlatRect area = GetHudArea();
    hudLayout.tachNarrowing = aspectFactor = area.height / area.width * 4 / 3;
    if (const HudFiles files; files.IsOpen()) {
        hudTexture = LoadHudTexture();
        if (!hudTexture && hudFont)
            TRACE(1, "%s has no HUDTEXTURE.TGA that can be loaded", hudLayout.masFile.c_str());
        damage.Load();
    }
    for (size_t index = 0; index < HudElement::count; ++index) BuildHudElement(index);
    if (hudTexture) {
        damage.Place(area.Part(hudLayout.GetRect(P::HUDMFDC_SCREENXPOS)), lightTint);
        aidsPolygon = CreateAidIcons();
    }
    BuildImagePolygons(hudLayout.statBar.images, onStatBar);
    BuildImagePolygons(hudLayout.tach.images, onTach);
}

void InitHud() {
    ResetHud();
    if (netComm->IsServer()) return;
    hudState.scaleX = GetHudArea().width / HudState::designWidth;
    hudState.scaleY = GetHudArea().height / HudState::designHeight;
    hudState.LoadHudFonts();
    hudState.BuildHudElements();
    hudState.overlay.CreateTvOverlayPages();
    RequestTvOverlayPage(noTvOverlayPage);
    if (playerFile->hudMFD > 0) SetMFDMode(playerFile->hudMFD - 1);
    ClosePackageArchives();
    MasSelectPackageMode(false);
}

void ResetHud() {
    hudState.overlay.DestroyTvOverlayPages();
    ReleaseHudElements();
    ReleaseHudFonts();
    CloseHudEditor();
}

// --- drawing --------------------------------------------------------------------------------------

void UpdateHud() {
    DrawStatusIcons();
    hudState.overlay.Draw();
    if (IsFrameControlActive(CC_ToggleOverlays))
        playerFile->broadcastOverlay.SetClamped(playerFile->broadcastOverlay == 0);
}

void HudState::ShowMfd(bool on) const {
    if (!overlay.raceHudPage) return;
    const int32_t page = onScreen->mfdMode;
    const uint32_t box = page == MfdPage::pit             ? HudElement::pitMfd
                         : page == MfdPage::vehicleStatus ? HudElement::statusPicture
                         : page == MfdPage::drivingAids   ? HudElement::aidsMfd
                                                          : HudElement::smallMfd;
    overlay.raceHudPage->SetFlags(HudElement::anyMfd, false);
    overlay.raceHudPage->SetFlags(box, on && page < MfdPage::count);
}

void DrawHudText(uint32_t colour, std::string_view text, int anchor, float x, float y, Font* font,
                 float fontScaleX, float fontScaleY) {
    const FlatRect place = GetHudArea().Part({x / HudState::designWidth, y / HudState::designHeight});
    TextPen{font, fontScaleX, fontScaleY}.Draw(text, RoundToPixel(place.x), RoundToPixel(place.y), colour,
                                               anchor);
}

void DrawElementBackdrops(uint32_t flags) {
    using E = HudElement;
    flags = flags & E::statusPicture ? flags | E::statusMfd : flags & ~E::statusMfd;
    for (const uint32_t element :
         {E::statBar, E::tach, E::smallMfd, E::pitMfd, E::statusMfd, E::statusPicture, E::aidsMfd})
        if (flags & element) DrawFlat(hudState.elementPolygons[GetElementIndex(element)]);
}

void DrawImagePolygon(int32_t index) {
    if (size_t(index) < hudState.imagePolygons.size()) DrawFlat(hudState.imagePolygons[size_t(index)]);
}

std::string GetAttachmentChoices() {
    constexpr const char* labels[] = {"No attachment", "Stat bar", "Tach display", "MFD small", "MFD large"};
    std::string choices = "val='";
    for (int n = 0; const char* label : labels)
        choices += FormatText("%s%d (%s)", n ? ", " : "", n, label), ++n;
    return choices + "' ";
}
