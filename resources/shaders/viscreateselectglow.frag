#version 330 core
// The selected objects in the colours of the selection.

uniform usampler2D tex;

in vec2 texCoord;

layout(location = 0) out vec4 fragColour;

const vec4 COLOURS[3] = vec4[3](vec4(0.0), vec4(1.0, 0.0, 0.0, 1.0), vec4(0.5, 0.2, 0.0, 1.0));

void main()
{
    fragColour = COLOURS[min(texture(tex, texCoord).a, 2u)];
}
