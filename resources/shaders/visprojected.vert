#version 330 core
// The volume in which a beam may light surfaces, for visprojected.frag.

@beamData@

@staticBeamData@

in vec3 positions;

void main()
{
    vec4 corner = invBeamMat * vec4(positions.xy, min(positions.z, 1.0 - meshCut), 1.0);
    gl_Position = vpMatrix * vec4(corner.xyz / corner.w, 1.0);
}
