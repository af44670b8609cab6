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
