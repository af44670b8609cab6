#include "engine/scene/Layers.h"

#include <algorithm>
#include <cassert>

namespace {
std::array<std::string, k_layerCount>& Names() {
    static std::array<std::string, k_layerCount> names{"Default"};
    return names;
}
}  // namespace

void SetLayerNames(std::array<std::string, k_layerCount> names) { Names() = std::move(names); }

const std::string& LayerName(int layer) {
    assert(layer >= 0 && layer < k_layerCount);
    return Names()[static_cast<size_t>(layer)];
}

int LayerNumber(std::string_view name) {
    const auto found = std::ranges::find(Names(), name);
    return name.empty() || found == Names().end() ? -1 : static_cast<int>(found - Names().begin());
}

std::string TextForm<LayerSet>::Format(LayerSet layers) {
    if (layers.mask == k_allLayers) return "All";
    std::string text;
    for (int layer = 0; layer < k_layerCount; ++layer) {
        if (layers.Has(layer)) text += (text.empty() ? "" : ", ") + LayerName(layer);
    }
    return text;
}

LayerSet TextForm<LayerSet>::Parse(std::string_view text) {
    if (text == "All") return {};
    LayerSet layers{0};
    while (!text.empty()) {
        const size_t comma = std::min(text.find(','), text.size());
        std::string_view name = text.substr(0, comma);
        text.remove_prefix(std::min(comma + 1, text.size()));
        while (name.starts_with(' ')) name.remove_prefix(1);
        while (name.ends_with(' ')) name.remove_suffix(1);
        const int layer = LayerNumber(name);
        if (layer < 0) throw TypeError("no layer '" + std::string(name) + "'");
        layers.mask |= LayerBit(layer);
    }
    return layers;
}
