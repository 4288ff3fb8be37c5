// What becomes of the finished picture, with UseHDRProcess and UsePostFX in Config.ini: its brightness is measured,
// the eye adapts to it, bright things glow, and edges are smoothed. "picture.gfx" beside this file names the shaders.
//
// HDRenderTarget0 holds the logarithm of the luminance; HDRenderTarget1 the same, smaller, and beside it what glows.
// LumHistogram0 has a column for each frame: the logarithm of its luminance and how long the frame lasted.

float4 tone : register(c0);        // black point, 1 / white point squared, black point, 1 / gamma
float4 bloom : register(c1);       // y white point squared, z threshold, w offset
float4 texel : register(c9);       // 1 / width, 1 / height of the picture that is read, and two values of the step
float4 stepValues : register(c10);     // width and height again; or column, 1 / width, seconds to adapt, middle grey
bool oneFrame : register(b2);      // the luminance goes into the frame's column
bool glows : register(b4);
bool keepsWhite : register(b5);    // these two choose the curve: both for a straight one, neither for film's
bool plainCurve : register(b6);
bool lightStored : register(b8);   // the scene's picture holds light, not colours
int4 loopX : register(i0);
int4 loopY : register(i1);

sampler2D source : register(s0);
sampler2D adapted : register(s1);
sampler2D glow : register(s2);

static const float3 brightness = float3(0.2126, 0.7152, 0.0722);

float3 GetLight(float2 uv) {
    float3 light = max(tex2D(source, uv).rgb, 0);
    return lightStored ? light : pow(light, 2.2);
}

float4 psLuminance(float2 uv : TEXCOORD0) : COLOR { return log(dot(GetLight(uv), brightness) + 0.0001); }

// A pixel takes in all that it covers of the larger picture.
float4 psBrightPass(float2 uv : TEXCOORD0) : COLOR {
    float sum = 0, bright = 0;
    float2 corner = uv - 0.5 * texel.xy * float2(loopX.x - 1, loopY.x - 1);
    for (int y = 0; y < loopY.x; ++y)
        for (int x = 0; x < loopX.x; ++x) {
            float luminance = tex2Dlod(source, float4(corner + texel.xy * float2(x, y), 0, 0)).r;
            float over = max(exp(luminance) - bloom.z, 0);
            sum += luminance;
            bright += over * (1 + over / max(bloom.y, 0.01)) / (bloom.w + 1 + over);
        }
    float count = loopX.x * loopY.x;
    return float4(sum / count, bright / count, 0, 0);
}

float4 psDownSample(float2 uv : TEXCOORD0) : COLOR {
    float sum = 0;
    if (oneFrame) uv = 0.5;
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 4; ++x) sum += tex2Dlod(source, float4(uv + texel.xy * (float2(x, y) - 1.5), 0, 0)).r;
    return float4(sum / 16, oneFrame ? texel.z : 0, 0, 0);
}

// How much the light is raised or lowered, from the frames that the eye still remembers.
float4 psAverageLuminance(float2 uv : TEXCOORD0) : COLOR {
    float sum = 0, time = 0;
    for (int i = 0; i < loopX.x; ++i) {
        float2 frame = tex2Dlod(source, float4(frac((stepValues.x - i + 0.5) * stepValues.y), 0.5, 0, 0)).rg;
        if (frame.g > 0) sum += frame.r * frame.g, time += frame.g;
    }
    float luminance = time > 0 ? exp(sum / time) : 0.18;
    return 0.18 * stepValues.w / max(luminance, tone.z + 0.01);
}

// The glow spreads sideways, then up and down.
float4 Blur(float2 uv, float2 direction, float4 channel) {
    float sum = 0, weights = 0;
    for (int i = -8; i <= 8; ++i) {
        float weight = exp(-0.04 * i * i);
        sum += dot(tex2Dlod(source, float4(uv + direction * i, 0, 0)), channel) * weight;
        weights += weight;
    }
    return sum / weights;
}
float4 psBlurAcross(float2 uv : TEXCOORD0) : COLOR { return Blur(uv, float2(stepValues.x, 0), float4(0, 1, 0, 0)); }
float4 psBlurDown(float2 uv : TEXCOORD0) : COLOR { return Blur(uv, float2(0, stepValues.y), float4(1, 0, 0, 0)); }

float4 Develop(float3 light) {
    light = max(light * tex2Dlod(adapted, 0.5).r - tone.x, 0);
    if (plainCurve)
        light = keepsWhite ? light : light / (0.6 + light);
    else if (keepsWhite)
        light = light * (1 + light * tone.y) / (0.6 + light);
    else
        light = light * (2.51 * light + 0.03) / (light * (2.43 * light + 0.59) + 0.14);
    return float4(pow(saturate(light), tone.w), 1);
}
float4 psToneMap(float2 uv : TEXCOORD0) : COLOR { return Develop(GetLight(uv) + (glows ? tex2D(glow, uv).g : 0)); }
float4 psMirror(float2 uv : TEXCOORD0) : COLOR { return Develop(GetLight(uv)); }

// ------------------------------------------------------------------------------------------------------- edges

// The opacity carries the brightness on to the next step.
float4 psBrightness(float2 uv : TEXCOORD0) : COLOR {
    float3 color = tex2D(source, uv).rgb;
    return float4(color, dot(color, brightness));
}

// Where neighbours differ, the picture is smoothed along the edge between them.
float4 psSmoothEdges(float2 uv : TEXCOORD0) : COLOR {
    float2 size = stepValues.xy;
    float3 middle = tex2D(source, uv).rgb;
    float own = dot(middle, brightness);
    float left = dot(tex2D(source, uv - float2(size.x, 0)).rgb, brightness);
    float right = dot(tex2D(source, uv + float2(size.x, 0)).rgb, brightness);
    float above = dot(tex2D(source, uv - float2(0, size.y)).rgb, brightness);
    float below = dot(tex2D(source, uv + float2(0, size.y)).rgb, brightness);
    float darkest = min(own, min(min(left, right), min(above, below)));
    float brightest = max(own, max(max(left, right), max(above, below)));
    float contrast = brightest - darkest;
    if (contrast < max(0.04, brightest * 0.125)) return float4(middle, 1);
    float2 along = float2(above - below, right - left);
    along /= max(max(abs(along.x), abs(along.y)), 0.001);
    float3 near = tex2D(source, uv - along * size * 0.5).rgb + tex2D(source, uv + along * size * 0.5).rgb;
    float3 far = tex2D(source, uv - along * size * 1.5).rgb + tex2D(source, uv + along * size * 1.5).rgb;
    float3 smooth = (near + far) * 0.25;
    float result = dot(smooth, brightness);
    return float4(result < darkest || result > brightest ? near * 0.5 : smooth, 1);
}
