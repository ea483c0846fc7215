#version 330 core
// The wire shapes hold each line twice: of the inner zone where u is 1, of the outer one where it is 0.

uniform mat4 mvpMatrixIn;
uniform mat4 mvpMatrixOut;

in vec3 positions;
in vec2 texCoords;

out float inner;

void main()
{
    inner = texCoords.x;
    gl_Position = (inner > 0.5 ? mvpMatrixIn : mvpMatrixOut) * vec4(positions, 1.0);
}
