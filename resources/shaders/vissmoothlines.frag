#version 330 core
// Softens the stairs at the edges of objects. An edge is where the depth bends or the surface turns between two
// opposite neighbours.

const float ROUNDING = 0.0000005; // of depths; surfaces that almost face the camera differ by no more

uniform sampler2D projectedTex;
uniform sampler2D depthMap;
uniform sampler2D normalMap;

layout(location = 0) out vec4 fragColour;

// The last row and column have themselves as neighbours.
ivec2 neighbour(ivec2 pixel, int x, int y)
{
    return clamp(pixel + ivec2(x, y), ivec2(0), textureSize(projectedTex, 0) - 1);
}

vec3 normalAt(ivec2 place)
{
    vec2 xy = texelFetch(normalMap, place, 0).xy;
    return vec3(xy, sqrt(max(0.0, 1.0 - dot(xy, xy))));
}

vec4 colourAt(ivec2 place)
{
    return clamp(texelFetch(projectedTex, place, 0), 0.0, 1.0);
}

float edge(ivec2 pixel, int x, int y)
{
    ivec2 a = neighbour(pixel, x, y);
    ivec2 b = neighbour(pixel, -x, -y);
    float depth = texelFetch(depthMap, pixel, 0).r;
    float depthA = abs(texelFetch(depthMap, a, 0).r - depth);
    float depthB = abs(texelFetch(depthMap, b, 0).r - depth);
    if (max(depthA, depthB) > 8.0 * min(depthA, depthB) + ROUNDING)
        return 1.0;
    vec3 normal = normalAt(pixel);
    return abs(dot(normalAt(a), normal) - dot(normalAt(b), normal)) >= 0.6 ? 1.0 : 0.0;
}

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    float e = (edge(pixel, -1, 1) + edge(pixel, 0, 1) + edge(pixel, 1, 1) + edge(pixel, 1, 0)) / 4.0;
    vec4 around = colourAt(neighbour(pixel, 0, 1)) + colourAt(neighbour(pixel, 1, 0))
                  + colourAt(neighbour(pixel, 0, -1)) + colourAt(neighbour(pixel, -1, 0));
    fragColour = colourAt(pixel) * (1.0 - e) + around * e / 4.0;
}
