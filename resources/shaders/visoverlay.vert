#version 330 core
// The whole target, for shaders that fetch texels by their own place.

in vec3 positions;

void main()
{
    gl_Position = vec4(positions, 1.0);
}
