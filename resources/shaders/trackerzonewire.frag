#version 330 core

in float inner;

layout(location = 0) out vec4 fragColour;
layout(location = 1) out uvec4 fragSelectId;
layout(location = 2) out vec4 objColour;

void main()
{
    fragColour = vec4(0.0, 1.0 - 0.5 * inner, 0.5 * inner + 0.5, 1.0);
    fragSelectId = uvec4(0u);
    objColour = vec4(0.0);
}
