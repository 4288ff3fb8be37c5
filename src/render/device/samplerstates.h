// What the device's texture stages and samplers were last told, so that setting the same again costs nothing.
#pragma once

#include <cstdint>

#include "platform/graphics.h"

class Texture;

// How a fixed stage combines its texture with the result of the stage before it: `ColorPreset` for the
// colours, `AlphaPreset` for the alpha.
enum class ColorPreset : int8_t {
    unchanged = -1,
    disabled,
    texture,
    add,
    modulate,
    modulateFactor,     // the texture times the constant factor
    squarePlusDiffuse,  // the texture times itself, plus the diffuse colour
    blendByFactorAlpha,
    blendByDiffuseAlpha,
};
enum class AlphaPreset : int8_t { unchanged = -1, disabled, texture, modulate, factor, before };

// One of the fixed stages that combine textures while no pixel shader is set.
class TextureStageCache {
  public:
    void SetState(platform::StageState state, uint32_t value);  // operations and arguments
    void SetColorMode(ColorPreset preset);
    void SetAlphaMode(AlphaPreset preset);
    void SetTexCoordIndex(int index);  // -1: as it is
    void Reset(int stageNumber);       // to texture times current colour
    void Disable();

    bool active = true;  // only the first eight stages reach the device

  private:
    int stage = 0;
    ColorPreset colorMode = ColorPreset::unchanged;
    AlphaPreset alphaMode = AlphaPreset::unchanged;
    uint32_t values[28] = {};  // by `platform::StageState`
};

class SamplerCache {
  public:
    enum FilterMode { pointFilter = 0, bilinear = 1, trilinear = 2, anisotropic = 3 };
    enum AddressMode { unknownAddress = -1, wrap = 0, clamp = 1, mirror = 2, border = 3 };

    void SetTexture(Texture* newTexture);  // null, or a texture in video memory
    void ClearTexture() { SetTexture(nullptr); }
    Texture* GetTexture() const { return texture; }
    void SetFilter(int mode);
    void SetMipMode(int mode);  // 0 none, 1 and 2 linear
    void SetAddressU(int mode) { SetAddress(platform::SamplerState::addressU, addressU, mode); }
    void SetAddressV(int mode) { SetAddress(platform::SamplerState::addressV, addressV, mode); }
    void SetAddressW(int mode) { SetAddress(platform::SamplerState::addressW, addressW, mode); }
    int GetAddressU() const { return addressU; }
    int GetAddressV() const { return addressV; }
    int GetAddressW() const { return addressW; }
    void SetLodBias(float bias);
    void SetMaxMipLevel(int level);
    void SetMaxAnisotropy(int value);
    void SetSRGB(bool on);
    int GetFilter() const { return filter; }
    int GetMaxAnisotropy() const { return maxAnisotropy; }
    // Sets the defaults; does nothing without a device.
    void Init(int number, float bias, bool srgbRead);
    void Setup(int number, bool srgbRead);

  private:
    void SetAddress(platform::SamplerState state, int& stored, int mode);
    void Send(platform::SamplerState state, uint32_t value);
    int sampler = 0;
    Texture* texture = nullptr;
    int filter = trilinear, mipMode = 0;
    int addressU = wrap, addressV = wrap, addressW = clamp;
    float lodBias = 0;
    int maxMipLevel = 0, maxAnisotropy = 0;
    bool srgb = false;
};

// The presets of a fixed texture stage for the blend operation of a shader's stage. An unknown operation
// changes nothing.
struct StagePresets {
    ColorPreset color = ColorPreset::unchanged;
    AlphaPreset alpha = AlphaPreset::unchanged;
};
StagePresets BlendModeFactors(int mode);
