#version 330 core
// The edges of a beam, which fade away from the lens.

layout(std140) uniform beamData
{
    vec4 colour;
    vec4 beamParams; // y: length
    vec4 pointSource;
    vec4 beamCamera;
    mat4 textureProjMatrix;
    mat4 invBeamMat;
    mat4 beamRot;
    vec4 clipPosA;
    vec4 clipPosB;
    vec4 clipNormalA;
    vec4 frame1;
    vec4 frame2;
    vec4 frame3;
    vec4 frame4;
    float beamAspectRatio;
};

layout(std140) uniform staticBeamData
{
    vec4 cameraPos;
    mat4 vpMatrix;
    mat4 beamVpMatrix;
    mat4 viewRotMatrix;
    vec4 nearPlanePos;
    vec4 viewPortFactor;
};

in vec3 positions;

out vec3 worldPos;
out vec3 lineColour;

void main()
{
    vec4 corner = invBeamMat * vec4(positions, 1.0);
    worldPos = corner.xyz / corner.w;
    gl_Position = vpMatrix * vec4(worldPos, 1.0);

    float fromLens = distance(worldPos, pointSource.xyz) - pointSource.w;
    lineColour = colour.rgb * (1.0 - fromLens / beamParams.y);
}
