#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/base/Types.h"

// 32 layers, by number and by name, read from assets/data/layers.json. Who is
// drawn by which camera is the camera's business.
constexpr int k_layerCount = 32;

const std::string& LayerName(int layer);  // empty when it has none
int LayerNumber(std::string_view name);   // -1 when there is none

using LayerMask = uint32_t;
constexpr LayerMask k_allLayers = ~LayerMask(0);
constexpr LayerMask LayerBit(int layer) { return LayerMask(1) << layer; }

// Numbers start again at 32; a name that no layer has is -1, and so the last one.
constexpr bool Contains(LayerMask layers, int layer) { return layers & LayerBit(layer & (k_layerCount - 1)); }
inline bool Contains(LayerMask layers, std::string_view name) { return Contains(layers, LayerNumber(name)); }

LayerMask LayersMetBy(int layer);  // whose colliders its own ones touch

// A field that names layers. In a template: "Player Near, Player Far"; "All"; empty for none.
struct LayerSet {
    LayerMask mask = k_allLayers;
    bool Has(int layer) const { return Contains(mask, layer); }
};

template <>
struct TextForm<LayerSet> {
    static std::string Format(LayerSet layers);
    static LayerSet Parse(std::string_view text);
};
