#version 330 core
// What later passes need to know of the surface at each pixel.

@objectData@

uniform sampler2D tex;

in vec3 worldPos;
in vec2 texCoord;
in vec3 viewNormal;

layout(location = 0) out uvec4 fragSelectId;
layout(location = 1) out vec4 objColour;
layout(location = 2) out vec2 normal;
layout(location = 3) out vec4 position; // in the world; w: z of the normal

void main()
{
    vec3 texel = texture(tex, texCoord).rgb;
    fragSelectId = selectId;
    objColour = vec4(mix(texel, attachColour.rgb * texel, attachColour.w), attachColour.w);
    normal = viewNormal.xy;
    position = vec4(worldPos, viewNormal.z);
}
