#version 330 core

@beamData@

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
