#version 150

uniform sampler2D tex;
uniform bool verticalFlip; // for pictures whose top row comes first
uniform bool invertMask;

in vec2 textureCoordinate;
in vec2 flippedCoordinate;

out vec4 colour;

void main()
{
    colour = texture(tex, verticalFlip ? flippedCoordinate : textureCoordinate);
    if (invertMask)
        colour.a = 1.0 - colour.a;
}
