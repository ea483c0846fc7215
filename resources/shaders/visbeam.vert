#version 330 core
// The volume that a beam may fill, for visbeamray.frag.

@beamData@

@staticBeamData@

in vec3 positions;

out vec3 worldPos;

void main()
{
    vec4 corner = invBeamMat * vec4(positions.xy, min(positions.z, 1.0 - meshCut), 1.0);
    worldPos = corner.xyz / corner.w;
    gl_Position = beamVpMatrix * vec4(worldPos, 1.0);
}
