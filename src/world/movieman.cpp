#include "world/movieman.h"

#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/framelock.h"
#include "game/osman.h"
#include "game/settings/config.h"
#include "input/hwinput.h"
#include "platform/system.h"
#include "render/pixelformat.h"
#include "render/renderdevice.h"
#include "render/textures/videostream.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "world/render.h"
#include "world/vidman.h"

namespace {

std::string GetComparedName(std::string_view name) {
    const std::string upper = UpperCase(name);
    return upper.find(".AVI") == std::string::npos ? upper + ".AVI" : upper;
}

// Shows the picture over the UI area; without a picture the screen is black.
void Present(Texture* picture) {
    const platform::Rect area{vidMan->uiLeft, vidMan->uiTop, vidMan->uiLeft + vidMan->uiWidth,
                              vidMan->uiTop + vidMan->uiHeight};
    if (Texture* screen = renderDevice->GetActiveColorTarget()) {
        screen->FillRectRelative(0, 0, 1, 1, 0);
        if (picture) renderDevice->CopyTexture(*picture, nullptr, *screen, &area);
    }
    vidMan->WaitFrame();
}

// Plays the movie until it ends, a key is typed or the window is closed. A slow machine may miss the last
// frame and get an earlier one again: then the movie has ended, too.
void Play(VideoStream& movie, Texture& picture) {
    for (int before = -1; !movie.DecodeFrameAt(picture) && movie.currentFrame >= before;) {
        before = movie.currentFrame;
        Present(&picture);
        hwInput->TakeFrameInput();
        if (!GetFrameTypedKeys().empty()) return hwInput->TakeFrameInput();
        osMan->PumpMessages();
        if (options->endProgram || movie.clock.GetTime() >= movie.duration) return;
    }
}

}  // namespace

VideoStream* MovieMan::Find(std::string_view name) const {
    if (name.empty()) TRACE(1, "Invalid video file name");
    const auto found = movies.find(GetComparedName(name));
    return found != movies.end() ? found->second : nullptr;
}

VideoStream* MovieMan::Open(std::string_view name) {
    VideoStream* movie = Find(name);
    if (movie) ++movie->references;
    if (movie || name.empty()) return movie;
    movie = CreateVideoStream(name);
    if (movie)
        movies[GetComparedName(name)] = movie;
    else
        TRACE(1, "%s", GetEngineError().text.c_str());
    return movie;
}

int MovieMan::Close(VideoStream* movie) {
    const auto found = std::ranges::find_if(movies, [&](const auto& entry) { return entry.second == movie; });
    if (found == movies.end()) return 1;
    const int result = ReleaseVideoStream(movie);
    if (result == 0) movies.erase(found);
    return result;
}

bool VidMan::PlayMovie(std::string_view fileName) {
    constexpr float fadeTime = 0.25f;  // s
    // The window may have been closed during the previous movie.
    if (options->endProgram) return false;
    const FrameUnlock stepsGoOn;
    TRACE(2, "Trying to Play Bink File:  %s", std::string(fileName).c_str());
    VideoStream* movie = movieMan.Open(fileName);
    if (!movie && !config->InstallFrom.empty())
        movie = movieMan.Open(config->InstallFrom + std::string(fileName));
    if (!movie) return false;
    Texture* const picture =
        CreateTexture("MOVIEBUFFER", movie->GetWidth(), movie->GetHeight(), rgb8888,
                      Texture::renderTarget | Texture::videoTexture | Texture::noZBuffer | Texture::fullSize);
    if (!picture) {
        TRACE(1, "%s", GetEngineError().text.c_str());
        movieMan.Close(movie);
        return false;
    }

    HideMouseCursor();
    PauseAllSounds();
    Present(nullptr);
    movie->currentFrame = -1;
    movie->clock.Rewind();
    Play(*movie, *picture);
    render->FadeGamma(GammaRamp::identity, GammaRamp::black, fadeTime);
    for (int buffer = 0; buffer < 2; ++buffer) Present(nullptr);
    render->FadeGamma(GammaRamp::black, GammaRamp::identity, fadeTime);

    ReleaseTexture(picture);
    movieMan.Close(movie);
    ResumeAllSounds();
    TRACE(2, "Bink file video play success");
    return true;
}

bool PlayInstalledMovie(std::string_view name) {
    if (config->InstallFrom.empty() && !platform::FolderExists(MakePath(Folder::movies))) return false;
    return vidMan->PlayMovie(MakePath(Folder::movies, name));
}
