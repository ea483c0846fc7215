#version 330 core

uniform sampler2D tex;

layout(location = 0) out vec4 fragColour;

void main()
{
    fragColour = texelFetch(tex, ivec2(gl_FragCoord.xy), 0);
}
