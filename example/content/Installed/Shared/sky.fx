// The sky with sun, moon and stars, the clouds, how much of the sun they hide, and the rain.
// "sky.gfx" beside this file says which functions make up which shader.
#include "common.fxh"

// Of pixel functions, while sky and clouds are drawn. All colours are amounts of light.
float4 skySun : register(c48);                     // towards the sun; w: 0 where the picture is exposed afterwards
float4 sunDisc : register(c49);                    // w: how strong the glare around it is
float4 skyMoon : register(c50);                    // towards the moon; w: 1 while the clouds' shade is measured
float4 moonDisc : register(c51);                   // w: how bright the stars are
float4 haze : register(c52);                       // w: how thick it is straight up
float4 toStars[3] : register(c53);                 // rows of the turn into the stars' frame; first w: a star's size

// Bright things end softly.
float3 ToneMap(float3 light) {
    float3 excess = max(light - 0.6, 0);
    return light - excess + excess / (1 + excess * 2.5 * skySun.w);
}

// What is left of things behind haze of that thickness, at that height over the horizon.
float Clearness(float thickness, float up) { return exp(-thickness / max(up, 0.0005)); }

// --------------------------------------------------------------------------------------------------------- sky

struct Sky {
    float4 position : POSITION;
    float3 direction : TEXCOORD0;
    float3 light : TEXCOORD1;
};

// The engine brings the light of the air in the normals.
Sky vsSky(float3 direction : POSITION, float3 light : NORMAL) {
    Sky o;
    o.position = mul(float4(direction, 0), worldToClip);
    o.position.z = o.position.w * 0.99;
    o.direction = direction;
    o.light = light;
    return o;
}

// Sun and moon are drawn twice as large as they are, which is how one remembers them.
float3 Sun(float3 direction) {
    float3 apart = direction - skySun.xyz;
    float squared = dot(apart, apart);
    float disc = saturate((0.00010 - squared) * 40000);
    return sunDisc.rgb * (disc + sunDisc.w * 0.00004 / (squared + 0.0004));
}

// A ball that the sun shines on, with dark plains.
float4 Moon(float3 direction) {
    float3 place = (direction - skyMoon.xyz) * 90;
    float squared = dot(place, place);
    float3 normal = place - skyMoon.xyz * sqrt(saturate(1 - squared));
    float plains = 0.8 + 0.2 * sin(place.x * 4 + sin(place.y * 5)) * sin(place.y * 3 + place.z * 4);
    float cover = saturate((1 - squared) * 6);
    float lit = saturate(dot(normal, skySun.xyz) * 5) * plains * cover;
    float halo = (1 - dot(skyMoon.xyz, skySun.xyz)) * 0.012 / (1 + squared * 0.06);
    return float4(moonDisc.rgb * (lit + halo), cover);
}

// One star in every cell of a grid, most of them too faint to see.
float3 Stars(float3 direction) {
    float3 place = 70 * float3(dot(toStars[0].xyz, direction), dot(toStars[1].xyz, direction),
                               dot(toStars[2].xyz, direction));
    float3 chance = frac(floor(place) * float3(0.1031, 0.1030, 0.0973));
    chance += dot(chance, chance.yxz + 33.33);
    chance = frac((chance.xxy + chance.yxx) * chance.zyx);
    float3 apart = frac(place) - 0.25 - chance * 0.5;
    float spot = saturate(1 - dot(apart, apart) * 50 / max(toStars[0].w, 0.01));
    float brightness = pow(frac(chance.x * 37 + chance.y * 91), 9);
    return lerp(float3(1, 0.85, 0.7), float3(0.75, 0.85, 1), chance.z) * spot * spot * brightness * moonDisc.w;
}

float4 FinishSky(float3 light, float3 direction) {
    float3 clear = ToneMap(light + Sun(direction) * saturate(skySun.y * 30 + 1));
    return float4(lerp(haze.rgb, clear, Clearness(haze.w, direction.y)), 1);
}
float4 psSky(Sky p) : COLOR { return FinishSky(p.light, normalize(p.direction)); }
float4 psSkyNight(Sky p) : COLOR {
    float3 direction = normalize(p.direction);
    float4 moon = Moon(direction);
    return FinishSky(p.light + moon.rgb + Stars(direction) * (1 - moon.a), direction);
}

// ------------------------------------------------------------------------------------------------------ clouds
// A layer is one square of many kilometres. Its first picture says how bright the cloud is from below and how much it
// covers; the second (the one with "_b") how its thickness falls along x and z, and how much of the sun it stops.

sampler2D cloudSlopeMap : register(s1);

struct Cloud {
    float4 position : POSITION;
    float4 uv : TEXCOORD0;                         // in the square, and in its pictures
    float3 fromEye : TEXCOORD1;
};

Cloud vsCloud(float3 position : POSITION, float2 uv : TEXCOORD0) {
    Cloud o;
    o.position = mul(float4(position, 1), worldToClip);
    o.uv = float4(uv, uv * 2.6);
    o.fromEye = mul(float4(position, 1), modelToWorld).xyz - eye.xyz;
    return o;
}

float4 psCloud(Cloud p) : COLOR {
    float4 cloud = tex2D(diffuseMap, p.uv.zw);
    float3 slope = tex2D(cloudSlopeMap, p.uv.zw).xyz;
    float2 inside = saturate((0.5 - abs(p.uv.xy - 0.5)) * 10);  // neighbours overlap by a fifth
    float cover = cloud.a * inside.x * inside.y;

    // The engine gives clouds a quarter of the scene's light, and half of it for a picture that is exposed afterwards.
    float full = lerp(2.1, 4, skySun.w);
    float3 direction = normalize(p.fromEye);
    float towards = saturate(dot(direction, sunDirection.xyz));
    towards *= towards, towards *= towards;
    float facing = saturate(0.35 + dot(slope.xy * 2 - 1, sunDirection.xz) * 1.3);
    float sunlit = cloud.g * (cloud.g * (0.45 + towards) + facing * 0.8);
    float3 light = (ToLight(ambientColor.rgb * full) * 1.25 + haze.rgb * 0.3) * (0.3 + 0.7 * cloud.rgb) +
                   ToLight(sunColor.rgb * full) * sunlit;
    // In fog and heavy rain they vanish where the hills before them do, or these would stand out as a pale band.
    float thickness = 0.035 + min(haze.w, 0.6) * 0.08 + max(fogColor.w - 0.0005, 0) * 60;
    float clear = Clearness(thickness, abs(direction.y));  // downwards in reflections
    light = lerp(haze.rgb, ToneMap(light), clear);
    return skyMoon.w > 0.5 ? float4(0, 0, 0, cover * slope.z) : float4(light, cover * saturate(clear * 3));
}

// --------------------------------------------------------------------------------------------- clouds over the sun

float4 mapSize : register(c9);                     // 1 / width, 1 / height and half of both, of the occlusion picture
float4 diffusion : register(c10);                  // how strongly clouds count; the least and the most diffusion
int4 columns : register(i0);
int4 rows : register(i1);

struct Drop {
    float4 position : POSITION;
    float4 color : COLOR0;
    float2 uv : TEXCOORD0;
};

// Other things before the sun, dark where they are thick, on white.
Drop vsCloudCover(float3 position : POSITION, float4 color : COLOR0, float2 uv : TEXCOORD0) {
    Drop o;
    o.position = mul(float4(position, 1), worldToClip);
    o.color = color;
    o.uv = uv;
    return o;
}
float4 psCloudCover(Drop p) : COLOR {
    float cover = tex2D(diffuseMap, p.uv).a * p.color.a;
    return float4((1 - cover).xxx, cover);
}
// One number for the whole picture, the middle counting most: the sun's share, and how soft its shadows are.
float4 psSunIntensity(float2 uv : TEXCOORD0) : COLOR {
    float sum = 0, weights = 0;
    for (int y = 0; y < rows.x; y += 4)
        for (int x = 0; x < columns.x; x += 4) {
            float2 place = (float2(x, y) + 2) * mapSize.xy;
            float weight = saturate(1 - length(place - 0.5) * 2);
            sum += tex2Dlod(diffuseMap, float4(place, 0, 0)).r * weight;
            weights += weight;
        }
    float share = saturate(1 - (1 - sum / max(weights, 0.001)) * diffusion.x);
    return float4(share, lerp(diffusion.z, diffusion.y, share), 0, 1);
}

// -------------------------------------------------------------------------------------------------------- rain
// Every layer draws the same drops, in a box that goes with the camera: a drop that leaves it comes in on the other
// side.

float4 boxCorner : register(c8);                   // where the drops are in the box; w: its side
float4 dropColor : register(c10);
float4 camera : register(c11);
float4 dropSize : register(c12);                   // x: of the layer's drops
float4 boxCentre : register(c14);                  // from the camera
float4 streak : register(c15);                     // the drop's way while the picture is taken
float4 dryPlanes[168] : register(c84);             // six for each zone where it does not rain
int4 dryZones : register(i3);

bool IsDry(float3 world) {
    bool dry = false;
    for (int i = 0; i < dryZones.x; ++i) {
        bool inside = true;
        for (int n = 0; n < 6; ++n) inside = inside && dot(dryPlanes[i * 6 + n], float4(world, 1)) < 0;
        dry = dry || inside;
    }
    return dry;
}

struct RainDrop {
    float4 position : POSITION;
    float4 color : COLOR0;
    float2 uv : TEXCOORD0;
    float3 lamps : TEXCOORD1;
};

RainDrop vsRain(float3 position : POSITION, float4 color : COLOR0, float2 corner : TEXCOORD0) {
    float side = max(boxCorner.w, 1);
    float3 place = position * side - boxCorner.xyz;
    place = place - floor(place / side) * side - side / 2 + boxCentre.xyz;
    float distance = length(place);
    // Near drops would cover half the picture, and far ones must not fall between the pixels.
    float width = IsDry(camera.xyz + place) || distance < 1.5 ? 0 : sqrt(dropSize.x * distance) * 0.028;
    float3 across = normalize(cross(streak.xyz, place));
    float3 world = camera.xyz + place + streak.xyz * (corner.x - 0.5) * 0.6 + across * width * (corner.y - 0.5);
    RainDrop o;
    o.position = mul(float4(world, 1), worldToClip);
    o.color = color * dropColor * float4(1, 1, 1, 26);
    o.uv = corner;
    o.lamps = LampGlow(camera.xyz, 3);
    return o;
}
// Drops show the light of the horizon, and of the lamps at night.
float4 psRain(RainDrop p) : COLOR {
    float3 light = max(ToLight(fogColor.rgb) * 1.6 + p.lamps * 0.15, 0.02);
    return tex2D(diffuseMap, p.uv) * p.color * float4(light, 1);
}
