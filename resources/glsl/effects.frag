#version 150
// The effects that the programs of layers and of the output share. It is linked into every program; those that use
// a function declare it.

float luma(vec3 rgb)
{
    return dot(rgb, vec3(0.299, 0.587, 0.114));
}

// Hue, saturation and value.
vec3 rgbToHsl(vec3 rgb)
{
    float value = max(rgb.r, max(rgb.g, rgb.b));
    float chroma = value - min(rgb.r, min(rgb.g, rgb.b));
    if (chroma <= 0.0)
        return vec3(0.0, 0.0, value);
    vec3 d = (value - rgb) / chroma;
    float hue = rgb.r >= value ? d.b - d.g : rgb.g >= value ? d.r - d.b + 2.0 : d.g - d.r + 4.0;
    return vec3(fract(hue / 6.0), chroma / value, value);
}

vec3 hslToRgb(vec3 hsl)
{
    float hue = hsl.x * 6.0;
    vec3 pure = clamp(vec3(abs(hue - 3.0) - 1.0, 2.0 - abs(hue - 2.0), 2.0 - abs(hue - 4.0)), 0.0, 1.0);
    return ((pure - 1.0) * hsl.y + 1.0) * hsl.z;
}

// How far a hue lies from the target, in half-widths of the window that the effect leaves round it.
float hueDistance(float hue, float target, float window)
{
    float d = target - hue;
    return 6.0 * min(abs(d), min(abs(d - 1.0), abs(d + 1.0))) / max(window, 0.00001);
}

// Sharpness 0 lets the distance rise over the whole window, 1 makes a step of it at the window's edge.
float sharpen(float distance, float sharpness)
{
    float width = 1.0 - sharpness * 0.99999;
    return clamp(distance / width + (1.0 - 1.0 / width), 0.0, 1.0);
}

float selectChannel(int selector, vec3 rgb, float grey)
{
    vec4 channels = vec4(rgb, grey);
    if (selector >= 1 && selector <= 4)
        return channels[selector - 1];
    if (selector >= 5 && selector <= 8)
        return 1.0 - channels[selector - 5];
    return 0.0;
}

const int COL_FX_BW = 1;
const int COL_FX_RGB_SELECT = 2;
const int COL_FX_POSTERISE = 3;
const int COL_FX_COLOURISE = 4;
const int COL_FX_HUE_OFFSET = 7;
const int COL_FX_HUE_FILTER = 8;
const int COL_FX_INVERT = 9;

// The effects that only change colours. The parameters are levels from 0 to 255.
vec3 colourEffect(int effect, ivec3 param, vec3 rgb, float grey)
{
    vec3 p = vec3(param) / 255.0;
    if (effect == COL_FX_BW)
        return vec3(grey);
    if (effect == COL_FX_RGB_SELECT)
        return vec3(selectChannel(param.x, rgb, grey), selectChannel(param.y, rgb, grey),
                    selectChannel(param.z, rgb, grey));
    if (effect == COL_FX_POSTERISE) {
        vec3 steps = vec3(max(param, ivec3(1)));
        return trunc(rgb * (steps + 1.0)) / steps;
    }
    if (effect == COL_FX_COLOURISE)
        return grey * p;
    if (effect == COL_FX_HUE_OFFSET) {
        vec3 hsl = rgbToHsl(rgb);
        return hslToRgb(vec3(fract(hsl.x + p.x), hsl.yz));
    }
    if (effect == COL_FX_HUE_FILTER) {
        vec3 hsl = rgbToHsl(rgb);
        float away = sharpen(hueDistance(hsl.x, p.x, p.y), p.z);
        return hslToRgb(vec3(hsl.x, hsl.y * (1.0 - away), hsl.z));
    }
    if (effect == COL_FX_INVERT)
        return 1.0 - rgb;
    return rgb;
}

// How often a picture of the given size is repeated across and down.
vec2 tileCount(vec3 physParam)
{
    return clamp(floor(physParam.xy * 255.0 + 0.5), 1.0, 255.0);
}

// Which directions are turned over in the tile that holds the point: every other one, where the third parameter
// asks for it.
bvec2 tileMirrored(vec2 at, vec2 size, vec3 physParam)
{
    int flags = int(physParam.z * 255.0 + 0.5) / 64;
    ivec2 tile = ivec2(at * tileCount(physParam) / size);
    return bvec2((flags & 1) != 0 && (tile.x & 1) != 0, (flags & 2) != 0 && (tile.y & 1) != 0);
}

// Where a point of the picture lies in its tile.
vec2 tiled(vec2 at, vec2 size, vec3 physParam, bvec2 mirrored)
{
    vec2 inside = mod(at * tileCount(physParam), size);
    return mix(inside, size - inside, vec2(mirrored));
}
