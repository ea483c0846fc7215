#version 330 core
// The depth buffer in colours, to look at while developing.

uniform sampler2D depthTex;

layout(location = 0) out vec4 fragColour;

void main()
{
    float depth = texelFetch(depthTex, ivec2(gl_FragCoord.xy), 0).r;
    fragColour = vec4(vec3(depth, depth - 0.33, depth - 0.66) / 0.33, 1.0);
}
