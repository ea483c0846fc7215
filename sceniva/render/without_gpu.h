// What differs in a frame that the processor draws, because there is no GPU: what costs most and shows least
// is coarser there. SharedRenderDataGL3 makes its textures of these sizes, and the shaders get the numbers
// written into their texts. Besides, RoomRenderer reads single texels for the haze and lets other threads
// draw between its steps (gl_turn.h).
#pragma once

// Quality of the shadow maps.
struct ShadowQuality {
    int timesSmaller; // than the longer side of the frame
    int depthBytes;
    int reach; // texels to each side that soften a shadow

    // The step between two neighbouring depth values. Depths that differ by less are taken for the same
    // place.
    constexpr double depthStep() const { return 1 / double((1ull << 8 * depthBytes) - 1); }
};
inline constexpr ShadowQuality FINE_SHADOW_MAPS{2, 4, 2};
// Without a GPU, unless the user has chosen hard shadows or fine beams.
inline constexpr ShadowQuality COARSE_SHADOW_MAPS{4, 2, 1};

// Size of the haze's texture, as a part of the frame's, unless the user has chosen another one.
inline constexpr float COARSE_HAZE_SCALE = 0.5f;
