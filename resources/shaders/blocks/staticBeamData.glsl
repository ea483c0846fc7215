layout(std140) uniform staticBeamData
{
    vec4 cameraPos; // w: place in the noise
    mat4 vpMatrix;
    mat4 beamVpMatrix;
    mat4 viewRotMatrix;
    vec4 nearPlanePos;   // w: brightness
    vec4 viewPortFactor; // z: steps
};
