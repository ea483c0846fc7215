#version 330 core
// The lit room with the lenses and their glow in front of it.

const float MERGE_FACTOR = @LENSBLUR_MERGE_FACTOR@;

uniform sampler2D blurredTex;
uniform sampler2D lensTex;
uniform sampler2D projectedTex;

in vec2 texCoord;

layout(location = 0) out vec4 fragColour;

void main()
{
    vec4 lens = texture(lensTex, texCoord);
    vec3 glow = texture(blurredTex, texCoord).rgb;
    vec3 room = texture(projectedTex, texCoord).rgb;
    float behind = max(0.0, 1.0 - lens.a);
    float glowLevel = max(glow.r, max(glow.g, glow.b));
    fragColour = vec4(lens.rgb + (MERGE_FACTOR * glow + clamp(room * (1.0 - glowLevel), 0.0, 1.0)) * behind, 1.0);
}
