#version 330 core
// What later passes need to know of the surface at each pixel.

layout(std140) uniform objectData
{
    mat4 mvpMatrix;
    mat4 mvMatrix;
    mat4 modelMatrix;
    vec4 attachColour; // w: 1 shows this colour unlit
    uvec4 selectId;
    vec3 wireColour;
};

uniform sampler2D tex;

in vec3 worldPos;
in vec2 texCoord;
in vec2 normalXY;

layout(location = 0) out uvec4 fragSelectId;
layout(location = 1) out vec4 objColour;
layout(location = 2) out vec2 normal;
layout(location = 3) out vec3 position;

void main()
{
    vec3 texel = texture(tex, texCoord).rgb;
    fragSelectId = selectId;
    objColour = vec4(mix(texel, attachColour.rgb * texel, attachColour.w), attachColour.w);
    normal = normalXY;
    position = worldPos;
}
