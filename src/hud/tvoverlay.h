// Pages that lie over the whole picture: numbered ones for broadcasts, of which this system brings none, a
// header for the letterbox, and the race HUD. Main thread, except where said.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

class TvOverlayPageBase {
  public:
    virtual ~TvOverlayPageBase() = default;

    uint32_t flags = 0;  // `HudElement` bits
    void SetFlags(uint32_t bits, bool on) { flags = on ? flags | bits : flags & ~bits; }

    // `Draw` and `Advance` give true when the page has finished.
    virtual bool Draw() = 0;
    virtual bool Advance() { return false; }

    virtual void Reset() {}  // called when the page is started, by any thread
    virtual bool UsesElementBackdrops() const { return true; }
};

// A title in the upper bar of the letterbox, and in the lower one how far a replay has come.
class TvOverlayPageLetterboxDependentHeader : public TvOverlayPageBase {
  public:
    std::string title;
    bool Draw() override;
};

class TvOverlayPageDemoModeHeader : public TvOverlayPageLetterboxDependentHeader {
  public:
    bool Draw() override;
};

class TvOverlay {
  public:
    static constexpr int32_t none = -1;

    std::array<std::unique_ptr<TvOverlayPageBase>, 24> pageSlots;
    std::unique_ptr<TvOverlayPageDemoModeHeader> demoHeader;
    std::unique_ptr<TvOverlayPageBase> raceHudPage;
    bool headerRunning = false, raceHudShown = false;

    void CreateTvOverlayPages();
    void DestroyTvOverlayPages();
    void ResetTvOverlayPages();

    bool Request(int32_t index, bool immediate);  // any thread
    int32_t GetRunningPage();                     // any thread
    void Advance();
    void Draw();

  private:
    static constexpr float usualDelay = 0.5f;  // s

    void DrawRunningPage();

    std::mutex lock;  // guards `runningPage` and `pageDelay`
    int32_t runningPage = none;
    float pageDelay = usualDelay;  // s until the page is drawn
};

[[nodiscard]] int GetTvOverlayPriority(int32_t index);
