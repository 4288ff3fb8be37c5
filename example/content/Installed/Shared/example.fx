// The shaders of the example content. "example.gfx" beside this file says which functions make up which shader.
//
// The engine fills the registers below; a function gets only what its shader asks for with SHADERCONSTANTS. A
// matrix takes four registers, one for each of its rows: mul(point, matrix) moves a point.
//
// After a change delete the compiled functions, *.obj, in the user data's folder Log\Shaders. What does not compile
// is reported with its line in this file.

// ------------------------------------------------------------------------------------------------ registers

// Of vertex functions
row_major float4x4 worldToClip : register(c0);     // model to clip space for things that move
row_major float4x4 modelToWorld : register(c4);
float4 eye : register(c8);                         // where the camera is
float4 fogValues : register(c9);                   // for linear fog: 1 / depth, end / depth; w: the kind of fog
float4 casterValues : register(c10);
row_major float4x4 passMatrix : register(c40);     // of depth passes and projected textures
float4 lampPositions[20] : register(c44);          // and how far they reach
float4 lampColors[20] : register(c64);
row_major float4x4 bones[40] : register(c84);
bool skinned : register(b0);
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
float4 shadowFade : register(c11);                 // z, w: where the shadows end
row_major float4x4 shadowMatrices[4] : register(c12);
float4 spotCount : register(c64);
float4 spots[32] : register(c83);                  // four for each spot light
bool shadowsOn : register(b3);

sampler2D diffuseMap : register(s0);
samplerCUBE surroundingsMap : register(s1);
sampler2D shadowMap0 : register(s8);
sampler2D shadowMap1 : register(s9);
sampler2D shadowMap2 : register(s10);
sampler2D shadowMap3 : register(s11);

// ---------------------------------------------------------------------------------------- things in the world

struct MeshVertex {
    float3 position : POSITION;
    float3 normal : NORMAL;
    float4 color : COLOR0;
    float4 bones : BLENDINDICES;
    float4 weights : BLENDWEIGHT;
    float2 uv : TEXCOORD0;
};

struct Surface {
    float4 position : POSITION;
    float4 color : COLOR0;
    float2 uv : TEXCOORD0;
    float3 world : TEXCOORD1;
    float3 normal : TEXCOORD2;
    float3 toEye : TEXCOORD3;
    float3 lamps : TEXCOORD4;   // light of the lamps nearby
    float2 fog : TEXCOORD5;     // linear fog, and the kind of fog
};

// Bends a driver's arms, a flag: each vertex follows up to three bones, and the last one with the rest.
void Skin(inout float3 position, inout float3 normal, MeshVertex v) {
    float rest = 1 - v.weights.x - v.weights.y - v.weights.z;
    float4 p = float4(position, 1);
    float3 n = normal;
    position = mul(p, bones[(int)v.bones.x]).xyz * v.weights.x + mul(p, bones[(int)v.bones.y]).xyz * v.weights.y +
               mul(p, bones[(int)v.bones.z]).xyz * v.weights.z + mul(p, bones[(int)v.bones.w]).xyz * rest;
    normal = mul(n, (float3x3)bones[(int)v.bones.x]);
}

Surface MakeSurface(MeshVertex v) {
    Surface o;
    float3 position = v.position, normal = v.normal;
    if (skinned) Skin(position, normal, v);
    o.position = mul(float4(position, 1), worldToClip);
    o.world = mul(float4(position, 1), modelToWorld).xyz;
    o.normal = mul(normal, (float3x3)modelToWorld);
    o.toEye = eye.xyz - o.world;
    o.color = v.color;
    o.uv = v.uv;
    o.lamps = 0;
    o.fog = float2(saturate(length(o.toEye) * fogValues.x - fogValues.y + 1), fogValues.w);
    return o;
}

Surface vsSurface(MeshVertex v) { return MakeSurface(v); }

// The same for scenes with lamps that are on.
Surface vsSurfaceLamps(MeshVertex v) {
    Surface o = MakeSurface(v);
    float3 normal = normalize(o.normal);
    for (int i = 0; i < lampLoop.x; ++i) {
        float3 toLamp = lampPositions[i].xyz - o.world;
        float distance = length(toLamp);
        float near = saturate(1 - distance / lampPositions[i].w);
        o.lamps += lampColors[i].rgb * near * near * saturate(dot(normal, toLamp / distance) * 0.8 + 0.2);
    }
    return o;
}

// ------------------------------------------------------------------------------------------------------ light

// Colours are squared before light is added up and rooted afterwards: eyes see about so, and shadows keep their
// detail.
float3 ToLight(float3 color) { return color * color; }
float3 ToColor(float3 light) {
    light *= (1 + light * 0.12) / (1 + light * 0.42);  // bright things end softly
    return sqrt(light * 1.25);
}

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

// Light from the whole sky above and from the ground below.
float3 AmbientLight(float3 normal) {
    float3 sky = float3(0.98, 1.08, 1.24), ground = float3(0.60, 0.56, 0.50);
    return ToLight(ambientColor.rgb) * lerp(ground, sky, normal.y * 0.5 + 0.5);
}

// Part of a shadow map's texels around the place that lets the sun through.
float SampleShadow(sampler2D map, float3 place) {
    float lit = 0;
    float step = max(shadowFilter.x, 0.0002) * 1.4;
    for (int y = -1; y <= 1; ++y)
        for (int x = -1; x <= 1; ++x)
            lit += tex2Dlod(map, float4(place.xy + float2(x, y) * step, 0, 0)).r >= place.z - 0.0009 ? 1.0 : 0.0;
    return lit / 9;
}
bool IsInside(float3 place) { return all(abs(place.xy - 0.5) < 0.49) && place.z < 1; }

// 1 in the sun, 0 in the shade. The nearer a shadow map, the finer it is.
float SunShare(float3 world, float3 normal) {
    if (!shadowsOn) return 1;
    // From a little above the surface, so that it does not shade itself.
    float4 place = float4(world + normal * (0.02 + 0.06 * (1 - saturate(dot(normal, sunDirection.xyz)))), 1);
    float3 p = mul(place, shadowMatrices[0]).xyz;
    if (shadowMatrices[0][3].w > 0.5 && IsInside(p)) return SampleShadow(shadowMap0, p);
    p = mul(place, shadowMatrices[1]).xyz;
    if (shadowMatrices[1][3].w > 0.5 && IsInside(p)) return SampleShadow(shadowMap1, p);
    p = mul(place, shadowMatrices[2]).xyz;
    if (shadowMatrices[2][3].w > 0.5 && IsInside(p)) return SampleShadow(shadowMap2, p);
    p = mul(place, shadowMatrices[3]).xyz;
    if (shadowMatrices[3][3].w > 0.5 && IsInside(p)) return SampleShadow(shadowMap3, p);
    return 1;
}

// Headlights and floodlights that reach the thing.
float3 SpotLight(float3 world, float3 normal) {
    float3 light = 0;
    for (int i = 0; i < 8; ++i) {
        if (i >= spotCount.x) break;
        float3 toLamp = spots[i * 4].xyz - world;
        float distance = length(toLamp);
        toLamp /= distance;
        float cone = smoothstep(spots[i * 4].w, spots[i * 4 + 2].w, dot(-toLamp, spots[i * 4 + 2].xyz));
        float near = saturate(1 - distance / spots[i * 4 + 3].w);
        light += spots[i * 4 + 1].rgb * cone * near * near * saturate(dot(normal, toLamp));
    }
    return light;
}

float3 AddFog(float3 color, Surface p) {
    float distance = length(p.toEye);
    float amount = p.fog.x;                                    // linear
    float depth = distance * fogColor.w;
    if (p.fog.y > 2.5) amount = 1 - exp(-depth);               // exponential
    if (p.fog.y > 3.5) amount = 1 - exp(-depth * depth);       // and squared
    if (p.fog.y < 1.5) amount = p.fog.y > 0.5 ? saturate(fogColor.w) : 0;
    // Towards the sun the haze takes its light.
    float glow = pow(saturate(dot(-p.toEye / distance, sunDirection.xyz)), 6) * 0.35;
    return lerp(color, lerp(fogColor.rgb, saturate(fogColor.rgb + sunColor.rgb * 0.35), glow), amount);
}

// What falls on a surface from everywhere, without its highlights.
float3 FallingLight(Surface p, float3 normal, float sunShare) {
    float facing = saturate(dot(normal, sunDirection.xyz));
    return AmbientLight(normal) + ToLight(sunColor.rgb) * facing * sunShare * 1.7 + p.lamps +
           SpotLight(p.world, normal);
}

// ---------------------------------------------------------------------------------------------------- surfaces

float4 Matte(Surface p, float sunShare) {
    float4 texel = tex2D(diffuseMap, p.uv) * p.color;
    float3 normal = normalize(p.normal), view = normalize(p.toEye);
    float3 light = ToLight(texel.rgb) * FallingLight(p, normal, sunShare);
    // Every ground shines a little where one looks along it, against the sun most.
    float grazing = pow(1 - saturate(dot(normal, view)), 5);
    light += SkyLight(reflect(-view, normal), 0.2) * grazing * 0.07 * (0.4 + 0.6 * sunShare);
    return float4(AddFog(ToColor(light), p), texel.a * ambientColor.a);
}

// Road, grass, walls, trees.
float4 psDiffuse(Surface p) : COLOR { return Matte(p, SunShare(p.world, normalize(p.normal))); }
float4 psDiffuseNoShadow(Surface p) : COLOR { return Matte(p, 1); }

// Glossy things, by how much they reflect when seen from the front.
float4 Glossy(Surface p, float frontal, float sharpness, float3 surroundings, float mirror) {
    float4 texel = tex2D(diffuseMap, p.uv) * p.color;
    float3 normal = normalize(p.normal), view = normalize(p.toEye);
    float sunShare = SunShare(p.world, normalize(p.normal));
    float3 light = ToLight(texel.rgb) * FallingLight(p, normal, sunShare);
    float fresnel = frontal + (1 - frontal) * pow(1 - saturate(dot(normal, view)), 5);
    float3 reflected = reflect(-view, normal);
    float3 sky = lerp(SkyLight(reflected, sharpness), surroundings, mirror);
    float3 halfway = normalize(view + sunDirection.xyz);
    float highlight = pow(saturate(dot(normal, halfway)), max(highlightColor.w, 8 + 180 * sharpness));
    light = light * (1 - fresnel) + sky * fresnel;
    light += (ToLight(highlightColor.rgb) + ToLight(sunColor.rgb) * fresnel * 3) * highlight * sunShare;
    return float4(AddFog(ToColor(light), p), saturate(texel.a * ambientColor.a + fresnel * (1 - frontal)));
}

// Tyres, painted kerbs, plastic.
float4 psSpecular(Surface p) : COLOR { return Glossy(p, 0.02, 0.12, 0, 0); }
// Car paint under clear lacquer.
float4 psPaint(Surface p) : COLOR { return Glossy(p, 0.1, 1, 0, 0); }
// Windscreens: what is behind shows through where they do not reflect.
float4 psGlass(Surface p) : COLOR { return Glossy(p, 0.06, 1, 0, 0); }
// Paint that mirrors what a reflection mapper of the scene has seen.
float4 psReflection(Surface p) : COLOR {
    float3 around = reflect(-normalize(p.toEye), normalize(p.normal));
    return Glossy(p, 0.1, 1, ToLight(texCUBE(surroundingsMap, around).rgb), 1);
}

// Screens, lamps, the sky: as bright as their texture.
float4 psNoLighting(Surface p) : COLOR {
    float4 texel = tex2D(diffuseMap, p.uv) * p.color;
    return float4(AddFog(texel.rgb, p), texel.a * ambientColor.a);
}
float4 psColors(Surface p) : COLOR { return p.color; }
float4 psPlain(Surface p) : COLOR { return tex2D(diffuseMap, p.uv) * p.color; }

// --------------------------------------------------------------------------- depth, for shadows and other passes

struct Depth {
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
    float3 place : TEXCOORD1;   // in clip space, and the distance from the eye
    float3 normal : TEXCOORD2;
};

Depth vsDepth(MeshVertex v) {
    Depth o;
    float3 position = v.position, normal = v.normal;
    if (skinned) Skin(position, normal, v);
    o.position = mul(float4(position, 1), worldToClip);
    o.uv = v.uv;
    o.normal = mul(normal, (float3x3)modelToWorld);
    float3 world = mul(float4(position, 1), modelToWorld).xyz;
    o.place = float3(o.position.z, o.position.w, length(eye.xyz - world));
    return o;
}

float4 psDepth(Depth p) : COLOR { return p.place.x / p.place.y; }
float4 psDepthStamp(Depth p) : COLOR {
    clip(tex2D(diffuseMap, p.uv).a - 0.25);
    return p.place.x / p.place.y;
}
float4 psDepthDistance(Depth p) : COLOR {
    clip(tex2D(diffuseMap, p.uv).a - 0.25);
    return p.place.y;
}
float4 psDepthDistanceSolid(Depth p) : COLOR { return p.place.y; }
float4 psDepthAlpha(Depth p) : COLOR { return tex2D(diffuseMap, p.uv).a; }
float4 psEncodedPositionNormal(Depth p) : COLOR {
    return float4(normalize(p.normal) * 0.5 + 0.5, p.place.x / p.place.y);
}

// ------------------------------------------------------------------------------------------ projected textures

struct Projected {
    float4 position : POSITION;
    float4 place : TEXCOORD0;   // in the projector's clip space
    float3 normal : TEXCOORD1;
    float3 world : TEXCOORD2;
};

Projected vsProjected(MeshVertex v) {
    Projected o;
    float3 position = v.position, normal = v.normal;
    if (skinned) Skin(position, normal, v);
    o.position = mul(float4(position, 1), worldToClip);
    float4 world = mul(float4(position, 1), modelToWorld);
    o.place = mul(world, passMatrix);
    o.normal = mul(normal, (float3x3)modelToWorld);
    o.world = world.xyz;
    return o;
}

float2 ProjectedPlace(Projected p) { return p.place.xy / p.place.w * float2(0.5, -0.5) + 0.5; }

// A lamp's pattern, weaker with the distance; c10.x is the projector's intensity, c10.y its reach.
float4 psProject(Projected p) : COLOR {
    clip(p.place.w);
    float4 texel = tex2D(diffuseMap, ProjectedPlace(p));
    float3 toLamp = -sunDirection.xyz - p.world;
    float near = saturate(1 - length(toLamp) / max(screenValues.y, 1));
    return texel * screenValues.x * near * saturate(dot(normalize(p.normal), normalize(toLamp)));
}
// A shadow that was drawn from the projector's place.
float4 psShadowProject(Projected p) : COLOR {
    clip(p.place.w);
    float nearest = tex2D(diffuseMap, ProjectedPlace(p)).r;
    return nearest < p.place.z / p.place.w - 0.002 ? float4(0, 0, 0, 0.5) : float4(0, 0, 0, 0);
}

// --------------------------------------------------------------------------------------------------- particles

struct Particle {
    float4 position : POSITION;
    float4 color : COLOR0;
    float2 uv : TEXCOORD0;
    float3 world : TEXCOORD1;
    float3 toEye : TEXCOORD3;
    float2 fog : TEXCOORD5;
};

Particle vsParticle(float3 position : POSITION, float4 color : COLOR0, float2 uv : TEXCOORD0) {
    Particle o;
    o.position = mul(float4(position, 1), worldToClip);
    o.color = color;
    o.uv = uv;
    o.world = position;
    o.toEye = eye.xyz - position;
    o.fog = float2(0, fogValues.w);
    return o;
}
// Smoke and dust take the light of the sky, and the sun's where it shines through them.
float4 psParticle(Particle p) : COLOR {
    float4 texel = tex2D(diffuseMap, p.uv) * p.color;
    float distance = length(p.toEye);
    float fog = 1 - exp(-distance * fogColor.w);
    return float4(lerp(texel.rgb, fogColor.rgb, fog), texel.a);
}

// ------------------------------------------------------------------------------------------ pictures on the screen

// Vertices that lie on the screen already need no vertex function.
float4 psScreen(float4 color : COLOR0, float2 uv : TEXCOORD0) : COLOR { return tex2D(diffuseMap, uv) * color; }
float4 psScreenMonochrome(float4 color : COLOR0, float2 uv : TEXCOORD0) : COLOR {
    float4 texel = tex2D(diffuseMap, uv) * color;
    return float4(dot(texel.rgb, float3(0.30, 0.59, 0.11)).xxx, texel.a);
}
// A depth map as shades of grey; c4.y and c4.z are its nearest and farthest distance.
float4 psReadDepth(float4 color : COLOR0, float2 uv : TEXCOORD0) : COLOR {
    return float4(tex2D(diffuseMap, uv).rrr, 1) * color;
}
