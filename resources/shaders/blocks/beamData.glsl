// One beam. Beam space has the lamp at its origin; the beam runs along -y.
layout(std140) uniform beamData
{
    vec4 colour;
    vec4 beamParams;  // tan(half the angle), length, 1 / tan², cone equation of the camera
    vec4 pointSource; // w: from the lamp to the lens
    vec4 beamCamera;  // w: iris
    mat4 textureProjMatrix;
    mat4 invBeamMat;
    mat4 beamRot;
    vec4 clipPosA;
    vec4 clipPosB;
    vec4 clipNormalA;
    vec4 frame1; // blades: a point of the edge, and the direction in which light passes
    vec4 frame2;
    vec4 frame3;
    vec4 frame4;
    float beamAspectRatio;
    float meshCut; // of the far end of the mesh, in its z: no light gets there
};
