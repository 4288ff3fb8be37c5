#include "ui/attributes.h"

#include <algorithm>

#include "ui/drawing/resources.h"

void Options_GizmoBaseAttributes::SetSound(int index, std::string_view sound) {
    (size_t(index) < sounds.size() ? sounds[size_t(index)] : sounds.emplace_back()) = sound;
}

std::string_view Options_GizmoBaseAttributes::GetSound(int index) const {
    return size_t(index) < sounds.size() ? sounds[size_t(index)] : std::string_view();
}

void Options_GizmoBaseAttributes::SetSize(int width, int height) {
    size = {std::max(width, 0), std::max(height, 0)};
}

bool Options_GizmoBaseAttributes::SetOffsetPair(int index, MenuPoint pair) {
    if (size_t(index) > offsetPairs.size()) return false;
    (size_t(index) < offsetPairs.size() ? offsetPairs[size_t(index)] : offsetPairs.emplace_back()) = pair;
    return true;
}

std::optional<MenuRect> Options_GizmoBaseAttributes::GetSecondaryOffsets() const {
    if (offsetPairs.size() <= 2) return std::nullopt;
    return MenuRect{offsetPairs[0].x, offsetPairs[0].y, offsetPairs[1].x, offsetPairs[1].y};
}

OptionsFrame* Options_GizmoBaseAttributes::AddFrame(const OptionsFrame* parent,
                                                    const std::optional<MenuRect>& rect,
                                                    std::string_view path, bool reportFailure) {
    if (path.empty()) return nullptr;
    OptionsFrame frame;
    frame.SetSurface(owner.LoadSurface(path));
    if (!frame.surface) {
        if (reportFailure)
            owner.host.ShowMessageBox("Options Frame Add Error",
                                      FormatText("Could not load \"%s\"", std::string(path).c_str()));
        return nullptr;
    }
    if (rect) static_cast<MenuRect&>(frame) = *rect;
    const auto state = std::ranges::find(frames, parent, [](const OptionsFrame& each) { return &each; });
    if (state == frames.end()) return &frames.emplace_back(frame);
    frame.animationStep = state->animationStep;
    return &state->subFrames.emplace_back(frame);
}

const OptionsFrame* Options_GizmoBaseAttributes::GetFrame(int state) const {
    return size_t(state) < frames.size() ? &frames[size_t(state)] : nullptr;
}

int Options_GizmoBaseAttributes::CountSubFrames(int state) const {
    const OptionsFrame* frame = GetFrame(state);
    return frame ? int(frame->subFrames.size()) : 0;
}
