#version 330 core
// The volume in which a beam may light surfaces, for visprojected.frag.

layout(std140) uniform beamData
{
    vec4 colour;
    vec4 beamParams;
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

void main()
{
    vec4 corner = invBeamMat * vec4(positions, 1.0);
    gl_Position = beamVpMatrix * vec4(corner.xyz / corner.w, 1.0);
}
