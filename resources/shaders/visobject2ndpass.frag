#version 330 core
// The room by working light, which comes from the camera.

uniform sampler2D objColourTex;
uniform sampler2D normalTex;
uniform float intensity;

layout(location = 0) out vec4 fragColour;

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec4 objColour = texelFetch(objColourTex, pixel, 0);
    vec2 xy = texelFetch(normalTex, pixel, 0).xy;
    float z = sqrt(max(0.0, 1.0 - dot(xy, xy)));
    fragColour = vec4(objColour.rgb * mix(intensity * (0.5 * z + 0.5), 1.0, objColour.a), 1.0);
}
