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

    void SetSound(int index, std::string_view sound);  // past the end it is appended
    std::string_view GetSound(int index) const;        // "" past the end
    void SetSize(int width, int height);               // not below 0
    MenuSize GetSize() const { return size; }
    bool SetOffsetPair(int index, MenuPoint pair);        // it may be the one after the last
    std::optional<MenuRect> GetSecondaryOffsets() const;  // pairs 0 and 1, of a set with more than these

    // The next state, or with a state as the parent the next step of its animation. Without a rectangle it is
    // the whole picture. None when there is no such picture; the pointer is good until the next call.
    OptionsFrame* AddFrame(const OptionsFrame* parent, const std::optional<MenuRect>& rect,
                           std::string_view path, bool reportFailure = false);
    const OptionsFrame* GetFrame(int state) const;  // none past the end
    int CountSubFrames(int state) const;

    std::string name;
    std::vector<OptionsFrame> frames;  // by state
    std::array<std::string, fontCount> fonts;
    std::vector<MenuPoint> offsetPairs;
    std::vector<std::string> sounds = std::vector<std::string>(GizmoSound::firstAuxiliary);
    ScriptFile script = ScriptFile::ui;

  private:
    MenuResources& owner;
    MenuSize size;
};
