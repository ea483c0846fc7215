#version 150
// Draws a picture that stands in a frame buffer: the layers into the output, and the output onto the screen.

uniform sampler2D tex;

uniform float outputIntensity;
uniform float redScale;
uniform float greenScale;
uniform float blueScale;

uniform int colourFx;
uniform int param1;
uniform int param2;
uniform int param3;

uniform float proj; // below 0 for the left one of two projectors whose pictures overlap, above 0 for the right one

uniform int physicalFx;
uniform float physParam1;
uniform float physParam2;
uniform float physParam3;

in vec2 textureCoordinate;

out vec4 colour;

const int PHYS_FX_SCROLL = 3;
const int PHYS_FX_SCROLL_INDEX = 4;
const int PHYS_FX_TILE = 5;

float luma(vec3 rgb);
vec3 colourEffect(int effect, ivec3 param, vec3 rgb, float grey);
bvec2 tileMirrored(vec2 at, vec2 size, vec3 physParam);
vec2 tiled(vec2 at, vec2 size, vec3 physParam, bvec2 mirrored);

vec2 moved(vec2 at)
{
    vec3 physParam = vec3(physParam1, physParam2, physParam3);
    if (physicalFx == PHYS_FX_SCROLL || physicalFx == PHYS_FX_SCROLL_INDEX)
        return fract(at + 1.0 - physParam.xy);
    if (physicalFx == PHYS_FX_TILE)
        return tiled(at, vec2(1.0), physParam, tileMirrored(at, vec2(1.0), physParam));
    return at;
}

// Fades the side where the other projector's picture begins.
float edgeBlend(float s)
{
    if (proj < 0.0) {
        float start = (1.0 + proj) / 2.0;
        float mid = 1.0 / (2.0 + proj);
        return 1.0 - clamp((s - start) / (mid - start), 0.0, 1.0);
    }
    if (proj > 0.0) {
        float mid = 1.0 - 1.0 / (2.0 - proj);
        float end = 1.0 - (1.0 - proj) / 2.0;
        return clamp((s - mid) / (end - mid), 0.0, 1.0);
    }
    return 1.0;
}

void main()
{
    vec4 texel = texture(tex, moved(textureCoordinate));
    vec3 rgb = colourEffect(colourFx, ivec3(param1, param2, param3), texel.rgb, luma(texel.rgb));
    rgb *= vec3(redScale, greenScale, blueScale);

    // The factor counts twice on the screen, in the colour and in its alpha: together they are linear.
    float dimmer = sqrt(outputIntensity * edgeBlend(textureCoordinate.x));
    colour = vec4(rgb, texel.a) * dimmer;
}
