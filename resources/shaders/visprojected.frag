#version 330 core
// The light that a beam throws on the surface at this pixel.
@SHADOWDEF@
@SMOOTHSHADOWDEF@

const float BRIGHTNESS = @PROJECTION_BRIGHTNESS@;
const float DIRECTION_CONSTANT = @PROJECTION_DIRECTION_CONSTANT@;
const float DIRECTION_FACTOR = @PROJECTION_DIRECTION_FACTOR@;
const float MAX_DISTANCE = @BEAM_MAX_DISTANCE@;
const float SHADOW_MARGIN = @PROJECTION_SHADOW_BIAS_FACTOR@; // of the distance from the lamp
const float WIDEST_PIXEL = 0.02; // of the gobo
const float DEPTH_STEP = @SHADOW_DEPTH_STEP@; // between the depths that the shadow map can hold
const int REACH = @SHADOW_REACH@; // texels to each side that soften a shadow

@beamData@

@staticBeamData@

uniform sampler2D goboTex;
uniform sampler2D coordinateTex;
uniform sampler2D objColourTex;
uniform sampler2D normalTex;
#ifdef HAS_SHADOWS
uniform sampler2DShadow shadowTex;
uniform vec4 shadowTile = vec4(0.0, 0.0, 1.0, 1.0); // where in it this beam's map is: corner and size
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

#ifdef HAS_SHADOWS
// How the depth of the lit surface changes along the shadow map.
vec2 depthSlope(vec3 place, float w, vec3 normal)
{
    mat4 rows = transpose(textureProjMatrix);
    vec3 u = (rows[0].xyz - place.x * rows[3].xyz) / w;
    vec3 v = (rows[1].xyz - place.y * rows[3].xyz) / w;
    vec3 depth = (rows[2].xyz - place.z * rows[3].xyz) / w;
    float area = dot(u, cross(v, normal));
    return area == 0.0 ? vec2(0.0) : vec2(dot(depth, cross(v, normal)), -dot(depth, cross(u, normal))) / area;
}

// A texel of the map holds the depth at its middle, where a slanting surface may be nearer to the lamp than here.
float litAtTexel(vec3 place, vec2 slope, vec2 texel)
{
    float nearer = min(0.0, dot(slope, texel - place.xy)) - SHADOW_MARGIN * (1.0 - place.z) - DEPTH_STEP;
    return textureLod(shadowTex, vec3(shadowTile.xy + texel * shadowTile.zw, place.z + nearer), 0.0);
}

float litAt(vec3 place, vec2 slope)
{
    vec2 size = round(vec2(textureSize(shadowTex, 0)) * shadowTile.zw);
    vec2 middle = floor(place.xy * size) + 0.5;
#ifdef SMOOTH_SHADOWS
    float lit = 0.0;
    for (int y = -REACH; y <= REACH; y++) {
        for (int x = -REACH; x <= REACH; x++)
            lit += litAtTexel(place, slope, clamp(middle + vec2(x, y), vec2(0.5), size - 0.5) / size);
    }
    float side = float(2 * REACH + 1);
    return lit / (side * side);
#else
    return litAtTexel(place, slope, clamp(middle, vec2(0.5), size - 0.5) / size);
#endif
}
#endif

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec4 seen = texelFetch(coordinateTex, pixel, 0);
    vec3 surface = seen.xyz;
    vec4 projected = textureProjMatrix * vec4(surface, 1.0);
    vec3 place = projected.xyz / projected.w;
    // The next pixel may show another surface, far away.
    vec2 right = clamp(dFdx(place.xy), -WIDEST_PIXEL, WIDEST_PIXEL);
    vec2 up = clamp(dFdy(place.xy), -WIDEST_PIXEL, WIDEST_PIXEL);
    if (projected.w <= 0.0 || place.z < 0.0 || place.z > 1.0)
        discard;

    vec3 normal = vec3(texelFetch(normalTex, pixel, 0).xy, seen.w) * mat3(viewRotMatrix); // in the world
    float x = dot(normal, normalize(pointSource.xyz - surface));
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
    x *= litAt(place, depthSlope(place, projected.w, normal));
    if (x < 0.001)
        discard;
#endif
    light = vec4(colour.rgb * gobo * (0.9 * objColour.rgb + 0.1) * x, 1.0);
}
