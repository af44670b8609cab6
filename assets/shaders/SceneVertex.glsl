// The vertex stage of things in the world. A shader that bends its mesh has a
// vertex section of its own: include this and call Stand with the bent place.
#include "Frame"
layout(location = 0) in vec3 aPlace;
layout(location = 1) in vec3 aNormal;
layout(location = 2) in vec4 aPaint;
layout(location = 3) in vec2 aUv;
layout(location = 4) in vec2 aUv2;
layout(location = 5) in vec4 aToWorld0;
layout(location = 6) in vec4 aToWorld1;
layout(location = 7) in vec4 aToWorld2;

out vec3 vPlace, vNormal;
out vec4 vPaint;
out vec2 vUv;
out float vDepth;  // metres in front of the camera

void Stand(vec3 place, vec3 normal) {
    vec4 at = vec4(place, 1.0);
    vPlace = vec3(dot(aToWorld0, at), dot(aToWorld1, at), dot(aToWorld2, at));
    vNormal = vec3(dot(aToWorld0.xyz, normal), dot(aToWorld1.xyz, normal), dot(aToWorld2.xyz, normal));
    vPaint = aPaint;
    vUv = aUv;
    gl_Position = uToClip * vec4(vPlace, 1.0);
    vDepth = -(uToCamera[0].z * vPlace.x + uToCamera[1].z * vPlace.y + uToCamera[2].z * vPlace.z + uToCamera[3].z);
}
