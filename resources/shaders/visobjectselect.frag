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

layout(location = 0) out uvec4 fragSelectId;

void main()
{
    fragSelectId = selectId;
}
