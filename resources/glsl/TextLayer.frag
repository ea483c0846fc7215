#version 150

uniform sampler2D frameTex; // fades to black in the border
uniform sampler2D textTex;  // white letters on black

uniform float intensity;
uniform float textR;
uniform float textG;
uniform float textB;
uniform float textBgR;
uniform float textBgG;
uniform float textBgB;
uniform float textBgTransparency;

in vec2 framePos;
in vec2 textPos;

out vec4 colour;

void main()
{
    float textI = texture(textTex, textPos).r * texture(frameTex, framePos).r;
    vec4 text = vec4(textR, textG, textB, 1.0);
    vec4 background = vec4(textBgR, textBgG, textBgB, 1.0 - textBgTransparency);
    colour = mix(background, text, textI) * intensity;
}
