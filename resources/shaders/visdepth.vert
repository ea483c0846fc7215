#version 330 core

@objectData@

invariant gl_Position; // visdepth.vert and visobject.vert have to give the same depths

in vec3 positions;

void main()
{
    gl_Position = mvpMatrix * vec4(positions, 1.0);
}
