#version 330 core

@objectData@

layout(location = 0) out vec4 fragColour;

void main()
{
    if (selectId.w == 0u)
        fragColour = vec4(wireColour, 1.0);
    else if (selectId.w == 1u)
        fragColour = vec4(1.0, 0.0, 0.0, 1.0);
    else
        fragColour = vec4(0.5, 0.2, 0.0, 1.0);
}
