#version 330 core

uniform uvec4 selectId;

layout(location = 0) out uvec4 fragSelectId;

void main()
{
    fragSelectId = selectId;
}
