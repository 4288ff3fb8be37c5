// The loading screen, and still pictures that fill the screen.
#include "foundation/directoryscan.h"
#include "foundation/keyvalue.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "render/renderdevice.h"
#include "sound/soundman.h"
#include "world/render.h"
#include "world/vidman.h"

namespace {

Texture* LoadPicture(std::string_view fileName) {
    return LoadTexture(
        fileName, {.levels = 1, .flags = Texture::videoTexture | Texture::fullSize | Texture::uncompressed});
}

// One of the pictures "TRACK_LOADING*" beside the scene, by chance.
Texture* LoadTrackPicture(const std::string& sceneFile) {
    constexpr size_t mostPictures = 32;
    DirectoryScan scan;
    scan.Scan(std::string(StripExtension(GetPathFileName(sceneFile))) + "_LOADING*",
              StripToFolder(sceneFile));
    std::vector<std::string> names;
    for (const std::string& path : scan)
        for (const char* extension : {".JPG", ".BMP", ".TGA"})
            if (EndsWithNoCase(path, extension) && names.size() < mostPictures) names.push_back(path);
    while (!names.empty()) {
        std::string& name = names[size_t(RunTimeRandom()) % names.size()];
        if (Texture* picture = LoadPicture(name)) return picture;
        TRACE(1, "Track loading map %s could not be used for some reason", name.c_str());
        name.swap(names.back());
        names.pop_back();
    }
    return nullptr;
}

void DrawFrameAround(Texture& target, const platform::Rect& bar) {
    const float left = float(bar.left - 3), top = float(bar.top - 3);
    const float right = float(bar.right + 2), bottom = float(bar.bottom + 2);
    const Vec3 corners[] = {{left, top, 0}, {left, bottom, 0}, {right, bottom, 0}, {right, top, 0}};
    ScreenLine lines[4];
    for (size_t i = 0; i < 4; ++i) lines[i] = {corners[i], corners[(i + 1) % 4]};
    renderDevice->DrawScreenLines(&target, lines, 0xFFFFFFFF);
}

}  // namespace

// --- loading screen -------------------------------------------------------------------------------

void VidMan::SetLoadingBarLayout() { loading.layout = {0.05f, 0.952f, 0.9f, 0.02f}; }

void VidMan::LoadingScreen(float fraction, bool first) {
    Loading& loading = vidMan->loading;
    if (!(fraction > loading.drawn)) return;
    if (netComm->IsServer()) {
        platform::SleepMs(mpFile->loadingSleepTime);
        return;
    }
    if (first) vidMan->BeginLoadingScreen();
    vidMan->DrawLoadingScreen(fraction);
    if (fraction >= 1) {
        vidMan->EndLoadingScreen();
        return;
    }
    osMan->PumpMessages();
    FadeOutMusic();
    UpdateMusic(GetEngineTimerLap(0));
    loading.drawn = fraction;
}

void VidMan::BeginLoadingScreen() {
    constexpr uint32_t orange = 0xFF9900, saffron = 0xF4C430;
    loading.barColor = uint32_t(playerFile->loadingBarColor.current);  // used when the mod has none
    if (const auto text = contentSettings.root.GetValue("Loading Bar Color"))
        loading.barColor = uint32_t(std::strtoul(std::string(*text).c_str(), nullptr, 10));
    if (loading.barColor == orange) loading.barColor = saffron;
    if (!loading.picture && renderDevice->GetD3DDevice())
        loading.picture = LoadTrackPicture(playerFile->sceneFile);
}

void VidMan::DrawLoadingScreen(float fraction) {
    Expect(!physicsThread->IsCurrentThread());
    Texture* target = renderDevice->GetD3DDevice() ? renderDevice->GetActiveColorTarget() : nullptr;
    if (!target) return;
    const platform::Rect area{uiLeft, uiTop, uiLeft + uiWidth, uiTop + uiHeight};
    if (loading.picture)
        renderDevice->CopyTexture(*loading.picture, nullptr, *renderDevice->backBuffer, &area);

    const auto& layout = loading.layout;
    const int left = uiLeft + int(float(uiWidth) * layout.left),
              top = uiTop + int(float(uiHeight) * layout.top);
    const int width = int(float(uiWidth) * layout.width), height = int(float(uiHeight) * layout.height);
    DrawFrameAround(*target, {left, top, left + width, top + height});
    const int filled = std::max(1, int(float(width) * std::min(fraction, 1.f)));
    renderDevice->FillRect(*target, left, top, filled, height, loading.barColor);
    WaitFrame();
}

void VidMan::EndLoadingScreen() {
    if (loading.picture) ReleaseTexture(loading.picture);
    loading.picture = nullptr;
    loading.drawn = -1;
    SetSoundServiceMode(false);
}

// --- pictures -------------------------------------------------------------------------------------

bool VidMan::ShowImage(std::string_view fileName, float seconds, bool skippable) {
    Texture* picture = LoadPicture(fileName);
    if (!picture) picture = LoadPicture(playerFile->GetUIFolder().append(fileName));
    if (!picture) return false;

    render->SetGammaBlack();
    const platform::Rect area{uiLeft, uiTop, uiLeft + uiWidth, uiTop + uiHeight};
    for (int buffer = 0; buffer < 2; ++buffer) {
        if (Texture* target = renderDevice->GetActiveColorTarget())
            renderDevice->CopyTexture(*picture, nullptr, *target, &area);
        WaitFrame();
    }
    render->FadeGamma(GammaRamp::black, GammaRamp::identity, 0.25f);
    for (const Stopwatch shown; shown.GetElapsed() < seconds; platform::SleepMs(1)) {
        osMan->PumpMessages();
        if (!skippable) continue;
        hwInput->TakeFrameInput();
        if (!GetFrameTypedKeys().empty()) break;
    }
    ReleaseTexture(picture);
    return true;
}
