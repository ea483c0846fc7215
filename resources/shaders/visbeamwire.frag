#version 330 core

@staticObjectData@

in vec3 worldPos;
in vec3 lineColour;

layout(location = 0) out vec4 fragColour;

void main()
{
    // Beams end at the floor and the rear wall.
    if (dot(vec4(worldPos, 1.0), clipPlaneA) < 0.0 || dot(vec4(worldPos, 1.0), clipPlaneB) < 0.0)
        discard;
    vec3 c = max(lineColour, 0.0);
    fragColour = vec4(c, max(c.r, max(c.g, c.b)));
}
