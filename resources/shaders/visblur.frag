#version 330 core
// One direction of a Gaussian blur over nine texels. Reading between two texels weighs both at once, so that
// five reads do.

uniform sampler2D tex;
uniform vec2 texOffset; // size of a texel
uniform int horizontal;

in vec2 texCoord;

layout(location = 0) out vec4 fragColour;

void main()
{
    vec2 axis = horizontal != 0 ? vec2(texOffset.x, 0.0) : vec2(0.0, texOffset.y);
    vec2 near = 1.3846153846 * axis;
    vec2 far = 3.2307692308 * axis;
    fragColour = 0.2270270270 * texture(tex, texCoord)
                 + 0.3162162162 * (texture(tex, texCoord + near) + texture(tex, texCoord - near))
                 + 0.0702702703 * (texture(tex, texCoord + far) + texture(tex, texCoord - far));
}
