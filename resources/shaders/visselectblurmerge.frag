#version 330 core
// The glow round selected objects, but not over them.

uniform sampler2D blurredTex;
uniform sampler2D selectGlowTexture;

in vec2 texCoord;

layout(location = 0) out vec4 fragColour;

void main()
{
    vec4 glow = texture(blurredTex, texCoord);
    float level = max(glow.r, max(glow.g, glow.b));
    if (level <= 0.0)
        discard;
    float strength = 2.2 - max(1.2, 4.0 * glow.a);
    float outside = 1.0 - texture(selectGlowTexture, texCoord).a;
    fragColour = vec4(normalize(glow.rgb), strength * min(1.0, 3.0 * level) * outside);
}
