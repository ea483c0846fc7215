#version 330 core
// Moving dashes over everything.

const float MARK_SIZE = @FOCUSLINE_MARK_SIZE@;

uniform sampler2D tex;
uniform vec2 initXY; // the dashes run away from there
uniform float offset;
uniform int textured; // 0: yellow

layout(location = 0) out vec4 fragColour;

void main()
{
    float mark = mod(distance(gl_FragCoord.xy, initXY) - offset, MARK_SIZE) / MARK_SIZE;
    float level = 2.0 * abs(mark - 0.5);
    vec3 colour = textured != 0 ? textureLod(tex, vec2(0.5), 0.0).rgb : vec3(1.0, 1.0, 0.0);
    fragColour = vec4(level * colour, 1.0);
}
