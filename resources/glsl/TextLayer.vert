#version 150

uniform mat4 matrix;
uniform mat4 text_matrix; // from the layer to the part of the text that it shows

in vec2 in_Position;
in vec2 in_Texture;

out vec2 framePos; // y runs downwards, as in the text
out vec2 textPos;

void main()
{
    framePos = vec2(in_Texture.x, 1.0 - in_Texture.y);
    textPos = (text_matrix * vec4(framePos, 0.0, 1.0)).xy;
    gl_Position = matrix * vec4(in_Position, 0.0, 1.0);
}
