#version 330 core

@objectData@

invariant gl_Position; // visdepth.vert and visobject.vert have to give the same depths

in vec3 positions;
in vec2 texCoords;
in vec3 normals;

out vec3 worldPos;
out vec2 texCoord;
out vec3 viewNormal;

void main()
{
    gl_Position = mvpMatrix * vec4(positions, 1.0);
    worldPos = (modelMatrix * vec4(positions, 1.0)).xyz;
    texCoord = texCoords;
    viewNormal = normalize((mvMatrix * vec4(normals, 0.0)).xyz);
}
