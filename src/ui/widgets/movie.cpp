#include "ui/widgets/movie.h"

#include "render/textures/texture.h"
#include "render/textures/videostream.h"
#include "ui/optionsscreens.h"
#include "ui/widgets/widgettext.h"

void ReleaseMovie::operator()(VideoStream* movie) const { ReleaseVideoStream(movie); }

namespace {

// Gives the widget the one sprite that its movie is decoded into. Each widget has a surface of its own: a
// movie writes a picture only when that is due, and a still writes one only once, so another movie's picture
// would remain.
void AddMovieSprite(Options_BaseGizmo& gizmo, const VideoStream& movie, const char* baseName, MenuSize size) {
    gizmo.sprites.clear();
    OptionsSprite& sprite = gizmo.AddBlankSprite(size.width, size.height);
    sprite.dynamicBaseName = FormatText("%s_%p", baseName, static_cast<const void*>(&gizmo));
    sprite.dynamicSize = {movie.GetWidth(), movie.GetHeight()};
}

// Decodes the picture that is due. True while the movie's final picture shows.
bool Decode(Options_BaseGizmo& gizmo, VideoStream& movie) {
    OptionsSurface* surface =
        gizmo.sprites.empty() ? nullptr : gizmo.sprites[0].ResolveSurface(*gizmo.screens);
    Texture* texture = surface ? surface->GetTexture() : nullptr;
    return texture && movie.DecodeFrameAt(*texture);
}

}  // namespace

// --- the panel ------------------------------------------------------------------------------------

void Options_BinkAnimation::Initialize() {
    sprites.clear();
    loadedName = caption1;
    movie.reset(CreateVideoStream(caption1));
    if (!movie) movie.reset(CreateVideoStream(screens->host.GetUIFolder() + caption1));
    if (movie) AddMovieSprite(*this, *movie, "binkASurf", {Width() + 1, Height() + 1});
    std::string_view words = caption2;
    if (const std::string_view pause = TakeWord(words); !pause.empty()) loopPause = LeadingFloat(pause);
}

bool Options_BinkAnimation::IsAnimated() const {
    return screens->host.AnimatesBackgrounds() && !TextEqualNoCase(caption2, "no") &&
           !TextEqualNoCase(caption2, "off");
}

void Options_BinkAnimation::Draw() {
    if (IsAnimated()) {
        if (pauseTimer > 0) pauseTimer -= GetFrameTime();
        if (caption1 != loadedName) return Initialize();
        if (!movie || pauseTimer > 0) return;
        if (Decode(*this, *movie)) pauseTimer = loopPause;
    } else if (movie && movie->currentFrame < 0) {
        Decode(*this, *movie);  // a still must be decoded once
    }
    if (movie) PlaceSprite(0, At(left, top, Width() + 1, Height() + 1));
}

// --- the button -----------------------------------------------------------------------------------

void Options_BinkAnimButton::Initialize() {
    loadedName = caption1;
    movie.reset(CreateVideoStream(screens->host.GetUIFolder() + caption2));
    playing = false;
    if (movie) AddMovieSprite(*this, *movie, "binkBSurf", {});
}

int Options_BinkAnimButton::OnPress() {
    if (playing)
        Initialize();
    else
        playing = true;
    return handled;
}

void Options_BinkAnimButton::Draw() {
    if (!TextEqualNoCase(caption1, loadedName)) {
        Initialize();
    } else if (movie && playing && !sprites.empty()) {
        playing = !Decode(*this, *movie);
        if (OptionsSurface* picture = sprites[0].surface)
            picture->Draw({0, 0, float(picture->width), float(picture->height)});
    }
    Options_ClickButton::Draw();
}
