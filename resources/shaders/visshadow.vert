#version 330 core

@objectData@

uniform mat4 vpMatrix; // of the light

in vec3 positions;

void main()
{
    gl_Position = vpMatrix * modelMatrix * vec4(positions, 1.0);
}
