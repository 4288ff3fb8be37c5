// What the weather changes: the road under rubber and rain.
// "weather.gfx" beside this file says which functions make up which shader.
#include "surfaces.fxh"

// -------------------------------------------------------------------------------------------------------- road
// The engine writes the road's state into the colours of its vertices: red falls with the rubber of the racing line,
// green with the loose rubber beside it, blue and then the opacity with the water.

float4 mirageValues : register(c11);               // of vertex functions: where the mirage begins, how fast it grows
float4 wetColor : register(c7);                    // of pixel functions
sampler2D secondMap : register(s1);
sampler2D reflectedMap : register(s6);             // what stands around, upside down

struct Road {
    float4 position : POSITION;
    float4 state : COLOR0;
    float3 lamps : COLOR1;
    float3 uv : TEXCOORD0;                         // z: mirage
    float3 world : TEXCOORD1;
    float3 normal : TEXCOORD2;
    float3 toEye : TEXCOORD3;
    float4 mirror : TEXCOORD4;
    float4 fog : TEXCOORD5;                        // z, w: the place in the second picture
    float3 tangent : TEXCOORD6;
    float3 binormal : TEXCOORD7;
};

Road MakeRoad(MeshVertex v, float2 secondUv) {
    Surface p = MakeSurface(v);
    Road o;
    o.position = p.position;
    o.state = v.color;
    o.lamps = 0;
    o.uv = float3(v.uv, saturate((length(p.toEye) + mirageValues.x) * mirageValues.y));
    o.world = p.world, o.normal = p.normal, o.toEye = p.toEye, o.fog = float4(p.fog, secondUv);
    o.mirror = mul(float4(p.world, 1), textureMatrix);
    o.tangent = p.tangent, o.binormal = p.binormal;
    return o;
}
Road vsRoad(MeshVertex v, float2 secondUv : TEXCOORD1) { return MakeRoad(v, secondUv); }
Road vsRoadLamps(MeshVertex v, float2 secondUv : TEXCOORD1) {
    Road o = MakeRoad(v, secondUv);
    o.lamps = LampLight(o.world, normalize(o.normal));
    return o;
}

Surface GetSurface(Road r) {
    Surface p;
    p.position = r.position, p.color = 1, p.uv = r.uv.xy, p.world = r.world, p.normal = r.normal;
    p.toEye = r.toEye, p.lamps = r.lamps, p.fog = r.fog.xy, p.tangent = r.tangent, p.binormal = r.binormal;
    return p;
}

float4 LightRoad(Road r, float4 texel, float rubber) {
    Surface p = GetSurface(r);
    float loose = 1 - r.state.g, water = 1 - (r.state.b + r.state.a) / 2;
    float damp = saturate(water * 2), flooded = saturate(water * 2 - 1);
    float3 albedo = texel.rgb * lerp(1, 0.55, rubber) * lerp(1, 1.15, loose);
    albedo = lerp(albedo, albedo * (0.35 + 0.4 * wetColor.rgb), damp);

    float3 up = normalize(p.normal), view = normalize(p.toEye);
    float3 normal = normalize(lerp(GetBumpNormal(p, min(stageValues.z, 2)), up, flooded));
    float sunShare = SunShare(p.world, up);
    float3 light = albedo * FallingLight(p, normal, sunShare);

    // Water lies flat and reflects; far ahead, hot air over a dry road does the same.
    float grazing = pow(1 - saturate(dot(normal, view)), 5);
    float shine = lerp(0.07 * grazing, 0.03 + 0.97 * grazing, damp * 0.3 + flooded * 0.7);
    shine = max(shine, r.uv.z * grazing * (1 - damp));
    float3 reflected = SkyLight(reflect(-view, normal), 0.2 + flooded);
    float3 seen = tex2D(reflectedMap, (r.mirror.xy / r.mirror.w) + normal.xz * 0.02).rgb;
    reflected = lerp(reflected, seen, saturate(stageValues.y * 2) * flooded);
    float highlight = pow(saturate(dot(normal, normalize(view + sunDirection.xyz))), 40 + 400 * flooded);
    light = lerp(light, reflected, shine) + ToLight(sunColor.rgb) * highlight * shine * 3 * sunShare;
    return float4(AddFog(Expose(light), p.toEye, p.fog), texel.a * ambientColor.a);
}

float4 psRoad(Road r) : COLOR { return LightRoad(r, tex2D(diffuseMap, r.uv.xy), 0); }
// With a second picture laid over the first, for stains and joints; and with the racing line.
float4 psRoadDetail(Road r) : COLOR {
    return LightRoad(r, tex2D(diffuseMap, r.uv.xy) * tex2D(secondMap, r.fog.zw), 0);
}
float4 psRoadGroove(Road r) : COLOR {
    return LightRoad(r, tex2D(diffuseMap, r.uv.xy) * tex2D(secondMap, r.fog.zw), 1 - r.state.r);
}
// Puddles and varnish: only what they reflect is seen.
float4 psFilm(Road r) : COLOR {
    float3 normal = normalize(r.normal), view = normalize(r.toEye);
    float fresnel = 0.04 + 0.96 * pow(1 - saturate(dot(normal, view)), 5);
    float3 light = SkyLight(reflect(-view, normal), 1) * tex2D(specularMap, r.uv.xy).rgb;
    return float4(AddFog(Expose(light), r.toEye, r.fog.xy), fresnel * tex2D(diffuseMap, r.uv.xy).a * ambientColor.a);
}
