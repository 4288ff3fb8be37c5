#include "hud/scene/scoreboard.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/framelock.h"
#include "hud/drawing/alignedtext.h"
#include "hud/readouts/timing.h"
#include "render/textures/texture.h"
#include "world/vidman.h"

namespace {

struct Scoreboard {
    OwnedFont font;
    Texture* texture = nullptr;  // owned by the scene
    float timer = 0;             // s until the board is written again
    int maxEntries = 0;
    FlatPoint start, step, scale;  // the first two in pixels of the texture
} scoreboard;

std::string GetName(std::string_view key, const char* usual) {
    return UpperCase(GetTrackProperty(key).value_or(usual));
}

float GetNumber(std::string_view key, float usual) {
    const std::optional<std::string> text = GetTrackProperty(key);
    return text ? std::strtof(text->c_str(), nullptr) : usual;
}

}  // namespace

void LoadScoreboard() {
    scoreboard = {};
    scoreboard.maxEntries = ToPixel(GetNumber("ScoreboardMaxEntries", 32));
    scoreboard.start = {GetNumber("ScoreboardStartX", 0), GetNumber("ScoreboardStartY", 10)};
    scoreboard.step = {GetNumber("ScoreboardIncX", 0), GetNumber("ScoreboardIncY", 16)};
    scoreboard.scale = {GetNumber("ScoreboardScaleX", 1), GetNumber("ScoreboardScaleY", 1)};
    if (vidMan->trackScene)
        scoreboard.texture = FindTexture(GetName("ScoreboardBackground", "SCOREBOARDBKG.BMP"));
    if (!scoreboard.texture) return;

    // A track's own font lies where its scene does, perhaps in an archive.
    const std::string folder(StripToFolder(vidMan->sceneFile));
    const InterfaceFiles interfaceFiles;
    const ScopedArchive besideScene({}, folder);
    const FolderArchives archives(folder);
    MountSceneSearchPaths(vidMan->sceneFile, MakePath(Folder::locations));
    scoreboard.font = LoadFlatFont(GetName("ScoreboardFont", "SCOREBOARDFONT.BMP"));
    UnmountSceneSearchPaths();
}

void RefreshScoreboard() {
    if (!scoreboard.font || (scoreboard.timer -= float(vidMan->frameTime)) >= 0) return;
    scoreboard.timer = 1;
    RestoreTexture(*scoreboard.texture);
    const TextPen pen{scoreboard.font.get(), scoreboard.scale.x, scoreboard.scale.y, scoreboard.texture};
    for (int i = 0; i < std::min(dynMan->GetActiveCount(), scoreboard.maxEntries); ++i)
        if (const VehicleSlot* const slot = ReadBetweenSteps([i] { return FindSlotInPlace(i); }))
            pen.Draw(slot->numberText, RoundToPixel(scoreboard.start.x + float(i) * scoreboard.step.x),
                     RoundToPixel(scoreboard.start.y + float(i) * scoreboard.step.y), opaqueWhite);
    ReturnToScreen();
}

void ReleaseScoreboardFont() { scoreboard = {}; }
