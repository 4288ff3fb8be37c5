// One texture, or one sequence of textures, of a material: what it is for, how it is loaded and animated.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/transform.h"
#include "render/textures/texture.h"

class Material;
class VideoStream;
struct MeshPart;

class TextureStage {
  public:
    enum Flags : uint32_t {
        fullSize = 0x1,
        renderTarget = 0x2,
        mipmapped = 0x8,
        mipMode1 = 0x10,
        mipMode2 = 0x20,
        alpha = 0x80,
        local = 0x100,  // the texture's name gets the material's code
        reflection = 0x4000,
        uncompressed = 0x8000,
        clockWrapped = 0x10000,  // the clock has begun anew in this frame
        libraryStage = 0x20000,
        video = 0x40000,
        neverHdr = 0x200000,
    };
    enum Kind {  // `drawn...`: shows what a reflection mapper sees
        diffuseMap = 1,
        specularMap = 2,
        opacityMap = 3,
        reflectionMap = 4,
        bumpMap = 5,
        pictureSequence = 6,
        movieFile = 7,
        specularPowerMap = 9,
        sphereMap = 10,
        cubeMap = 11,
        drawnSphere = 12,
        drawnCube = 13,
        normalizerMap = 14,
        computed = 15,
        drawnPicture = 16,
        frameBuffer = 17,
        projectedMap = 18,
        noTexture = 99,
    };
    enum AnimationMode : uint8_t { loop = 1, clamp = 2, pingPong = 3, once = 4, videoStream = 7 };

    uint32_t flags = 0;
    int index = 0;  // position in the material
    int frameCount = 1;
    int mipLevels = 1;  // wanted: -1 a full chain, 0 the file's
    std::string textureName;
    std::vector<int> sequence;       // order in which the frames are shown
    uint32_t animationSettings = 0;  // low four bits: the mode
    float animationSpeed = 1;
    float animationPeriod = 0;  // s a frame at speed 1
    float animationClock = 0;   // s
    int kind = diffuseMap, mode = 1;
    float factor = 100;
    uint32_t factorColor = 0xFFFFFFFF;
    uint32_t parameters[4] = {};  // the third is the colour key, the fourth the alpha reference
    bool bilinear = true;
    bool lerp = false;
    float lodBias = 0;
    float anisotropy = 0;         // 0: the device's
    float bumpScale = 1;          // parameter 6
    float reflectionEnhance = 0;  // parameter 7
    float mipBias = 0;            // in place of the LOD bias when a single stage is drawn
    float envA = 0.01f, envB = 0.3f, envC = 10;
    int mipMode = 0;
    int addressU = 0, addressV = 0, addressW = 1;
    Matrix44 matrix;
    Texture* textures = nullptr;  // the first frame
    std::shared_ptr<VideoStream> movie;

    void SetName(std::string_view name, uint32_t newFlags);
    void SetSequence(const std::vector<int>& values) { sequence = values; }
    const std::vector<int>& GetSequence() const { return sequence; }
    bool ShowsSurroundings() const {
        return kind == reflectionMap || kind == cubeMap || kind == drawnCube || kind == drawnPicture;
    }
    void SetAlphaLevel(int level);  // 0..3

    // Loads the stage's textures, or opens its movie, whose pictures are decoded as the stage is drawn. 0, or
    // -1 with the engine error set; `report` also passes the error on.
    [[nodiscard]] int Load(Material* material, std::string_view code, float specularPower, bool report);
    void Unload(bool keepSequence = false);
    Texture* GetTexture(int frame);

    // Each mesh part has its own state of the stage's animation. A part without one reads 0 and ignores
    // changes.
    void AddPartState(const MeshPart* part) { partStates[part]; }
    void RemovePartState(const MeshPart* part) { partStates.erase(part); }
    enum PartFlags : uint8_t { firstFrame = 1, held = 2 };
    uint8_t GetPartFlags(const MeshPart* part) const { return GetState(part).flags; }
    void SetPartFlags(const MeshPart* part, uint8_t bits);
    void ClearPartFlags(const MeshPart* part, uint8_t bits);
    uint8_t GetPartMode(const MeshPart* part) const { return GetState(part).mode; }
    void SetPartMode(const MeshPart* part, uint8_t value);
    uint8_t GetPartLoopStart(const MeshPart* part) const { return GetState(part).loopStart; }
    void SetPartLoopStart(const MeshPart* part, uint8_t frame);
    uint8_t GetPartLoopEnd(const MeshPart* part) const { return GetState(part).loopEnd; }
    void SetPartLoopEnd(const MeshPart* part, uint8_t frame);

    // Moves the stage's clock on.
    void AdvanceClock(float step);
    // The frame that the part shows next: `current` until the stage's clock has wrapped, then its successor.
    // A part whose animation is stopped stays at `current`.
    struct Step {
        int frame;
        bool ended = false;  // a once-only animation: its instance is hidden
    };
    Step StepFrame(const MeshPart* part, int current) const;

  private:
    int LoadMovie();
    int LoadFrames(Material* material, std::string_view code, bool report);
    void Take(Texture* texture);
    struct PartState {
        uint8_t flags = 0, mode = 0, loopStart = 0, loopEnd = 0;
    };
    PartState GetState(const MeshPart* part) const;
    PartState* FindState(const MeshPart* part);
    std::map<const MeshPart*, PartState> partStates;
};
