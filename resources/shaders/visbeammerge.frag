#version 330 core
// Brings the summed light of all beams into the range of the screen.

const float TONEMAP = @TONEMAP_CONSTANT@;

uniform sampler2D beamTex;

in vec2 texCoord;

layout(location = 0) out vec4 fragColour;

void main()
{
    vec3 beam = texture(beamTex, texCoord).rgb;
    float level = max(beam.r, max(beam.g, beam.b));
    float x = level / (level + TONEMAP);
    fragColour = vec4(pow(beam * x, vec3(1.0 / 2.2)), x);
}
