// The kinds of emitter.
#pragma once

#include "sound/ambientsound.h"

// A new emitter, not yet placed or loaded; none for a kind that makes no sound.
[[nodiscard]] std::unique_ptr<AmbientSoundEmitterBase> CreateAmbientEmitter(int32_t kind);
[[nodiscard]] std::string MakeAmbientPath(std::string_view name);
