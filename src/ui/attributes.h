// An attribute set: the look and the sounds that widgets share.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/drawing/surface.h"
#include "ui/script/scriptfile.h"

// Indices of a set's sounds.
struct GizmoSound {
    enum : int { click, release, focus, lostFocus, drag, firstAuxiliary };
};

class Options_GizmoBaseAttributes {
  public:
    static constexpr int fontCount = 4;

    explicit Options_GizmoBaseAttributes(MenuResources& resources) : owner(resources) {}

    void SetSound(int index, std::string_view sound);  // an index past the end appends the sound
    std::string_view GetSound(int index) const;        // "" past the end
    void SetSize(int width, int height);               // negative measures count as 0
    MenuSize GetSize() const { return size; }
    bool SetOffsetPair(int index, MenuPoint pair);        // the index one past the end appends a pair
    std::optional<MenuRect> GetSecondaryOffsets() const;  // pairs 0 and 1, if the set has more than two

    // Adds the picture of the next state or, with a state as the parent, of the next step of that state's
    // animation. Without a rectangle the frame is the whole picture. Null when there is no such picture; the
    // pointer is good until the next call.
    OptionsFrame* AddFrame(const OptionsFrame* parent, const std::optional<MenuRect>& rect,
                           std::string_view path, bool reportFailure = false);
    const OptionsFrame* GetFrame(int state) const;  // null for an index past the end
    int CountSubFrames(int state) const;

    std::string name;
    std::vector<OptionsFrame> frames;  // indexed by the widget's state
    std::array<std::string, fontCount> fonts;
    std::vector<MenuPoint> offsetPairs;
    std::vector<std::string> sounds = std::vector<std::string>(GizmoSound::firstAuxiliary);
    ScriptFile script = ScriptFile::ui;

  private:
    MenuResources& owner;
    MenuSize size;
};
