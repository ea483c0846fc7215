#version 330 core
// Moving dashes, where no object is in front of them.

const float MARK_SIZE = @FOCUSLINE_MARK_SIZE@;

uniform sampler2D depthTex;
uniform sampler2D tex;
uniform vec2 initXY; // the dashes run away from there
uniform float offset;
uniform int textured; // 0: yellow

layout(location = 0) out vec4 fragColour;
layout(location = 1) out uvec4 fragSelectId;
layout(location = 2) out vec4 objColour;

void main()
{
    // A hidden fragment must not take the select id of the object before it.
    if (texelFetch(depthTex, ivec2(gl_FragCoord.xy), 0).r <= gl_FragCoord.z)
        discard;
    float mark = mod(distance(gl_FragCoord.xy, initXY) - offset, MARK_SIZE) / MARK_SIZE;
    float level = 2.0 * abs(mark - 0.5);
    vec3 colour = textured != 0 ? textureLod(tex, vec2(0.5), 0.0).rgb : vec3(1.0, 1.0, 0.0);
    fragColour = vec4(level * colour, 1.0);
    fragSelectId = uvec4(0u);
    objColour = vec4(0.0);
}
