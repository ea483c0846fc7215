#version 150

uniform mat4 matrix;

in vec2 in_Position;
in vec2 in_Texture;

out vec2 textureCoordinate;

void main()
{
    gl_Position = matrix * vec4(in_Position, 0.0, 1.0);
    textureCoordinate = in_Texture;
}
