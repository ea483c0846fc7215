#version 330 core
// The whole target, with texture coordinates.

in vec3 positions;
in vec2 texCoords;

out vec2 texCoord;

void main()
{
    texCoord = texCoords;
    gl_Position = vec4(positions, 1.0);
}
