#version 330 core

layout(std140) uniform objectData
{
    mat4 mvpMatrix;
    mat4 mvMatrix;
    mat4 modelMatrix;
    vec4 attachColour;
    uvec4 selectId;
    vec3 wireColour;
};

uniform mat4 vpMatrix; // of the light

in vec3 positions;

void main()
{
    gl_Position = vpMatrix * modelMatrix * vec4(positions, 1.0);
}
