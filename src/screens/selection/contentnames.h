// The names of the current vehicle, track and mod.
#pragma once

#include "ui/widgets/text.h"

struct Options_TextValueCarClass : Options_Text {
    void Update() override;
};

// In capitals.
struct Options_TextValueCurrentTrackName : Options_Text {
    void Update() override;
};

struct Options_TextValueCurrentKVNName : Options_Text {
    void Update() override;
};
