#version 330 core

layout(std140) uniform beamData
{
    vec4 colour;
    vec4 beamParams;
    vec4 pointSource;
    vec4 beamCamera; // w: iris
    mat4 textureProjMatrix;
    mat4 invBeamMat;
    mat4 beamRot;
    vec4 clipPosA;
    vec4 clipPosB;
    vec4 clipNormalA;
    vec4 frame1; // blades: a point of the edge, and the direction in which light passes
    vec4 frame2;
    vec4 frame3;
    vec4 frame4;
    float beamAspectRatio;
};

uniform sampler2D gobo;

in vec2 place;
in vec2 texCoord;

layout(location = 0) out vec4 fragColour;

float besideBlade(vec4 blade)
{
    return smoothstep(-0.005, 0.005, dot(place - blade.xy, blade.zw));
}

void main()
{
    float square = dot(place, place);
    if (square > 1.0)
        discard;
    float iris = max(beamCamera.w, 0.000001); // smoothstep needs an edge with a width
    float open = besideBlade(frame1) * besideBlade(frame2) * besideBlade(frame3) * besideBlade(frame4)
                 * (1.0 - smoothstep(iris, 1.05 * iris, square));
    vec4 texel = texture(gobo, texCoord);
    fragColour = vec4(texel.rgb, texel.a * open);
}
