// The panels that describe what is being chosen.
#pragma once

#include "screens/lists/descriptiontemplate.h"

// Describes the current vehicle. Tags are the keys of its file, and the figures of `DescribeVehicleFigure`.
struct Options_VehicleDescription : Options_GenericScrollableText {
    void OnPageEnter() override;
    std::string GetSourceKey() override;
    std::string ExpandTag(std::string_view tag) override;
};

// Describes the current track. Tags are the keys of its database; when it lacks one, the text before that tag
// is left out as well.
struct Options_TrackScrollDescription : Options_GenericScrollableText {
    std::string GetSourceKey() override;
    std::string ExpandTag(std::string_view tag) override;
    bool IsTag(std::string_view tag) override;
};

struct Options_SkinDescription : Options_GenericScrollableText {
    std::string FillText() override;
    std::string GetSourceKey() override;
};

// Shows the text file beside the helmet's picture.
struct Options_HelmetDescription : Options_GenericScrollableText {
    std::string FillText() override;
    std::string GetSourceKey() override;
};

// A sample line of a list of a mod's components; it never changes.
struct Options_KVNDescription : Options_GenericScrollableText {
    void Initialize() override;
    std::string ExpandTag(std::string_view tag) override;
};
