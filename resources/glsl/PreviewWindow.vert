#version 150

in vec2 in_Position;

out vec2 textureCoordinate;

void main()
{
    gl_Position = vec4(in_Position, 0.0, 1.0);
    textureCoordinate = in_Position * 0.5 + 0.5;
}
