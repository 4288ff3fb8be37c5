/*
 * Finds or loads the textures of one stage of a material and tells which of them to show. `Load`
 * sorts by kind: some stages need no texture, two kinds get one computed here, and the rest go
 * through `LoadFrames`, after `LoadMovie` when the stage plays a video. `LoadFrames` looks in the
 * engine-wide list first, and otherwise fills an array of frames and hands it to that list. `Take`
 * counts the stage as a user and `Unload` gives the texture back. The functions at the end keep
 * how each mesh part runs through the frames.
 */
#include "render/textures/texturestage.h"

#include <cmath>

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "render/renderdevice.h"
#include "render/textures/missingfiles.h"
#include "render/textures/videostream.h"
#include "scene/material.h"

namespace {

constexpr char screenTargetName[] = "RenderTarget00";

// What the textures of a stage are made with.
struct FrameRecipe {
    uint32_t flags = 0;
    int format = 0;  // chosen at load
    bool srgb = false;
};

// The kinds that return early skip the sRGB, alpha and render target settings further down,
// whatever the stage's flags say.
FrameRecipe MakeRecipe(const TextureStage& stage) {
    FrameRecipe recipe;
    if (stage.flags & TextureStage::mipmapped) recipe.flags |= Texture::mipmapped;
    if (stage.flags & TextureStage::fullSize) recipe.flags |= Texture::fullSize;
    if (stage.flags & TextureStage::uncompressed) recipe.flags |= Texture::uncompressed;
    switch (stage.kind) {
        case TextureStage::drawnSphere:
        case TextureStage::drawnCube:
        case TextureStage::drawnPicture:
            return recipe;  // no copy in system memory: the program draws them
        case TextureStage::reflectionMap:
        case TextureStage::sphereMap:
            recipe.flags |= Texture::systemTexture;
            return recipe;
        case TextureStage::cubeMap:
            recipe.flags |=
                Texture::uncompressed | Texture::systemTexture | Texture::cube | Texture::fullSize;
            return recipe;
        default:
            break;
    }
    recipe.srgb = stage.kind == TextureStage::diffuseMap || stage.kind == TextureStage::specularMap;
    recipe.flags |= Texture::systemTexture;
    if (stage.flags & TextureStage::alpha) recipe.flags |= Texture::colorKeyed | Texture::stageAlpha;
    if (stage.flags & TextureStage::renderTarget) {
        recipe.flags |= Texture::noZBuffer | Texture::uncompressed | Texture::videoTexture |
                        Texture::systemTexture | Texture::renderTarget | Texture::fullSize;
        // With an HDR back buffer the target gets a float format of its own. Otherwise the format
        // stays 0, and `LoadFile` takes the file's.
        if (renderDevice->flags & hdrBackBuffer && !(stage.flags & TextureStage::neverHdr)) {
            recipe.flags |= Texture::ownFormat;
            recipe.format = float16161616;
        }
    }
    return recipe;
}

// A texture that the engine computes, shared under its name. A failed one is an empty record.
Texture* FindOrMake(std::string_view name, int width, int height, uint32_t flags,
                    void (*fill)(Texture&, float), float value) {
    // The name alone decides, so it has to express all that shapes the picture; size and flags are
    // not compared.
    if (Texture* texture = FindTexture(name)) return texture;
    auto frames = std::make_unique<Texture[]>(1);
    if (frames[0].Init(name, width, height, rgb8888, flags) == 0) fill(frames[0], value);
    return AddTexture(std::move(frames));
}

// The unnamed value is there only to fit the function pointer of `FindOrMake`.
void FillNormalizer(Texture& texture, float) { renderDevice->FillNormalizationCube(texture); }

// Fills a table in which shaders look powers up: from 0 to 1, with the same value in all four bytes.
void FillSpecularPowers(Texture& texture, float power) {
    uint8_t* const pixels = texture.Lock(Texture::systemTexture);
    if (!pixels) return;
    for (int i = 0; i < texture.width; ++i) {
        // For power 2, entry 512 of 1024 gives 0.5 * 0.5 * 256 = 64. Dividing by the width keeps
        // the base below 1: at power 1 the last entry is 255.75, cut to 255.
        const double value = std::pow(double(i) / texture.width, std::fmax(power, 0.0)) * 256;
        std::fill_n(pixels + 4 * i, 4, uint8_t(int(value)));
    }
    texture.Unlock(Texture::systemTexture);
}

}  // namespace

void TextureStage::SetName(std::string_view name, uint32_t newFlags) {
    // An empty name keeps the old one, so a call can add flags alone.
    if (!name.empty()) textureName = name.substr(0, Texture::maxNameLength);
    flags |= newFlags;
}

void TextureStage::SetAlphaLevel(int level) {
    constexpr uint32_t references[] = {191, 127, 63, 1};
    // Level 0 gives 191 and level 3 gives 1; a level outside 0 to 3 leaves the parameter as it
    // was.
    if (level >= 0 && level < int(std::size(references))) parameters[3] = references[level];
}

// Takes a texture that has one more user from now on. The first frame counts the users of all frames.
void TextureStage::Take(Texture* texture) {
    // A texture held before is not given back here, so `Unload` has to come first.
    textures = texture;
    // The frames lie in one array, so going back by `frameIndex` leads from any frame to the
    // first.
    if (texture) ++(texture - texture->frameIndex)->references;
}

int TextureStage::Load(Material* material, std::string_view code, float specularPower, bool report) {
    if (kind == computed || kind == noTexture) {
        frameCount = 0;
        return 0;
    }
    if (kind == normalizerMap) {
        constexpr int edge = 16;
        Take(FindOrMake("CUBENORMALIZER", edge, edge, Texture::systemTexture | Texture::cube, FillNormalizer,
                        0));
        return 0;
    }
    if (kind == specularPowerMap) {
        constexpr int steps = 1024;
        // Powers that agree to one decimal share a table: 10.01 and 10.04 both give SPECPOWER10.0.
        const std::string name = FormatText("SPECPOWER%.1f", double(specularPower));
        Take(FindOrMake(name, steps, 1, Texture::systemTexture, FillSpecularPowers, specularPower));
        return 0;
    }
    // The movie has to be opened first, because the next line and `LoadFrames` go by whether there
    // is one.
    if ((animationSettings & 0xF) == videoStream && LoadMovie() != 0) return -1;
    if (frameCount > 1 && !movie) GetMaterialLibrary().AddAnimatedStage(this);
    const int result = LoadFrames(material, code, report);
    // The library lists animated stages by pointer and runs their clocks, so a stage that failed
    // to load must not stay there.
    if (result != 0) GetMaterialLibrary().RemoveAnimatedStage(this);
    return result;
}

int TextureStage::LoadMovie() {
    movie = std::make_shared<VideoStream>();
    if (movie->Open(textureName, 0, VideoStream::placeholder) != 0) {
        movie.reset();
        SetEngineError(-1, "Error initializing video file %s", textureName.c_str());
        return -1;
    }
    flags |= video;
    return 0;
}

int TextureStage::LoadFrames(Material* material, std::string_view code, bool report) {
    std::string base = textureName;
    const std::string extension = Material::GetFileExtension(base, true);
    textureName = base;
    // `mipMode1` wins when both mode flags are set. With MIP mapping off, `mipmapped` is dropped
    // here, before `MakeRecipe` turns it into a texture flag.
    mipMode = 0;
    if (textureSettings.mipMapping && flags & mipmapped)
        mipMode = flags & mipMode1 ? 1 : flags & mipMode2 ? 2 : 0;
    else
        flags &= ~uint32_t(mipmapped);
    if (kind == frameBuffer) {  // the stage shows the screen, so there is no file to load
        textureName = screenTargetName;
        // If no texture of that name is listed, the stage holds none, yet the load succeeds.
        Take(FindTexture(screenTargetName));
        return 0;
    }
    const std::string listName = frameCount > 1 ? base + "00" : base;
    // A longer animation can serve a shorter one: 8 frames found at index 0 suit a stage of 5, but
    // not one of 10. A `local` stage never shares.
    if (Texture* found = FindTexture(listName);
        found && found->frameCount - found->frameIndex >= frameCount && !(flags & local)) {
        Take(found);
        return 0;
    }

    const FrameRecipe recipe = MakeRecipe(*this);
    const int count = std::max(frameCount, 1);
    auto frames = std::make_unique<Texture[]>(size_t(count));
    // The array has not reached the list yet, so its frames are released here and `textures` stays
    // untouched.
    const auto fail = [&] {
        for (int i = 0; i < count; ++i) frames[size_t(i)].Release();
        if (report) NotifyEngineError();
        return -1;
    };
    for (int i = 0; i < count; ++i) {
        Texture& frame = frames[size_t(i)];
        // Reset makes a new record, so it has to come before the other fields are set. `Take`
        // later relies on the index it stores.
        frame.Reset(i, count);
        frame.srgb = recipe.srgb;
        if (movie) {
            if (frame.Init(listName, movie->GetWidth(), movie->GetHeight(), 0, Texture::systemTexture) == 0)
                continue;
            movie.reset();
            flags &= ~uint32_t(video);
            SetEngineError(-1, "Error initializing video file texture %s", base.c_str());
            return fail();
        }
        // Frame 3 of "fire" is read from "fire03", in step with the "00" of the list name.
        const std::string fileName = frameCount > 1 ? FormatText("%s%.2d", base.c_str(), i) : base;
        Texture::LoadOptions options;
        options.pixelFormat = recipe.format;
        options.levels = mipLevels;
        options.colorKey = parameters[2];
        options.flags = recipe.flags;
        std::string file = fileName + ".DDS";  // preferred to the file that the mesh names
        bool loaded = frame.LoadFile(file, options) == 0;
        // A file that exists but did not load is told apart from a missing one, so that only the
        // former is traced.
        const bool refused = !loaded && MasHasFile(file);
        if (refused) TRACE(1, "%s is damaged, or its pixels are in a form that is not known", file.c_str());
        // After a refused DDS file the other one is tried only if it exists; otherwise `file`
        // keeps the DDS name for the note below.
        if (!loaded && (!refused || MasHasFile(fileName + extension))) {
            file = fileName + extension;
            loaded = frame.LoadFile(file, options) == 0;
        }
        if (!loaded && !(MissingFiles::Note(file) && MissingFiles::MakeStandIn(frame, fileName))) {
            if (material)
                SetEngineError(-256, "Error loading texture %s for material %s.", base.c_str(),
                               material->name.c_str());
            else
                SetEngineError(-256, "Error loading texture %s.", base.c_str());
            return fail();
        }
        // The code goes in before the extension, so a later search for the plain name does not
        // find this private copy. It is fetched once and kept for the remaining frames.
        if (flags & local && (material || !code.empty())) {
            if (code.empty()) {
                if (material->code.empty()) material->MakeCode();
                code = material->code;
            }
            frame.name =
                UpperCase(frame.name.substr(0, frame.name.rfind('.')) + std::string(code) + extension);
        }
    }
    textureName = listName;
    if (flags & libraryStage) frames[0].flags |= Texture::libraryStage;
    // `AddTexture` gives the first frame without a user, so `Take` counts this stage.
    Take(AddTexture(std::move(frames)));
    return 0;
}

void TextureStage::Unload(bool keepSequence) {
    if (textures) ReleaseTexture(textures);
    textures = nullptr;
    // The order of frames can outlive the textures, for a stage that is loaded again.
    if (!keepSequence) sequence.clear();
    partStates.clear();
}

Texture* TextureStage::GetTexture(int frame) {
    if (flags & video && movie) {
        // For a movie the frame number is ignored, and with decoding off there is no texture at
        // all.
        if (!textureSettings.videoDecoding || !textures) return nullptr;
        movie->DecodeFrame(*textures);
        return textures;
    }
    return textures && frame >= 0 && frame < frameCount ? textures + frame : nullptr;
}

// --- how mesh parts run through the frames --------------------------------------------------------------

TextureStage::PartState TextureStage::GetState(const MeshPart* part) const {
    // An unknown part gets the default state. The result is a copy, so changes have to go through
    // `FindState`.
    const auto found = partStates.find(part);
    return found == partStates.end() ? PartState() : found->second;
}
TextureStage::PartState* TextureStage::FindState(const MeshPart* part) {
    const auto found = partStates.find(part);
    return found == partStates.end() ? nullptr : &found->second;
}
void TextureStage::SetPartFlags(const MeshPart* part, uint8_t bits) {
    // This and the setters below never create a state; for an unknown part the value is dropped.
    if (PartState* state = FindState(part)) state->flags |= bits;
}
void TextureStage::ClearPartFlags(const MeshPart* part, uint8_t bits) {
    if (PartState* state = FindState(part)) state->flags &= uint8_t(~bits);
}
void TextureStage::SetPartMode(const MeshPart* part, uint8_t value) {
    // The whole byte is replaced, though `StepFrame` reads only its lower four bits.
    if (PartState* state = FindState(part)) state->mode = value;
}
void TextureStage::SetPartLoopStart(const MeshPart* part, uint8_t frame) {
    if (PartState* state = FindState(part)) state->loopStart = frame;
}
void TextureStage::SetPartLoopEnd(const MeshPart* part, uint8_t frame) {
    // The end is one past the last frame shown while stepping, and is not checked against
    // `frameCount` or the loop start.
    if (PartState* state = FindState(part)) state->loopEnd = frame;
}
