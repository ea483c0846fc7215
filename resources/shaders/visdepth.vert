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

in vec3 positions;

void main()
{
    gl_Position = mvpMatrix * vec4(positions, 1.0);
}
