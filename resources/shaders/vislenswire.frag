#version 330 core

uniform uint selectId; // selection state

layout(location = 0) out vec4 fragColour;

const vec4 COLOURS[3] = vec4[3](vec4(0.8, 0.8, 0.8, 1.0), vec4(1.0, 0.0, 0.0, 1.0), vec4(0.5, 0.2, 0.0, 1.0));

void main()
{
    fragColour = COLOURS[min(selectId, 2u)];
}
