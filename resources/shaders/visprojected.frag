#version 330 core
// The light that a beam throws on the surface at this pixel.
@SHADOWDEF@
@SMOOTHSHADOWDEF@

const float BRIGHTNESS = @PROJECTION_BRIGHTNESS@;
const float DIRECTION_CONSTANT = @PROJECTION_DIRECTION_CONSTANT@;
const float DIRECTION_FACTOR = @PROJECTION_DIRECTION_FACTOR@;
const float MAX_DISTANCE = @BEAM_MAX_DISTANCE@;
const float WIDEST_PIXEL = 0.02; // of the gobo

layout(std140) uniform beamData
{
    vec4 colour;
    vec4 beamParams;
    vec4 pointSource;
    vec4 beamCamera;
    mat4 textureProjMatrix;
    mat4 invBeamMat;
    mat4 beamRot;
    vec4 clipPosA;
    vec4 clipPosB;
    vec4 clipNormalA;
    vec4 frame1;
    vec4 frame2;
    vec4 frame3;
    vec4 frame4;
    float beamAspectRatio;
};

layout(std140) uniform staticBeamData
{
    vec4 cameraPos;
    mat4 vpMatrix;
    mat4 beamVpMatrix;
    mat4 viewRotMatrix;
    vec4 nearPlanePos;
    vec4 viewPortFactor;
};

uniform sampler2D goboTex;
uniform sampler2D coordinateTex;
uniform sampler2D objColourTex;
uniform sampler2D normalTex;
#ifdef HAS_SHADOWS
uniform sampler2DShadow shadowTex;
#endif

layout(location = 0) out vec4 light;

vec3 goboAt(vec2 place, float far)
{
    float v = mix(beamAspectRatio * (place.y - 0.5) + 0.5, place.y, far);
    vec4 texel = textureLod(goboTex, vec2(place.x, v), 0.0);
    return texel.rgb * texel.a;
}

// Four places of the pixel, since a flat look at a surface brings many texels into one.
vec3 throughGobo(vec3 place, vec2 right, vec2 up)
{
    float far = sqrt(place.z);
    vec2 a = 0.375 * right + 0.125 * up;
    vec2 b = 0.375 * up - 0.125 * right;
    return 0.25 * (goboAt(place.xy + a, far) + goboAt(place.xy - a, far) + goboAt(place.xy + b, far)
                   + goboAt(place.xy - b, far));
}

#ifdef SMOOTH_SHADOWS
float litAt(vec3 place)
{
    vec2 texel = 1.0 / vec2(textureSize(shadowTex, 0));
    float lit = 0.0;
    for (int y = -2; y <= 2; y++) {
        for (int x = -2; x <= 2; x++)
            lit += textureLod(shadowTex, vec3(place.xy + vec2(x, y) * texel, place.z), 0.0);
    }
    return lit / 25.0;
}
#elif defined(HAS_SHADOWS)
float litAt(vec3 place)
{
    return textureLod(shadowTex, place, 0.0);
}
#endif

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec3 surface = texelFetch(coordinateTex, pixel, 0).xyz;
    vec4 projected = textureProjMatrix * vec4(surface, 1.0);
    vec3 place = projected.xyz / projected.w;
    // The next pixel may show another surface, far away.
    vec2 right = clamp(dFdx(place.xy), -WIDEST_PIXEL, WIDEST_PIXEL);
    vec2 up = clamp(dFdy(place.xy), -WIDEST_PIXEL, WIDEST_PIXEL);
    if (projected.w <= 0.0 || place.z < 0.0 || place.z > 1.0)
        discard;

    vec2 xy = texelFetch(normalTex, pixel, 0).xy;
    vec3 normal = vec3(xy, sqrt(max(0.0, 1.0 - dot(xy, xy))));
    float x = dot(normal, mat3(viewRotMatrix) * normalize(pointSource.xyz - surface));
    if (x < 0.0)
        discard;
    vec2 fromAxis = place.xy - 0.5;
    if (dot(fromAxis, fromAxis) > 0.25)
        discard;
    vec4 objColour = texelFetch(objColourTex, pixel, 0);
    if (objColour.a == 1.0)
        discard;

    x = (DIRECTION_CONSTANT + DIRECTION_FACTOR * x) * BRIGHTNESS * (1.0 - sqrt(place.z))
        * ((MAX_DISTANCE - distance(surface, cameraPos.xyz)) / MAX_DISTANCE);
    vec3 gobo = throughGobo(place, right, up);
#ifdef HAS_SHADOWS
    if (gobo == vec3(0.0)) // spares the look at the shadow map
        discard;
    x *= litAt(place);
    if (x < 0.001)
        discard;
#endif
    light = vec4(colour.rgb * gobo * (0.9 * objColour.rgb + 0.1) * x, 1.0);
}
