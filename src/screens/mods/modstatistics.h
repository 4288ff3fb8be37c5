// The strip of six statistics of the highlighted mod, which count up one after the other. Each is a line of
// the mod's definition, "Tracks = 12-Circuits": a value, "-" and a label. Frames 8 to 13 are their pictures.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "ui/script/customfields.h"
#include "ui/widgets/scrollbox.h"

class Options_KVNInfoList : public Options_ScrollBox {
  public:
    static constexpr size_t rowCount = 6;

    void Initialize() override;
    void OnPageEnter() override { shownModFile.clear(); }
    void Update() override;
    void DrawItems() override;

    bool ReadCustomData(ScriptLines& lines) override;
    bool WriteCustomData(ScriptWriter& out) const override;
    bool EditCustomData() override;

    // What a value reads just now; `turn` counts the rows that have one.
    std::string AnimateValue(const std::string& value, size_t turn) const;

  private:
    struct Look {
        int YText = 0, XTextSmall = 0, YTextSmall = 0;
        float Scale = 1;                 // of the labels
        float Slope = 1;                 // exponent of the counting; 0 shows random figures
        float MinTime = 0, MaxTime = 0;  // s after which the first and the last value stop counting
        // Exponent that spreads the values' end times from `MinTime` to `MaxTime`. Below 0 the last value
        // ends first, with 0 the times are random.
        float TimeSlope = 1;

        std::vector<CustomField> ListFields();
    };

    void FillRows();
    void PlanReveal();

    Look look;
    std::string shownModFile;
    float revealClock = 0;                      // s
    std::array<float, rowCount> revealTimes{};  // s
};
