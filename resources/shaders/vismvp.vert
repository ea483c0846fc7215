#version 330 core

uniform mat4 mvpMatrix;

in vec3 positions;

void main()
{
    gl_Position = mvpMatrix * vec4(positions, 1.0);
}
