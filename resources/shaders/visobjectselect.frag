#version 330 core

@objectData@

layout(location = 0) out uvec4 fragSelectId;

void main()
{
    fragSelectId = selectId;
}
