// The surfaces of the example content, and what the engine draws by itself: depth, projected pictures, particles and
// the screen. "example.gfx" beside this file says which functions make up which shader.
//
// After a change delete the compiled functions, *.obj, in the user data's folder Log\Shaders. What does not compile
// is reported with its line in this file.
#include "surfaces.fxh"

// ---------------------------------------------------------------------------------------------------- surfaces

Surface vsSurface(MeshVertex v) { return MakeSurface(v); }

// The same for scenes with lamps that are on.
Surface vsSurfaceLamps(MeshVertex v) {
    Surface o = MakeSurface(v);
    o.lamps = LampLight(o.world, normalize(o.normal));
    return o;
}

// Road, grass, walls, trees.
float4 psDiffuse(Surface p) : COLOR { return Matte(p, SunShare(p.world, normalize(p.normal))); }
float4 psDiffuseNoShadow(Surface p) : COLOR { return Matte(p, CloudShare()); }
float4 psDiffuseStamp(Surface p) : COLOR {
    float4 color = Matte(p, CloudShare());
    clip(color.a - 0.25);
    return color;
}

// Tyres, painted kerbs, plastic.
float4 psSpecular(Surface p) : COLOR { return Glossy(p, normalize(p.normal), MakeGloss(0.02, 0.12)); }
// Car paint under clear lacquer.
float4 psPaint(Surface p) : COLOR { return Glossy(p, normalize(p.normal), MakeGloss(0.1, 1)); }
// Windscreens: what is behind shows through where they do not reflect.
float4 psGlass(Surface p) : COLOR { return Glossy(p, normalize(p.normal), MakeGloss(0.06, 1)); }
// Paint that mirrors what a reflection mapper of the scene has seen, or a cube map.
float4 psReflection(Surface p) : COLOR {
    float3 normal = normalize(p.normal);
    Gloss gloss = MakeGloss(0.1, 1);
    gloss.surroundings = texCUBE(surroundingsMap, reflect(-normalize(p.toEye), normal)).rgb;
    gloss.mirror = 1;
    return Glossy(p, normal, gloss);
}

// Seams, tread, cast metal: the second picture says where it shines, the third how its surface leans.
float4 psBump(Surface p) : COLOR {
    Gloss gloss = MakeGloss(0.03, 0.3);
    gloss.highlight *= tex2D(specularMap, p.uv).rgb;
    return Glossy(p, GetBumpNormal(p, stageValues.z), gloss);
}

// Screens and lamps: as bright as their texture.
float4 psNoLighting(Surface p) : COLOR {
    float4 texel = tex2D(diffuseMap, p.uv) * p.color;
    return float4(AddFog(texel.rgb, p.toEye, p.fog), texel.a * ambientColor.a);
}

// -------------------------------------------------------------------------------------- lines and overlays
// They are drawn when the scene is done, with colours as the screen shows them.

struct Plain {
    float4 position : POSITION;
    float4 color : COLOR0;
    float2 uv : TEXCOORD0;
};
Plain vsPlain(float3 position : POSITION, float4 color : COLOR0, float2 uv : TEXCOORD0) {
    Plain o;
    o.position = mul(float4(position, 1), worldToClip);
    o.color = color;
    o.uv = uv;
    return o;
}
float4 psColors(Plain p) : COLOR { return p.color; }
float4 psPlain(Plain p) : COLOR { return tex2D(diffuseMap, p.uv) * p.color; }

// --------------------------------------------------------------------------- depth, for shadows and other passes

struct Depth {
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
    float2 place : TEXCOORD1;   // in clip space: depth, and the distance from the eye
    float3 normal : TEXCOORD2;
};

Depth vsDepth(MeshVertex v) {
    Depth o;
    float3 position = v.position, normal = v.normal;
    if (skinned) Skin(position, normal, v);
    o.position = mul(float4(position, 1), worldToClip);
    o.uv = v.uv;
    o.normal = mul(normal, (float3x3)modelToWorld);
    o.place = o.position.zw;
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

// ------------------------------------------------------------------------------------------ projected pictures

struct Projected {
    float4 position : POSITION;
    float4 place : TEXCOORD0;   // in the projector's picture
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

// A lamp's pattern, weaker with the distance. c2 is the projector's place turned round, c10 its intensity and reach.
float4 psProject(Projected p) : COLOR {
    clip(p.place.w);
    float4 texel = tex2D(diffuseMap, p.place.xy / p.place.w);
    float3 toLamp = -sunDirection.xyz - p.world;
    float near = saturate(1 - length(toLamp) / max(screenValues.y, 1));
    return texel * screenValues.x * near * saturate(dot(normalize(p.normal), normalize(toLamp)));
}
// A shadow that was drawn from the projector's place.
float4 psShadowProject(Projected p) : COLOR {
    clip(p.place.w);
    float nearest = tex2D(diffuseMap, p.place.xy / p.place.w).r;
    return nearest < p.place.z / p.place.w - 0.002 ? float4(0, 0, 0, 0.5) : float4(0, 0, 0, 0);
}

// --------------------------------------------------------------------------------------------------- particles

struct Particle {
    float4 position : POSITION;
    float4 color : COLOR0;
    float2 uv : TEXCOORD0;
    float3 toEye : TEXCOORD1;
    float2 fog : TEXCOORD2;
    float3 lamps : TEXCOORD3;
};

Particle vsParticle(float3 position : POSITION, float4 color : COLOR0, float2 uv : TEXCOORD0) {
    Particle o;
    o.position = mul(float4(position, 1), worldToClip);
    o.color = float4(ToLight(color.rgb), color.a);
    o.uv = uv;
    o.toEye = eye.xyz - position;
    o.fog = float2(saturate(length(o.toEye) * fogValues.x - fogValues.y + 1), fogValues.w);
    o.lamps = LampGlow(position, 20);
    return o;
}
// Smoke, dust and spray have their full colour by day, and at night what the lamps give them.
float4 psParticle(Particle p) : COLOR {
    float4 texel = tex2D(diffuseMap, p.uv) * p.color;
    float3 daylight = ToLight(sceneAmbient.rgb) * 5;
    texel.rgb *= lerp(1, saturate(daylight + p.lamps * 0.6), sceneAmbient.w);
    return float4(AddFog(texel.rgb, p.toEye, p.fog), texel.a);
}

// ----------------------------------------------------------------------------------------- pictures on the screen

// Vertices that lie on the screen already need no vertex function.
float4 psScreen(float4 color : COLOR0, float2 uv : TEXCOORD0) : COLOR { return tex2D(diffuseMap, uv) * color; }
float4 psScreenMonochrome(float4 color : COLOR0, float2 uv : TEXCOORD0) : COLOR {
    float4 texel = tex2D(diffuseMap, uv) * color;
    return float4(dot(texel.rgb, float3(0.30, 0.59, 0.11)).xxx, texel.a);
}
// A depth map as shades of grey.
float4 psReadDepth(float4 color : COLOR0, float2 uv : TEXCOORD0) : COLOR {
    return float4(tex2D(diffuseMap, uv).rrr, 1) * color;
}
