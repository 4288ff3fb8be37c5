#include "ui/widgets/pictureitem.h"

#include <numbers>

#include "foundation/masmanager.h"
#include "hud/drawing/alignedtext.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

// --- one of several pictures ----------------------------------------------------------------------

OptionsSurface* Options_MenuItemMultiSurface::GetSurface(int index) const {
    return index >= 0 && index < GetSurfaceCount() ? surfaces[size_t(index)] : nullptr;
}

void Options_MenuItemMultiSurface::StoreSurface(int index, OptionsSurface* surface) {
    if (index < 0) return;
    if (index >= GetSurfaceCount()) surfaces.resize(size_t(index) + 1);
    surfaces[size_t(index)] = surface;
}

void Options_MenuItemMultiSurface::TakeSizeOf(const OptionsSurface* surface) {
    if (surface) width = surface->width, height = surface->height;
}

void Options_MenuItemMultiSurface::SetSurfaceAt(int index, OptionsSurface* surface) {
    StoreSurface(index, surface);
    TakeSizeOf(surface);
}

void Options_MenuItemMultiSurface::SelectSurface(int index) {
    shownIndex = index;
    TakeSizeOf(GetShownSurface());
}

void Options_MenuItemMultiSurface::DrawAt(int left, int top) {
    DrawCropped(GetShownSurface(), left, top, clip);
}

void Options_MenuItemMultiSurface::DrawStretched(int left, int top) {
    if (OptionsSurface* surface = GetShownSurface())
        surface->Draw(ToPixels(MenuRect::At(left, top, width, height)), std::nullopt, opaqueWhite,
                      shownIndex == 0 ? firstShader : nullptr);
}

// --- pictures from files --------------------------------------------------------------------------

OptionsSurface* Options_MenuItemPictureFiles::LoadFile(const std::string& file,
                                                       std::string_view defaultPicture,
                                                       const LoadOptions& options) {
    Options_Screens& screens = *owner.screens;
    OptionsSurface* surface =
        screens.LoadSurface(file, {.loadNow = true, .ofContent = true, .lookupName = options.lookupName});
    const Texture* texture = surface ? surface->GetTexture() : nullptr;
    showsDefault = !texture || (options.expectedWidth > 0 && surface->width != options.expectedWidth);
    if (!showsDefault) return surface;
    if (surface) screens.UnloadSurface(surface->name);

    // The default picture is a file of the menus, not of a package. It is registered under its own name,
    // since all items share it.
    const bool packageMode = MasIsPackageMode();
    MasSelectPackageMode(false);
    surface = screens.LoadSurface(defaultPicture, {.loadNow = true});
    MasSelectPackageMode(packageMode);
    return surface;
}

int Options_MenuItemPictureFiles::LoadSurfaces(std::string_view defaultPicture, const LoadOptions& options) {
    if (loaded || GetSurface(0)) return 0;
    loaded = true;
    ownSurfaces.clear();
    for (int i = 0; const std::string& file : files) {
        OptionsSurface* surface = LoadFile(file, defaultPicture, options);
        if (!showsDefault) ownSurfaces.push_back(surface);
        SetSurfaceAt(i++, surface);
    }
    return int(files.size());
}

void Options_MenuItemPictureFiles::UnloadSurfaces() {
    if (showsDefault || !loaded) return;
    for (const OptionsSurface* surface : ownSurfaces) owner.screens->UnloadSurface(surface->name);
    for (int i = 0; i < GetSurfaceCount(); ++i) StoreSurface(i, nullptr);
    loaded = false;
}

// --- the cell of a carousel -----------------------------------------------------------------------

void Options_ScalingSurface::SelectSurface(int index) {
    if (index >= 0 && index < GetSurfaceCount()) shownIndex = index;
}

void Options_ScalingSurface::DrawAt(int left, int top) {
    if (!HasShownIndex() || width <= 0 || height <= 0) return;
    DrawStretched(left, top);
    owner.DrawSprite(overlay, left, top, width, height);
    DrawCaptions(left, top);
}

// Captions are scaled in pixels of the screen, not in design units, and so are the limits that they must fit
// into.
void Options_ScalingSurface::DrawCaptions(int left, int top) const {
    // Shares of the item that stay free beside a turned caption and after its end.
    constexpr float sideMargin = 0.02f, endMargin = 0.05f;
    const MenuPen pen = owner.screens->GetPen(fontName);
    const FlatRect place = ToPixels(MenuRect::At(left, top, width, height));
    float firstScale = 1;
    for (const Caption& caption : captions) {
        if (caption.x < 0) continue;
        const bool first = &caption == &captions.front();
        const auto fit = [&](float along, float across) {
            return FitTextScale(pen, caption.text, caption.scale * scale, ToPixel(along), ToPixel(across));
        };
        FittedText fitted{firstScale};
        if (!caption.fit)
            fitted = fit(place.width, 0);
        else if (first)
            fitted = fit((1 - caption.y - endMargin) * place.height, (caption.x - sideMargin) * place.width);
        if (first) firstScale = fitted.scale;
        const FlatRect start = place.Part({caption.fit ? caption.x : fitted.centreOffset, caption.y});
        TextPen{pen.font, fitted.scale, fitted.scale}.Draw(caption.text, ToPixel(start.x), ToPixel(start.y),
                                                           caption.colour, Anchor::topLeft,
                                                           caption.fit ? std::numbers::pi_v<float> / 2 : 0);
    }
}
