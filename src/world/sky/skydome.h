// Draws an atmosphere: a sphere of triangles that is infinitely far away, and whose corners carry the light
// of the sky. Its shaders add sun, moon, stars and haze.
#pragma once

#include <vector>

#include "platform/sky.h"
#include "render/buffers.h"

class Shader;
struct Matrix44;

class SkyDome {
  public:
    SkyDome();  // logs a missing shader; the day's stands in for the night's
    ~SkyDome();
    SkyDome(const SkyDome&) = delete;
    SkyDome& operator=(const SkyDome&) = delete;

    void Draw(const platform::Atmosphere& atmosphere, const Matrix44& viewProjection);

  private:
    void Shade(const platform::Atmosphere& atmosphere);

    Shader *dayShader, *nightShader;
    std::vector<WorldVertex> corners, triangles;
    uint32_t shadedRevision = 0;
};

// Sets the pixel registers from 48 on for the shaders of sky and clouds. With `forSun`, the clouds are drawn
// to see how much of the sun they hide.
void LoadSkyConstants(const platform::Atmosphere& atmosphere, bool forSun);
// Sets the scene's ambient light for every shader, in the register after those of `LoadSkyConstants`. Null
// when the sky has gone.
void LoadAmbientConstant(const Vec3* sceneAmbient);
