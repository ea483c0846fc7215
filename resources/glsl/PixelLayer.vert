#version 150

uniform mat4 matrix;
uniform mat4 maskMatrix;

in vec2 in_Position;
in vec2 in_LumTexture;
in vec2 in_MaskTexture;

out vec2 pictureCoordinate; // the top row lies at 0, as decoders store it
out vec2 maskCoordinate;

void main()
{
    gl_Position = matrix * vec4(in_Position, 0.0, 1.0);
    pictureCoordinate = vec2(in_LumTexture.x, 1.0 - in_LumTexture.y);
    maskCoordinate = (maskMatrix * vec4(in_MaskTexture, 0.0, 1.0)).xy;
}
