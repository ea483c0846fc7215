#version 330 core

uniform sampler2D tex;
uniform float fraction; // copies that share the light

in vec2 place;
in vec2 texCoord;

layout(location = 0) out vec4 fragColour;

void main()
{
    if (dot(place, place) > 1.0)
        discard;
    vec4 texel = texture(tex, texCoord);
    fragColour = vec4(texel.rgb, texel.a / fraction);
}
