// What the render device keeps of shaders: the registry, the shared objects and the defines.
#pragma once

struct ShaderSystem {};
