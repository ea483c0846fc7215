#version 330 core

uniform sampler2DArray tex;
uniform float goboTex; // layer
uniform vec4 colour;
uniform uvec4 selectId;

in vec2 texCoord;

layout(location = 0) out vec4 fragColour;
layout(location = 1) out uvec4 fragSelectId;
layout(location = 2) out vec4 objColour;

void main()
{
    vec4 texel = texture(tex, vec3(texCoord, goboTex));
    fragColour = vec4(colour.rgb * texel.rgb, texel.a);
    fragSelectId = selectId;
    objColour = vec4(0.0);
}
