// Tyres that give way: they lie flat on the ground, and nearby ones take the shape that the tyre model computes.
// "tyre.gfx" beside this file names the shader.
#include "surfaces.fxh"

float4 ground : register(c88);          // in the wheel's frame: the plane under it
float4 tyreSizes : register(c89);       // x: 1 with the tyre model's shape, y inner radius, z largest radius of the mesh
float4 deflections[146] : register(c94);

// Samples 2n - 1 and 2n share a number, 14 bits each. The higher one reaches into the number's exponent.
float GetSample(float n) {
    float index = floor((n + 1) / 2);
    float4 four = deflections[(int)(index / 4)];
    float part = index - floor(index / 4) * 4;
    float value = part < 0.5 ? four.x : part < 1.5 ? four.y : part < 2.5 ? four.z : four.w;
    float exponent = floor(log2(value) + 0.0000001);
    float fraction = (value * exp2(-exponent) - 1) * 512;
    float high = (exponent - 1) * 512 + floor(fraction), low = frac(fraction) * 16384;
    return index * 2 == n + 1 ? high : low;
}

// The colour of a vertex is the number of its sample, not a colour.
Surface vsTyre(MeshVertex v) {
    float4 tag = floor(v.color * 255 + 0.5);
    float heat = 0;
    if (tyreSizes.x > 0.5 && tag.a > 0.5) {
        float packed = floor(GetSample(tag.g * 128 + tag.r + tag.a - 1) + 0.5);
        heat = floor(packed / 512) / 31;
        float depth = (floor(packed / 32) - floor(packed / 512) * 16) * 0.001;  // m worn off
        float radius = max(length(v.position.yz), 0.01);
        v.position.yz *= 1 - depth / radius;
    }
    // The sidewalls bulge over the ground by about as much as the tyre is pressed in.
    float pressed = clamp(ground.w + tyreSizes.z, 0, 0.03), reach = max(length(v.position.yz), 0.01);
    float up = saturate((reach - tyreSizes.y) / max(tyreSizes.z - tyreSizes.y, 0.01));
    float down = saturate(-dot(ground.xyz, v.position) / reach * 4 - 3);
    v.position.x += sign(v.position.x) * 1.5 * pressed * down * down * 4 * up * (1 - up);
    float below = ground.w - dot(ground.xyz, v.position);
    if (below > 0) v.position += ground.xyz * below;
    v.color = 1;
    Surface o = MakeSurface(v);
    o.color.a = 1 - heat;
    return o;
}

// The hottest rubber is scrubbed smooth and dark.
float4 psTyre(Surface p) : COLOR {
    float heat = 1 - p.color.a;
    p.color = float4(lerp(1, 0.6, heat).xxx, 1);
    Gloss gloss = MakeGloss(0.02, 0.12 + 0.2 * heat);
    gloss.highlight *= tex2D(specularMap, p.uv).rgb;
    return Glossy(p, GetBumpNormal(p, 1 - heat), gloss);
}
