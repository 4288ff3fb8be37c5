// The lights of a scene whose names begin alike.
#pragma once

#include <string_view>

#include "scene/scene.h"

template <class Visit>
void ForEachLight(Scene& scene, std::string_view nameStart, Visit visit) {
    for (const Light::Type type : {Light::directional, Light::omni, Light::spot, Light::volume})
        for (const auto& light : scene.Lights(type))
            if (light->name.starts_with(nameStart)) visit(*light);
}
