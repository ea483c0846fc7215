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
in vec2 texCoords;
in vec3 normals;

out vec3 worldPos;
out vec2 texCoord;
out vec2 normalXY; // in the view

void main()
{
    gl_Position = mvpMatrix * vec4(positions, 1.0);
    worldPos = (modelMatrix * vec4(positions, 1.0)).xyz;
    texCoord = texCoords;
    normalXY = normalize((mvMatrix * vec4(normals, 0.0)).xyz).xy;
}
