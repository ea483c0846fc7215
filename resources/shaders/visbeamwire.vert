#version 330 core
// The edges of a beam, which fade away from the lens.

@beamData@

@staticBeamData@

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
