#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "engine/base/Types.h"

// 32 layers, by number and by name. Who meets whom is the physics' business,
// who is drawn by which camera is the camera's.
constexpr int k_layerCount = 32;

void SetLayerNames(std::array<std::string, k_layerCount> names);
const std::string& LayerName(int layer);
int LayerNumber(std::string_view name);  // -1 when there is none

using LayerMask = uint32_t;
constexpr LayerMask k_allLayers = ~LayerMask(0);
constexpr LayerMask LayerBit(int layer) { return LayerMask(1) << layer; }

// A field that names layers. In a template: "Player Near, Player Far"; "All"; empty for none.
struct LayerSet {
    LayerMask mask = k_allLayers;
    bool Has(int layer) const { return mask & LayerBit(layer); }
};

template <>
struct TextForm<LayerSet> {
    static std::string Format(LayerSet layers);
    static LayerSet Parse(std::string_view text);
};
