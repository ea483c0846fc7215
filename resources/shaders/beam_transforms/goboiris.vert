#version 330 core
// One image of a beam's cross-section, which reaches from -1 to 1.

@xSectionBeamData@

in vec3 positions;
in vec2 texCoords;

out vec2 place;
out vec2 texCoord;

void main()
{
    texCoord = texCoords;
    gl_Position = mvpMatrix * vec4(positions, 1.0);
    place = gl_Position.xy;
}
