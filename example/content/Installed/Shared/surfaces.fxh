// How the surfaces of meshes are placed and lit. Each file of surfaces includes this one.
#include "common.fxh"

sampler2D specularMap : register(s1);
samplerCUBE surroundingsMap : register(s1);
sampler2D bumpMap : register(s2);

// ---------------------------------------------------------------------------------------- things in the world

struct MeshVertex {
    float3 position : POSITION;
    float3 normal : NORMAL;
    float4 color : COLOR0;
    float4 bones : BLENDINDICES;
    float4 weights : BLENDWEIGHT;
    float3 tangent : TANGENT;    // along a picture's rows, for bumps
    float3 binormal : BINORMAL;
    float2 uv : TEXCOORD0;
};

struct Surface {
    float4 position : POSITION;
    float4 color : COLOR0;
    float2 uv : TEXCOORD0;
    float3 world : TEXCOORD1;
    float3 normal : TEXCOORD2;
    float3 toEye : TEXCOORD3;
    float3 lamps : TEXCOORD4;    // light of the lamps nearby
    float2 fog : TEXCOORD5;      // linear fog, and the kind of fog
    float3 tangent : TEXCOORD6;
    float3 binormal : TEXCOORD7;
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
    o.color = float4(ToLight(v.color.rgb), v.color.a);
    o.uv = v.uv;
    o.lamps = 0;
    o.fog = float2(saturate(length(o.toEye) * fogValues.x - fogValues.y + 1), fogValues.w);
    o.tangent = mul(v.tangent, (float3x3)modelToWorld);
    o.binormal = mul(v.binormal, (float3x3)modelToWorld);
    // A vertex function that the engine gives values, as it does for tyres and roads, also moves what casts shadows.
    // Then "psDepth" of "example.fx" follows it, which finds depth and distance here. A vertex function that does not
    // use this one has to do the same.
    if (casting) o.world.xy = o.position.zw;
    return o;
}

// ------------------------------------------------------------------------------------------------ light on them

// Of the lamps nearby, for vertex functions.
float3 LampLight(float3 world, float3 normal) {
    float3 light = 0;
    for (int i = 0; i < lampLoop.x; ++i) {
        float3 toLamp = lampPositions[i].xyz - world;
        float distance = length(toLamp);
        float near = saturate(1 - distance / lampPositions[i].w);
        light += ToLight(lampColors[i].rgb) * near * near * saturate(dot(normal, toLamp / distance) * 0.8 + 0.2);
    }
    return light;
}

// Headlights and floodlights that reach the thing. From close by they brighten it, but do not bleach it.
float3 SpotLight(float3 world, float3 normal) {
    float3 light = 0;
    for (int i = 0; i < 8; ++i) {
        if (i >= spotCount.x) break;
        float3 toLamp = spots[i * 4].xyz - world;
        float distance = length(toLamp);
        toLamp /= distance;
        float cone = smoothstep(spots[i * 4].w, spots[i * 4 + 2].w, dot(-toLamp, spots[i * 4 + 2].xyz));
        float near = saturate(1 - distance / spots[i * 4 + 3].w);
        light += ToLight(spots[i * 4 + 1].rgb) * cone * near * near * saturate(dot(normal, toLamp));
    }
    const float most = 0.6;
    return light / sqrt(1 + dot(light, light) / (3 * most * most));
}

// What falls on a surface from everywhere.
float3 FallingLight(Surface p, float3 normal, float sunShare) {
    float facing = saturate(dot(normal, sunDirection.xyz));
    return AmbientLight(normal) + ToLight(sunColor.rgb) * facing * sunShare * 1.7 +
           (p.lamps + SpotLight(p.world, normal)) * MaterialColor();
}

// ---------------------------------------------------------------------------------------------------- surfaces

float4 Matte(Surface p, float sunShare) {
    float4 texel = tex2D(diffuseMap, p.uv) * p.color;
    float3 normal = normalize(p.normal), view = normalize(p.toEye);
    float3 light = texel.rgb * FallingLight(p, normal, sunShare);
    // Every ground shines a little where one looks along it, against the sun most.
    float grazing = pow(1 - saturate(dot(normal, view)), 5);
    light += SkyLight(reflect(-view, normal), 0.2) * grazing * 0.07 * (0.4 + 0.6 * sunShare);
    return float4(AddFog(Expose(light), p.toEye, p.fog), texel.a * ambientColor.a);
}

// Glossy things: how much they reflect when seen from the front, how sharply, and what: the sky, or a picture of the
// surroundings.
struct Gloss {
    float frontal, sharpness, mirror;
    float3 surroundings;
    float3 highlight;
};
Gloss MakeGloss(float frontal, float sharpness) {
    Gloss gloss;
    gloss.frontal = frontal, gloss.sharpness = sharpness, gloss.mirror = 0;
    gloss.surroundings = 0;
    gloss.highlight = ToLight(highlightColor.rgb);
    return gloss;
}

// -1 where a thin thing, such as a rail, is seen from behind. Its normal alone does not tell: that of a round thing may
// look away at the rim.
float SeenSide(Surface p) {
    float3 face = cross(ddx(p.world), ddy(p.world));
    return dot(face, p.normal) * dot(face, p.toEye) < 0 ? -1 : 1;
}

float4 Glossy(Surface p, float3 normal, Gloss gloss) {
    float4 texel = tex2D(diffuseMap, p.uv) * p.color;
    float3 view = normalize(p.toEye);
    float side = SeenSide(p);
    normal *= side, p.normal *= side;
    normal = normalize(normal - view * min(dot(normal, view), 0));
    float sunShare = SunShare(p.world, normalize(p.normal));
    float3 light = texel.rgb * FallingLight(p, normal, sunShare);
    float fresnel = gloss.frontal + (1 - gloss.frontal) * pow(1 - saturate(dot(normal, view)), 5);
    float3 reflected = lerp(SkyLight(reflect(-view, normal), gloss.sharpness), gloss.surroundings, gloss.mirror);
    float3 halfway = normalize(view + sunDirection.xyz);
    float highlight = pow(saturate(dot(normal, halfway)), max(highlightColor.w, 8 + 180 * gloss.sharpness));
    light = light * (1 - fresnel) + reflected * fresnel;
    light += (gloss.highlight + ToLight(sunColor.rgb) * fresnel * 3) * highlight * sunShare;
    float opacity = saturate(texel.a * ambientColor.a + fresnel * (1 - gloss.frontal));
    return float4(AddFog(Expose(light), p.toEye, p.fog), opacity);
}

// How the surface leans where the picture of its bumps says so.
float3 GetBumpNormal(Surface p, float scale) {
    float3 normal = normalize(p.normal);
    float3 bump = tex2D(bumpMap, p.uv).xyz * 2 - 1;
    bump.xy *= scale;
    if (dot(p.tangent, p.tangent) < 0.1) return normal;  // a mesh without directions
    return normalize(normalize(p.tangent) * bump.x + normalize(p.binormal) * bump.y + normal * bump.z);
}
