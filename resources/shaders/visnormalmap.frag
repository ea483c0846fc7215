#version 330 core
// The normals in colours, to look at while developing.

uniform sampler2D normalTex;

layout(location = 0) out vec4 fragColour;

void main()
{
    vec2 xy = texelFetch(normalTex, ivec2(gl_FragCoord.xy), 0).xy;
    vec3 normal = vec3(xy, sqrt(max(0.0, 1.0 - dot(xy, xy))));
    fragColour = vec4(normal / 2.0 + 0.5, 1.0);
}
