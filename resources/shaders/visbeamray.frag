#version 330 core
// Light in the haze: marches from where the ray of this pixel enters a beam to where it leaves it, and gathers
// what the gobo lets through on the way.
//
// Beam space has the lamp at its origin; the beam runs along -y.
@SHADOWDEF@

const float DIRECTION_CONSTANT = @BEAM_DIRECTION_CONSTANT@;
const float DIRECTION_FACTOR = @BEAM_DIRECTION_FACTOR@;
const float MAX_DISTANCE = @BEAM_MAX_DISTANCE@;
const float NOISE_CONSTANT = @BEAM_NOISE_CONSTANT@;
const float NOISE_FACTOR = @BEAM_NOISE_FACTOR@;
const float NOISE_SIZE = @BEAM_NOISE_SIZE@;

@beamData@

@staticBeamData@

uniform sampler2D goboTex;
uniform sampler2D coordinateTex;
uniform sampler3D noiseTex;

#ifdef HAS_SHADOWS
uniform sampler2DShadow shadowTex;
uniform vec4 shadowTile = vec4(0.0, 0.0, 1.0, 1.0); // where in it this beam's map is: corner and size
#else
@staticObjectData@
#endif

in vec3 worldPos; // on the side of the volume that is farther from the camera

layout(location = 0) out vec4 light;

struct Ray {
    vec3 origin; // in beam space
    vec3 direction;
    vec3 worldDirection;
};

// The part of a ray that runs through the cone, as distances from the camera. y < x: none.
vec2 throughCone(Ray ray, float farSide)
{
    vec3 o = ray.origin;
    vec3 d = ray.direction;
    float a = dot(d.xz, d.xz) * beamParams.z - d.y * d.y;
    float b = 2.0 * (dot(o.xz, d.xz) * beamParams.z - o.y * d.y);
    float discriminant = b * b - 4.0 * a * beamParams.w;
    if (discriminant < 0.0 || a == 0.0)
        return vec2(0.0, -1.0);

    // In this form no digits are lost when the camera is close to the cone's surface.
    float q = -0.5 * (b + (b < 0.0 ? -1.0 : 1.0) * sqrt(discriminant));
    float first = q / a;
    float second = q != 0.0 ? beamParams.w / q : 0.0;
    float near = min(first, second);
    float far = max(first, second);

    // The equation also holds for a second cone, above the lamp.
    if (a > 0.0)
        return o.y + d.y * 0.5 * (near + far) < 0.0 ? vec2(max(near, 0.0), far) : vec2(0.0, -1.0);
    // The ray is steeper than the cone's side: it leaves one cone and enters the other.
    return d.y < 0.0 ? vec2(max(far, 0.0), farSide) : vec2(0.0, near);
}

// Ray distance to a plane; the direction says on which side of it the light is.
vec2 clipToPlane(vec2 part, Ray ray, vec3 point, vec3 normal)
{
    float along = dot(ray.direction, normal);
    if (along == 0.0)
        return part;
    float t = dot(point - ray.origin, normal) / along;
    if (along < 0.0)
        part.x = max(part.x, t);
    else if (t > 0.0)
        part.y = min(part.y, t);
    return part;
}

// acos would lose small angles.
float angleBetween(vec3 a, vec3 b)
{
    return atan(length(cross(a, b)), dot(a, b));
}

vec2 cosineAndSine(float angle)
{
    return vec2(cos(angle), sin(angle));
}

vec4 goboAt(vec3 place)
{
    float far = sqrt(clamp(place.z, 0.0, 1.0));
    float v = mix(beamAspectRatio * (place.y - 0.5) + 0.5, place.y, far);
    return textureLod(goboTex, vec2(place.x, v), 0.0);
}

void main()
{
    vec3 toSide = worldPos - cameraPos.xyz;
    float farSide = length(toSide);
    Ray ray;
    ray.worldDirection = toSide / farSide;
    ray.direction = mat3(beamRot) * ray.worldDirection;
    ray.origin = beamCamera.xyz;

    vec2 part = throughCone(ray, farSide);
    if (part.y < part.x || part.x > farSide)
        discard;

    if (ray.direction.y >= 0.0)
        part.x = max(part.x, (-beamParams.y - ray.origin.y) / ray.direction.y);
    vec3 surface = textureLod(coordinateTex, gl_FragCoord.xy * viewPortFactor.xy, 0.0).xyz;
    part.y = min(part.y, min(farSide, distance(surface, cameraPos.xyz)));

#ifndef HAS_SHADOWS
    part = clipToPlane(part, ray, clipPosA.xyz, clipNormalA.xyz);
    part = clipToPlane(part, ray, clipPosB.xyz, vec3(clipPosA.w, clipPosB.w, clipNormalA.w));
#endif
    if (part.y - part.x <= 0.0)
        discard;
#ifndef HAS_SHADOWS
    vec4 entry = vec4(cameraPos.xyz + part.x * ray.worldDirection, 1.0);
    if (dot(entry, clipPlaneA) < 0.0 || dot(entry, clipPlaneB) < 0.0)
        discard;
#endif

    float noise = textureLod(noiseTex, vec3(gl_FragCoord.xy / NOISE_SIZE, cameraPos.w), 0.0).r;
    float jitter = NOISE_FACTOR * noise + NOISE_CONSTANT;

    // Steps of equal angles at the lamp: close to it, where the light changes fastest, they are short.
    vec3 entryPoint = ray.origin + part.x * ray.direction;
    vec3 exitPoint = ray.origin + part.y * ray.direction;
    float exitToLamp = length(exitPoint);
    float lampAngle = angleBetween(entryPoint, exitPoint);
    float entryAngle = angleBetween(ray.direction, -entryPoint);

    // Both angles are kept as cosine and sine and turned step by step, which spares two sines a step.
    int steps = int(viewPortFactor.z);
    vec2 oneStep = cosineAndSine(lampAngle / float(steps));
    mat2 turn = mat2(oneStep.x, oneStep.y, -oneStep.y, oneStep.x);
    vec2 toLamp = cosineAndSine(entryAngle); // from the ray, at the end of the step
    vec2 remaining = cosineAndSine(lampAngle);
    vec4 projectedCamera = textureProjMatrix * vec4(cameraPos.xyz, 1.0);
    vec4 projectedRay = textureProjMatrix * vec4(ray.worldDirection, 0.0);

#ifdef HAS_SHADOWS
    vec2 halfTexel = 0.5 / vec2(textureSize(shadowTex, 0));
    vec2 firstTexel = shadowTile.xy + halfTexel;
    vec2 lastTexel = shadowTile.xy + shadowTile.zw - halfTexel;
#endif

    vec4 sum = vec4(0.0);
    float stepStart = part.x;
    for (int i = 1; i <= steps; i++) {
        toLamp = turn * toLamp;
        remaining = remaining * turn; // backwards
        float stepEnd = part.y;
        if (i < steps && abs(toLamp.y) > 0.000001)
            stepEnd -= exitToLamp * remaining.y / toLamp.y;

        float weight = (stepEnd - stepStart) * (DIRECTION_CONSTANT + DIRECTION_FACTOR * toLamp.x)
                       * ((MAX_DISTANCE - stepEnd) / MAX_DISTANCE);
        float t = mix(stepStart, stepEnd, jitter);
        stepStart = stepEnd;

        vec4 projected = projectedCamera + t * projectedRay;
        vec3 place = projected.xyz / projected.w;
#ifdef HAS_SHADOWS
        vec2 inMap = clamp(shadowTile.xy + place.xy * shadowTile.zw, firstTexel, lastTexel);
        float lit = textureLod(shadowTex, vec3(inMap, place.z), 0.0);
        if (lit <= 0.001)
            continue;
        weight *= lit;
#endif
        vec4 gobo = goboAt(place);
        sum += vec4(gobo.rgb, 1.0) * gobo.a * (1.0 - sqrt(max(0.0, place.z))) * weight / 3.0;
    }

    if (sum.w < 0.0000001)
        discard;
    light = vec4(colour.rgb * sum.rgb * nearPlanePos.w, 1.0);
}
