// What the example's shaders share: the registers that the engine fills, light, shadows and fog.
//
// A function gets only what its shader asks for with SHADERCONSTANTS in the description file. A matrix takes four
// registers, one for each of its rows: mul(point, matrix) moves a point.

// ------------------------------------------------------------------------------------------------ registers

// Of vertex functions
row_major float4x4 worldToClip : register(c0);     // model to clip space for things that move
row_major float4x4 modelToWorld : register(c4);
float4 eye : register(c8);                         // where the camera is
float4 fogValues : register(c9);                   // for linear fog: 1 / depth, end / depth; w: the kind of fog
row_major float4x4 textureMatrix : register(c36);  // to the picture of a flat mirror
row_major float4x4 passMatrix : register(c40);     // to the picture that a projector throws
float4 lampPositions[20] : register(c44);          // and how far they reach
float4 lampColors[20] : register(c64);
row_major float4x4 bones[40] : register(c84);
bool skinned : register(b0);
bool casting : register(b1);                       // only depth is drawn, for the shadow maps
int4 lampLoop : register(i0);                      // x: how many lamps are on

// Of pixel functions
float4 ambientColor : register(c0);                // light from all around, and the material's opacity
float4 sunColor : register(c1);
float4 sunDirection : register(c2);                // towards the sun
float4 highlightColor : register(c3);              // of the sun in glossy things; w: how sharp it is
float4 stageValues : register(c4);                 // x opacity, y reflection, z bumps, w blend, where asked for
float4 fogColor : register(c6);                    // w: density
float4 shadowFilter : register(c9);                // x: half a texel of the shadow maps
float4 screenValues : register(c10);               // z, w: 1 / width and height of the screen
row_major float4x4 shadowMatrices[8] : register(c12);
float4 sceneAmbient : register(c56);               // under a sky: the light from all around alone; w is 1 then
float4 spotCount : register(c64);
float4 spots[32] : register(c83);                  // four for each spot light
bool shadowsOn : register(b3);
bool cloudsCoverSun : register(b5);

sampler2D diffuseMap : register(s0);
sampler2D shadowMap0 : register(s8);
sampler2D shadowMap1 : register(s9);
sampler2D shadowMap2 : register(s10);
sampler2D shadowMap3 : register(s11);
sampler2D sunIntensityMap : register(s12);

// ------------------------------------------------------------------------------------------------------ light
// Pictures arrive as amounts of light, and the device turns the result into colours for the screen. Colours from
// files and settings are turned into light here.

float3 ToLight(float3 color) { return color * (color * (color * 0.3053 + 0.6822) + 0.0125); }

// What a camera makes of the light: bright things end softly.
float3 Expose(float3 light) { return light * (1 + light * 0.1) / (0.8 + light * 0.3); }

// A clear sky as things reflect it: fog at the horizon, deep above, the ground below, and the sun.
float3 SkyLight(float3 direction, float sharpness) {
    float3 horizon = ToLight(fogColor.rgb);
    float3 zenith = horizon * float3(0.30, 0.48, 0.86);
    float3 ground = ToLight(ambientColor.rgb) * float3(0.34, 0.33, 0.31);
    float up = direction.y;
    float3 light = lerp(horizon * 1.15, zenith, saturate(sqrt(abs(up)) * 1.1));
    light = lerp(ground, light, smoothstep(-0.06 / sharpness, 0.05 / sharpness, up));
    float sun = saturate(dot(direction, sunDirection.xyz));
    return light + ToLight(sunColor.rgb) * (pow(sun, 24) * 0.12 + pow(sun, 700) * 5) * step(0, up);
}

// The engine has multiplied the light of sky and sun with the material's colour, but not that of lamps.
float3 MaterialColor() { return ToLight(lerp(1, saturate(ambientColor.rgb / max(sceneAmbient.rgb, 0.01)), sceneAmbient.w)); }

// Light from the whole sky above and from the ground below.
float3 AmbientLight(float3 normal) {
    float3 sky = float3(1.50, 1.64, 1.86), ground = float3(0.90, 0.84, 0.76);
    return ToLight(ambientColor.rgb) * lerp(ground, sky, normal.y * 0.5 + 0.5);
}

// Of the lamps nearby on drops and smoke, which have no sides; for vertex functions. The nearest to the eye come first.
float3 LampGlow(float3 world, int most) {
    float3 light = 0;
    for (int i = 0; i < min(lampLoop.x, most); ++i) {
        float near = saturate(1 - length(lampPositions[i].xyz - world) / lampPositions[i].w);
        light += ToLight(lampColors[i].rgb) * near * near;
    }
    return light;
}

// ---------------------------------------------------------------------------------------------------- shadows
// NUMSHADOWMAPS says how many shadow maps there are, the nearest first; with SHADOWATLAS four lie in one picture.

#ifndef SHADOWATLAS
#define SHADOWATLAS 0
#endif
#ifndef NUMSHADOWMAPS
#define NUMSHADOWMAPS 4
#endif

// BILINEARSAMPLES is 1 while the player has soft shadows off: then one texel decides, else also those around it.
#ifndef BILINEARSAMPLES
#define BILINEARSAMPLES 4
#endif
#if BILINEARSAMPLES > 1
#define SHADOW_EDGE 1
#else
#define SHADOW_EDGE 0
#endif

// Part of a shadow map's texels around the place that lets the sun through. What lies behind the depth that a map
// covers has all of its casters before it.
float SampleShadow(sampler2D map, float3 place, float2 corner, float size) {
    place.z = min(place.z, 1);
    float lit = 0;
    float step = max(shadowFilter.x, 0.0002) * 1.4;
    for (int y = -SHADOW_EDGE; y <= SHADOW_EDGE; ++y)
        for (int x = -SHADOW_EDGE; x <= SHADOW_EDGE; ++x) {
            float2 texel = saturate(place.xy + float2(x, y) * step) * size + corner;
            lit += tex2Dlod(map, float4(texel, 0, 0)).r >= place.z - 0.00004 ? 1.0 : 0.0;
        }
    return lit / ((2 * SHADOW_EDGE + 1) * (2 * SHADOW_EDGE + 1));
}

#if SHADOWATLAS
#define SHADOW_MAP(n, page, own) SampleShadow(page, place, float2(n % 2, n / 2 % 2) * 0.5, 0.5)
#else
#define SHADOW_MAP(n, page, own) SampleShadow(own, place, 0, 1)
#endif
// A map that was not drawn has no matrix. Behind a map's depth the next one may know of more casters.
#define TRY_SHADOW_MAP(n, page, own)                                          \
    place = mul(start, shadowMatrices[n]).xyz;                                \
    if (shadowMatrices[n][3].w > 0.5 && all(abs(place.xy - 0.5) < 0.49)) {    \
        share = min(share, SHADOW_MAP(n, page, own));                         \
        if (place.z < 1) return share;                                        \
    }

float MappedSunShare(float4 start) {
    float share = 1;
    float3 place;
#if NUMSHADOWMAPS > 0
    TRY_SHADOW_MAP(0, shadowMap0, shadowMap0)
#endif
#if NUMSHADOWMAPS > 1
    TRY_SHADOW_MAP(1, shadowMap0, shadowMap1)
#endif
#if NUMSHADOWMAPS > 2
    TRY_SHADOW_MAP(2, shadowMap0, shadowMap2)
#endif
#if NUMSHADOWMAPS > 3
    TRY_SHADOW_MAP(3, shadowMap0, shadowMap3)
#endif
#if NUMSHADOWMAPS > 5 && SHADOWATLAS
    TRY_SHADOW_MAP(4, shadowMap1, shadowMap1)
    TRY_SHADOW_MAP(5, shadowMap1, shadowMap1)
#endif
    return share;
}

// What the clouds leave of the sun.
float CloudShare() { return cloudsCoverSun ? tex2Dlod(sunIntensityMap, 0.5).r : 1; }

// 1 in the sun, 0 in the shade.
float SunShare(float3 world, float3 normal) {
    float share = CloudShare();
    if (!shadowsOn) return share;
    // From a little above the surface, so that it does not shade itself.
    float offset = 0.02 + 0.06 * (1 - saturate(dot(normal, sunDirection.xyz)));
    return share * MappedSunShare(float4(world + normal * offset, 1));
}

// -------------------------------------------------------------------------------------------------------- fog

// What is left to see through the haze. Towards the sun the haze takes its light.
float3 AddFog(float3 light, float3 toEye, float2 fog) {
    float distance = length(toEye);
    float amount = fog.x;                                    // linear
    float depth = distance * fogColor.w;
    if (fog.y > 2.5) amount = 1 - exp(-depth);               // exponential
    if (fog.y > 3.5) amount = 1 - exp(-depth * depth);       // and squared
    if (fog.y < 1.5) amount = fog.y > 0.5 ? saturate(fogColor.w) : 0;
    float glow = pow(saturate(dot(-toEye / distance, sunDirection.xyz)), 6) * 0.35;
    float3 haze = lerp(fogColor.rgb, saturate(fogColor.rgb + sunColor.rgb * 0.35), glow);
    return lerp(light, ToLight(haze), amount);
}
