#version 330 core

uniform mat4 mvpMatrix;

in vec3 positions;
in vec2 texCoords;

out vec2 texCoord;

void main()
{
    texCoord = texCoords;
    gl_Position = mvpMatrix * vec4(positions, 1.0);
}
