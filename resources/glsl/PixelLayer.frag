#version 150
// Draws the picture of a media layer from the planes that the decoder made.

uniform sampler2D y; // the only one of pictures that aren't YUV
uniform sampler2D u;
uniform sampler2D v;
uniform sampler2D mask;
uniform sampler2D below; // what is drawn already, for the blend modes that reckon with it
uniform vec2 belowCorner; // where that lies in the frame buffer

uniform int decode;
uniform bool fullRange; // YUV as in JPEG pictures. That of video leaves room below black and above white
uniform bool bt709; // the colours of HD video, else those of BT.601
uniform bool yFlip; // the plane's bottom row comes first
uniform bool uFlip;
uniform bool vFlip;
uniform float lumScale; // the part of each row that is picture. What follows is padding
uniform mat2 turn; // from the upright picture to the stored one

uniform float imageIntensity;
uniform float maskIntensity;
uniform bool invertMask;
uniform int blendMode;
uniform float redScale;
uniform float greenScale;
uniform float blueScale;

uniform int colourFx;
uniform int param1;
uniform int param2;
uniform int param3;

uniform int physicalFx;
uniform float physParam1;
uniform float physParam2;
uniform float physParam3;
uniform int tile; // the layer's mirror mode

in vec2 pictureCoordinate;
in vec2 maskCoordinate;

out vec4 colour;

const int DECODE_AS_RGB = 0;
const int DECODE_AS_YUV = 1;
const int DECODE_AS_RGBA = 2;
const int DECODE_AS_ABGR = 3;
const int DECODE_AS_PALETTE_ARGB = 4;
const int DECODE_AS_PALETTE_BGRA = 5;

const int BLEND_ADD = 1;
const int BLEND_SUBTRACT = 2;
const int BLEND_MAX = 3;

const int COL_FX_MASK = 5;
const int COL_FX_KEY = 6;

const int PHYS_FX_SCROLL = 3;
const int PHYS_FX_SCROLL_INDEX = 4;
const int PHYS_FX_TILE = 5;

const int MIRROR_H = 4;
const int MIRROR_V = 8;

float luma(vec3 rgb);
vec3 rgbToHsl(vec3 rgb);
vec3 hslToRgb(vec3 hsl);
float hueDistance(float hue, float target, float window);
float sharpen(float distance, float sharpness);
vec3 colourEffect(int effect, ivec3 param, vec3 rgb, float grey);
bvec2 tileMirrored(vec2 at, vec2 size, vec3 physParam);
vec2 tiled(vec2 at, vec2 size, vec3 physParam, bvec2 mirrored);

// Never reads the padding, which would tint the right edge.
vec4 texel(sampler2D plane, bool bottomUp, vec2 at)
{
    float width = float(textureSize(plane, 0).x);
    float lastColumn = (ceil(lumScale * width - 0.01) - 0.5) / width;
    return texture(plane, vec2(min(at.x, lastColumn), bottomUp ? 1.0 - at.y : at.y));
}

vec4 decodeYuv(vec2 at, out float grey)
{
    grey = texel(y, yFlip, at).r;
    float cb = texel(u, uFlip, at).r - 0.5;
    float cr = texel(v, vFlip, at).r - 0.5;
    if (!fullRange) {
        grey = (grey - 0.0625) * 256.0 / 219.0;
        cb *= 256.0 / 224.0;
        cr *= 256.0 / 224.0;
    }
    if (bt709)
        return vec4(grey + 1.5748 * cr, grey - 0.18732 * cb - 0.46812 * cr, grey + 1.8556 * cb, 1.0);
    return vec4(grey + 1.402 * cr, grey - 0.34414 * cb - 0.71414 * cr, grey + 1.772 * cb, 1.0);
}

vec4 decodePacked(vec2 at)
{
    vec4 t = texel(y, yFlip, at);
    if (decode == DECODE_AS_RGB)
        return vec4(t.rgb, 1.0);
    if (decode == DECODE_AS_RGBA)
        return t;
    if (decode == DECODE_AS_ABGR)
        return t.abgr;
    if (decode == DECODE_AS_PALETTE_ARGB)
        return vec4(t.a, t.rgb);
    if (decode == DECODE_AS_PALETTE_BGRA)
        return t.bgra;
    return vec4(1.0);
}

// Moves the point of the picture that is drawn here, and for tiles that of the mask too.
void move(inout vec2 at, inout vec2 maskAt)
{
    vec2 size = vec2(lumScale, 1.0);
    vec3 physParam = vec3(physParam1, physParam2, physParam3);
    if (physicalFx == PHYS_FX_TILE) {
        bvec2 mirrored = tileMirrored(at, size, physParam);
        at = tiled(at, size, physParam, mirrored);
        maskAt = tiled(maskAt, vec2(1.0), physParam, mirrored);
        return;
    }
    if (physicalFx == PHYS_FX_SCROLL || physicalFx == PHYS_FX_SCROLL_INDEX)
        at = mod(at + vec2(1.0 - physParam.x, physParam.y) * size, size);
    if ((tile & MIRROR_H) != 0)
        at.x = lumScale - abs(lumScale - 2.0 * at.x);
    if ((tile & MIRROR_V) != 0)
        at.y = 1.0 - abs(1.0 - 2.0 * at.y);
}

vec2 stored(vec2 upright)
{
    vec2 size = vec2(lumScale, 1.0);
    return (turn * (upright / size - 0.5) + 0.5) * size;
}

// Makes the picture transparent by its brightness, and may fill it with one colour.
vec4 maskEffect(vec4 c, float grey)
{
    vec3 fill = param2 == 0 ? vec3(0.0) : param2 == 255 ? vec3(1.0) : hslToRgb(vec3(param2, 255, param3) / 255.0);
    if (param1 == 1)
        return vec4(1.0 - c.rgb, 1.0 - grey);
    if (param1 == 2)
        return vec4(c.rgb, grey);
    if (param1 == 3)
        return vec4(1.0 - c.rgb, grey);
    if (param1 == 4)
        return vec4(fill, c.a);
    if (param1 == 5)
        return vec4(fill, 1.0 - grey);
    if (param1 == 6)
        return vec4(fill, grey);
    return vec4(c.rgb, 1.0 - grey);
}

// Takes pure colours near one hue out of the picture.
vec4 keyEffect(vec4 c)
{
    vec3 p = vec3(param1, param2, param3) / 255.0;
    vec3 hsl = rgbToHsl(c.rgb);
    float greyness = clamp((1.0 - hsl.y * hsl.z) * 4.0 / 3.0, 0.0, 1.0);
    float kept = sharpen(length(vec2(greyness, hueDistance(hsl.x, p.x, p.y))), p.z);
    return vec4(hslToRgb(vec3(hsl.xy, hsl.z * kept)), c.a * kept);
}

// The result at full opacity, which is then laid over the picture below like any other.
vec3 blendedWithBelow(vec3 own)
{
    vec3 under = texelFetch(below, ivec2(gl_FragCoord.xy - belowCorner), 0).rgb;
    return clamp(own * own + (blendMode == BLEND_ADD ? under : -under) * under, 0.0, 1.0);
}

void main()
{
    vec2 at = pictureCoordinate;
    vec2 maskAt = maskCoordinate;
    move(at, maskAt);
    at = stored(at);

    float grey;
    vec4 c;
    if (decode == DECODE_AS_YUV) {
        c = decodeYuv(at, grey);
    } else {
        c = decodePacked(at);
        grey = luma(c.rgb);
    }

    if (colourFx == COL_FX_MASK)
        c = maskEffect(c, grey);
    else if (colourFx == COL_FX_KEY)
        c = keyEffect(c);
    else
        c.rgb = colourEffect(colourFx, ivec3(param1, param2, param3), c.rgb, grey);

    float hidden = texture(mask, maskAt).a;
    if (invertMask)
        hidden = 1.0 - hidden;
    float opacity = (1.0 - hidden * maskIntensity) * imageIntensity;
    colour = vec4(c.rgb * vec3(redScale, greenScale, blueScale), c.a * opacity);
    if (blendMode == BLEND_ADD || blendMode == BLEND_SUBTRACT)
        colour.rgb = blendedWithBelow(clamp(colour.rgb, 0.0, 1.0));
    else if (blendMode == BLEND_MAX) // OpenGL's maximum doesn't look at the opacity
        colour.rgb *= colour.a;
}
