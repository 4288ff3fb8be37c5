#include "camera/presentation/letterboxandlogos.h"

#include <cfloat>

#include "camera/cameramanager.h"
#include "camera/definitions/basecam.h"
#include "camera/rearviewmirror.h"
#include "camera/replay/replayman.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "game/pluginmanager.h"
#include "game/settings/plrfile.h"
#include "hud/drawing/alignedtext.h"
#include "hud/layout/hudlayout.h"
#include "hud/onscreen.h"
#include "hud/scene/vehiclelabels.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "world/vidman.h"

namespace {

constexpr const char* logoFiles[] = {"KELVANE_LOGO.TGA", "AICONTROL_LOGO.TGA", "PLUGIN_LOGO.TGA"};
constexpr float barShare = 0.1f;  // of the screen's height
constexpr float growTime = 1.5f;  // s in which a logo comes or goes
constexpr float openEnded = FLT_MAX;

// Looks for a logo in the usual places of textures, then among the pictures that all mods share.
Texture* LoadLogo(std::string_view file) {
    const Texture::LoadOptions options{
        .levels = 1, .flags = Texture::colorKeyed | Texture::systemTexture | Texture::fullSize};
    Texture* texture = LoadTexture(file, options);
    return texture ? texture : LoadTexture(MakePath(Folder::sharedContent, file), options);
}

void DrawKeyHelp() {
    constexpr struct {
        float x, y;
        const char *keys, *effect;
    } lines[] = {{0.29f, 0.94f, "Left Arrow:", "Rewind"},
                 {0.29f, 0.96f, "Control + Left Arrow:", "Rewind Fast"},
                 {0.29f, 0.98f, "Down Arrow + Left Arrow:", "Rewind Slow"},
                 {0.70f, 0.94f, "Up Arrow:", "Stop"},
                 {0.70f, 0.96f, "Right Arrow:", "Fast Forward"},
                 {0.70f, 0.98f, "Down Arrow:", "Slow Motion"}};
    // The height of the letters follows that of the screen: else the lines would overlap on a wide one. They
    // are smaller than messages, since these lines lie closer together.
    const float scale = GetHudParameter(HudParam::TVOP_MCfontScale) * 0.8f;
    const float scaleX = scale * float(vidMan->uiWidth) / 1024,
                scaleY = scale * float(vidMan->uiHeight) / 768;
    const auto draw = [&](const char* text, float x, float y, int anchor) {
        DrawFontText(hudLayout.GetMessageFontName(), TranslateText(text), x, y, opaqueWhite, anchor, scaleX,
                     scaleY);
    };
    for (const auto& line : lines) {
        draw(line.keys, line.x, line.y, Anchor::middleRight);
        draw(line.effect, line.x + 0.01f, line.y, Anchor::middleLeft);
    }
}

}  // namespace

void FadeScreenOut(float seconds) { letterboxFade.Fade(1, seconds > 0 ? seconds : 1); }
void FadeScreenIn(float seconds) { letterboxFade.Fade(0, seconds); }

// --- life -----------------------------------------------------------------------------------------

void LetterboxFade::LoadLogos() {
    for (size_t i = 0; Picture & picture : pictures) {
        picture.texture = LoadLogo(logoFiles[i++]);
        if (!picture.texture) continue;
        picture.polygon =
            CreatePolygon(Polygon::screen, picture.texture, Polygon::alphaBlended, Polygon::clampedTexture);
        if (!picture.polygon) continue;
        picture.polygon->AllocateVertices(Polygon::screen, 6);
        picture.polygon->flags |= Polygon::triangleList;
    }
    logo = productLogo;
    logoStart = 0, logoEnd = playerFile->logoSeconds;
}

void LetterboxFade::ReleaseLogos() {
    for (Picture& picture : pictures) {
        if (picture.polygon) DestroyPolygon(picture.polygon);
        if (picture.texture) ReleaseTexture(picture.texture);
        picture = {};
    }
    logo = noLogo;
    width = height = 0;
    Reset();
}

void LetterboxFade::TakeScreenSize() {
    Reset();
    width = vidMan->screenWidth, height = vidMan->screenHeight;
}

void LetterboxFade::Reset() {
    Fade(0, 0);
    logoStart = logoEnd = 0;
}

// --- bars -----------------------------------------------------------------------------------------

void LetterboxFade::Fade(float toLevel, float seconds) {
    target = toLevel;
    speed = seconds > 0 ? 1 / seconds : 1;
    if (seconds <= 0) level = toLevel;
}

void LetterboxFade::Draw() {
    if (IsShowing()) {
        ShowRaceHudPage(false);  // cameras that show this page switch it on again in every frame
        Texture* const screen = renderDevice->GetActiveColorTarget();
        if (screen && playerFile->allowLetterboxing) DrawBars(*screen);
    } else {
        StepLogo();
    }
    level = MoveToward(level, target, float(vidMan->frameTime) * speed);
}

void LetterboxFade::DrawBars(Texture& screen) {
    constexpr uint32_t black = 0xFF000000;
    const int bar = RoundFloatToInt(level * float(height) * barShare);
    if (bar == 0) return;  // an empty rectangle would fill the whole screen
    screen.FillRect({0, 0, width, bar}, black);
    screen.FillRect({0, height - bar, width, bar + 1}, black);
    if (level != target || !replayMan->viewActive) return;
    DrawLogo(productLogo, 0, 0, barShare * float(height));
    DrawProgressBar(screen);
    DrawKeyHelp();
}

void LetterboxFade::DrawProgressBar(Texture& screen) const {
    constexpr uint32_t orange = 0xFFF04000;
    const double left =
        (replayMan->GetEndTime() - replayMan->GetTargetTime()) / playerFile->instantReplayLength;
    const float progress = std::clamp(float(1 - left), 0.f, 1.f);
    const float x0 = std::round(0.05f * float(width)), x1 = std::round(0.95f * float(width));
    const float y0 = std::round(0.92f * float(height) - 3.5f), y1 = y0 + 7;
    const Vec3 corners[] = {{x0, y0, 0}, {x1, y0, 0}, {x1, y1, 0}, {x0, y1, 0}};
    ScreenLine outline[4], fill[4];
    for (size_t i = 0; i < 4; ++i) {
        const float row = y0 + 2 + float(i);
        outline[i] = {corners[i], corners[(i + 1) % 4]};
        fill[i] = {{x0 + 2, row, 0}, {std::round((x1 - x0 - 3) * progress + x0 + 2), row, 0}};
    }
    screen.DrawLines(nullptr, outline, opaqueWhite);
    screen.DrawLines(nullptr, fill, orange);
}

// --- logos ----------------------------------------------------------------------------------------

void LetterboxFade::DrawLogo(Logo which, float left, float top, float size) const {
    constexpr float vertices[6][2] = {{0, 0}, {0, 1}, {1, 1}, {0, 0}, {1, 1}, {1, 0}};
    Polygon* const polygon = pictures[which].polygon;
    Texture* const screen = renderDevice->GetActiveColorTarget();
    if (!polygon || !screen) return;
    for (int n = 0; const auto& [u, v] : vertices)
        polygon->SetScreenVertex(n++, left + u * size, top + v * size, 0, u, v, opaqueWhite);
    (void)polygon->Draw(screen, nullptr);  // a logo that cannot be drawn is not shown
}

void LetterboxFade::ChooseLogo(float now) {
    constexpr float pluginLogoTime = 15;  // s
    const StepLock lock;
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    const ControlMode mode = player ? player->GetControlMode() : localPhysics;
    const bool pluginsAllowed = pluginManager->allowUnapproved;
    const float soon = now + growTime;
    if (logo == aiLogo) {
        if (mode == localPhysics && logoEnd == openEnded) logoEnd = soon;
    } else if (logo != noLogo) {
        const bool givesWay = (logo == pluginLogo && pluginsAllowed) || (mode == aiKinematic && now > 1);
        if (givesWay) logoEnd = std::min(logoEnd, soon);
    } else if (mode == aiKinematic) {
        logo = aiLogo, logoStart = now, logoEnd = openEnded;
    } else if (pluginManager->hasUnapproved && !pluginsAllowed) {
        logo = pluginLogo;
        if (now > logoEnd) logoStart = now, logoEnd = now + pluginLogoTime;
    } else if (now < playerFile->logoSeconds) {
        logo = productLogo, logoStart = now, logoEnd = playerFile->logoSeconds;
    }
}

void LetterboxFade::StepLogo() {
    const auto now = float(vidMan->graphicsTime);
    ChooseLogo(now);
    if (logo == noLogo || now < logoStart || now >= logoEnd) {
        logo = noLogo;
        return;
    }
    const float box = 1.625f * barShare * float(height);
    const float size = box * std::min({now - logoStart, logoEnd - now, growTime}) / growTime;
    const float margin = (box - size) / 2;
    // The logo's corner may already tell who sits in the car, with the flags below: the logo then goes under
    // both.
    constexpr float takenShare = 0.31f;  // of the screen's height
    const float top = IsSeatingShown() ? takenShare * float(height) : 0;
    if (size > 0) DrawLogo(logo, GetLeftMirrorEnd() + margin, top + margin, size);
}
