// What happens to the picture after the scene is drawn: exposure, glow and smoothed edges. Both chains of
// passes are layers of the render device's two screen polygons.
#pragma once

#include <span>
#include <vector>

#include "foundation/masmanager.h"
#include "world/postfx/hdrprofile.h"

class Polygon;
class Scene;
class SkyRenderer;
class Texture;
namespace platform {
class ToolBar;
}

class PostFX {
  public:
    // A chain whose targets or shaders are missing is left out.
    void Init(Scene* scene, bool usePostFX, bool useHDR, const std::vector<FoundFile>& profileFiles);
    void Restart();
    void Update(double step);  // s
    void ResetHistory();
    void Release();

    void CreateBar();  // the tool bar that edits all this
    void DeleteBar();
    [[nodiscard]] bool IsBarOpen() const;

    bool enabled = false;  // edges are smoothed
    bool hdr = false;
    int32_t toneMapper = HDRProfile::modifiedReinhard;  // used in place of the profile's own
    void UseChains(bool useHDR, bool usePostFX);        // switches the chains that are built on or off
    static void UseBloom(bool on);

    std::vector<HDRProfile> profiles;  // sorted by name
    size_t profileIndex = 0;
    bool runProfile = false;  // the values follow the profile; otherwise they stay as they are set
    int32_t elementIndex = -1;
    HDRElement current;
    // `reapply` sets the sky to the start time of `current`, `skyChanged` makes the sky compute its
    // light anew.
    bool reapply = false, skyChanged = false;

  private:
    struct Pass {
        const char *layer, *shader;
        Texture *source, *target;
        uint32_t layerFlags, sampling;
        void (PostFX::*prepare)(Polygon&);
    };

    bool BuildChain(Polygon& quad, std::span<const Pass> passes);
    bool BuildHdrChain(Texture* output);
    bool BuildSmoothingChain();
    Texture* GetHdrOutput() const;
    void HookSideViews(Scene& scene);
    void LoadProfiles(const std::vector<FoundFile>& files);
    void FollowSky(SkyRenderer& sky);
    void SetSkyOptions(SkyRenderer& sky);

    void AddProfileEntries(platform::ToolBar& bar);
    void AddElementEntries(platform::ToolBar& bar);
    void RefreshBar() const;
    HDRProfile* GetProfile();  // the current one, or null
    void LoadChosenProfile();
    void SaveCurrentProfile();
    void StoreCurrent(int32_t replacedIndex);
    void DeleteElement();
    void StepElement(bool forward);

    void FitToView(Polygon& quad) const;
    void PrepareLuminance(Polygon& quad);
    void PrepareBrightPass(Polygon& quad);
    void PrepareDownSample(Polygon& quad);
    void PrepareHistoryWrite(Polygon& quad);
    void PrepareAverage(Polygon& quad);
    void PrepareBlur(Polygon& quad);
    void PrepareToneMap(Polygon& quad);
    void PrepareBrightness(Polygon& quad);
    void PrepareSmoothing(Polygon& quad);

    bool daylightSaving = false;  // of the sky when the track was loaded: all profiles follow the same clock
    std::string fileName;         // the file that the tool bar last loaded or saved
    bool showHdrMaps = false;     // the tool bar keeps it, but nothing uses it
    float frameStep = 0;          // s
    int32_t frameCounter = 0,
            period = 1;              // the frame's column in the luminance history, and how many there are
    std::vector<float> stepHistory;  // of the frames that the eye still remembers, the oldest first
};
