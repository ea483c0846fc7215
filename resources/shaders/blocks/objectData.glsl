layout(std140) uniform objectData
{
    mat4 mvpMatrix;
    mat4 mvMatrix;
    mat4 modelMatrix;
    vec4 attachColour; // w: 1 shows this colour unlit
    uvec4 selectId;    // w: selection state
    vec3 wireColour;
};
