#include "render/textures/videostream.h"

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "platform/moviefile.h"
#include "platform/system.h"
#include "render/pixelformat.h"
#include "render/textures/texture.h"

namespace {

constexpr size_t maxNameLength = 255;
constexpr int placeholderSide = 2;  // pixels

std::vector<std::unique_ptr<VideoStream>>& GetStreams() {
    static std::vector<std::unique_ptr<VideoStream>> streams;
    return streams;
}

// The path of a movie: its name as it stands, else in the search folders.
std::string FindMovieFile(const std::string& name) {
    if (platform::FileExists(name)) return name;
    for (const bool package : {false, true}) {
        if (!package && MasIsPackageMode()) continue;
        for (const std::string& folder : MasGetSearchPaths(package)) {
            const std::string path = folder + (folder.ends_with('\\') ? "" : "\\") + name;
            if (platform::FileExists(path)) return path;
        }
    }
    return "";
}

}  // namespace

VideoStream::VideoStream() = default;
VideoStream::~VideoStream() = default;

int VideoStream::Open(std::string_view fileName, int stream, uint32_t options) {
    const std::string file = UpperCase(fileName.substr(0, maxNameLength));
    const auto fail = [&](int code, const char* message) {
        SetEngineError(code, "%s %s", message, file.c_str());
        return -1;
    };
    if (file.find(".BIK") != std::string::npos) {
        if (!(options & placeholder)) return fail(-1, "Error locating video file");
        flags |= placeholder;
        currentFrame = 0;
        return 0;
    }
    const std::string path = FindMovieFile(file);
    if (path.empty()) return fail(-2, "Error  opening AVI file");
    platform::Movie::Failure failure{};
    movie = platform::Movie::Open(path, stream, failure);
    if (!movie && failure == platform::Movie::Failure::pictures) {
        SetEngineError(-1, "Error opening frame from AVI stream");
        return -1;
    }
    if (!movie) return fail(-1, "Error getting info from AVI file");
    frameCount = movie->GetFrameCount();
    duration = float(movie->GetDuration());
    clock.Restart(true);
    name = StripExtension(GetPathFileName(file));
    return 0;
}

int VideoStream::Close() {
    movie.reset();
    return 0;
}

int VideoStream::GetWidth() const {
    return flags & placeholder ? placeholderSide : movie ? movie->GetWidth() : 0;
}
int VideoStream::GetHeight() const {
    return flags & placeholder ? placeholderSide : movie ? movie->GetHeight() : 0;
}

int VideoStream::GetClockFrame() {
    const double time = clock.GetTime();
    if (time < duration) return movie->GetFrameAt(time);
    clock.Rewind();
    return 0;
}

void VideoStream::CopyFrame(int frame, Texture& texture) {
    if (texture.width < GetWidth() || texture.height < GetHeight()) return;
    uint8_t* const pixels = texture.bitDepth == 32 ? texture.Lock() : nullptr;
    if (!pixels) return CopyFrameIndirectly(frame, texture);
    // A frame that cannot be read leaves the picture before it.
    (void)movie->ReadFrame(frame, pixels, texture.pitch);
    texture.Unlock();
}

// Copies a picture by way of another texture, for a target or a texture of another format.
void VideoStream::CopyFrameIndirectly(int frame, Texture& texture) {
    Texture* const between =
        CreateTexture(name + "FRAME", GetWidth(), GetHeight(), rgb8888,
                      Texture::systemTexture | Texture::fullSize | Texture::formatAsGiven);
    if (!between) return;
    if (uint8_t* const pixels = between->Lock(Texture::systemTexture)) {
        const bool read = movie->ReadFrame(frame, pixels, between->pitch);
        between->Unlock(Texture::systemTexture);
        if (read) between->CopyRect({0, 0, GetWidth(), GetHeight()}, texture, 0, 0, 0);
    }
    ReleaseTexture(between);
}

void VideoStream::DecodeFrame(Texture& texture) {
    if (!movie) return;
    const int atClock = GetClockFrame();
    const int next = (currentFrame + 1) % frameCount;
    if (atClock == next) return;
    currentFrame = next;
    CopyFrame(next, texture);
    texture.flags &= ~uint32_t(Texture::inStep);
}

bool VideoStream::DecodeFrameAt(Texture& texture) {
    if (movie) {
        int wanted = 0;
        if (currentFrame < 0)
            clock.Rewind();  // the clock has run since the file was opened
        else
            wanted = GetClockFrame();
        if (wanted != currentFrame) {
            currentFrame = wanted;
            CopyFrame(wanted, texture);
            if (texture.Has(Texture::systemTexture))
                texture.flags &= ~uint32_t(Texture::inStep);
            else if (texture.Has(Texture::videoTexture))
                texture.flags |= Texture::inStep;
        }
    }
    return frameCount == currentFrame + 1;
}

VideoStream* CreateVideoStream(std::string_view fileName, int stream, uint32_t options) {
    auto video = std::make_unique<VideoStream>();
    if (video->Open(fileName, stream, options) != 0) return nullptr;
    video->references = 1;
    return GetStreams().emplace_back(std::move(video)).get();
}

int ReleaseVideoStream(VideoStream* stream) {
    const auto found = std::find_if(GetStreams().begin(), GetStreams().end(),
                                    [&](const auto& one) { return one.get() == stream; });
    if (found == GetStreams().end()) return -1;
    if (--stream->references > 0) return -2;
    GetStreams().erase(found);
    return 0;
}
