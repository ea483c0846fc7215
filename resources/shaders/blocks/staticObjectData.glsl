layout(std140) uniform staticObjectData
{
    vec4 clipPlaneA;
    vec4 clipPlaneB;
};
