#version 150

uniform sampler2D tex;

in vec2 textureCoordinate;

out vec4 colour;

void main()
{
    colour = vec4(texture(tex, textureCoordinate).rgb, 1.0);
}
