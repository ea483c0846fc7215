#version 330 core
// One copy of a beam's cross-section.

uniform mat4 mvpMatrix;

in vec3 positions;
in vec2 texCoords;

out vec2 place; // in the copy
out vec2 texCoord;

void main()
{
    place = positions.xy;
    texCoord = texCoords;
    gl_Position = mvpMatrix * vec4(positions, 1.0);
}
