layout(std140) uniform xSectionBeamData
{
    mat4 mvpMatrix;
};
