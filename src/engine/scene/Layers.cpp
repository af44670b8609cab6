/*
 * Turns the layer file into one table of names and masks, and answers questions about layers from
 * it. The table is read when first asked for and stays unchanged from then on. The same search for
 * names serves the file's own entries and the layer fields of templates, so both are written alike
 * and fail alike.
 */
#include "engine/scene/Layers.h"

#include <algorithm>
#include <array>
#include <cassert>

#include "engine/base/Json.h"
#include "engine/base/OrderedMap.h"
#include "engine/scene/Resources.h"

namespace {

struct LayerFile {
    OrderedMap<std::string, int> m_numbers;
    OrderedMap<std::string, std::string> m_meets;
    FIELDS(m_numbers, m_meets)
};

struct LayerTable {
    // Number 0 has this name unless the file gives it another. The masks start empty: a layer that
    // no entry mentions meets nothing.
    std::array<std::string, k_layerCount> names{"Default"};
    std::array<LayerMask, k_layerCount> meets{};

    int Find(std::string_view name) const {
        const auto found = std::ranges::find(names, name);
        // Layers without a name hold empty strings, so an empty name would otherwise find the
        // first of those.
        return name.empty() || found == names.end() ? -1 : static_cast<int>(found - names.begin());
    }

    // "A, B" gives the bits of A and B. Spaces are dropped before a name, not after it. A comma at
    // the end is allowed, but "A,,B" throws, for its middle name is empty.
    LayerMask FindAll(std::string_view text) const {
        if (text == "All") return k_allLayers;
        LayerMask mask = 0;
        while (!text.empty()) {
            const size_t comma = std::min(text.find(','), text.size());
            std::string_view name = text.substr(0, comma);
            text.remove_prefix(std::min(comma + 1, text.size()));
            name.remove_prefix(std::min(name.find_first_not_of(' '), name.size()));
            const int layer = Find(name);
            if (layer < 0) throw TypeError("there is no layer '" + std::string(name) + "'");
            mask |= LayerBit(layer);
        }
        return mask;
    }
};

LayerTable ReadTable() {
    LayerTable table;
    const std::string path = FindAssetFile("data/layers", ".json");
    if (path.empty()) {  // a program without assets: all meet
        table.meets.fill(k_allLayers);
        return table;
    }
    const std::string text = ReadText(path);
    LayerFile file;
    ReadContentJson(TypeOf<LayerFile>(), &file, text, path);
    // Names come first, since the second loop looks them up.
    WithLines(text, path, [&] {
        for (const auto& [name, number] : file.m_numbers) {
            if (number < 0 || number >= k_layerCount) throw TypeError("numbers." + name, "needs a number from 0 to 31");
            table.names[static_cast<size_t>(number)] = name;
        }
        for (const auto& [name, others] : file.m_meets) {
            LayerMask own = 0, met = 0;
            Within("meets." + name, [&] { own = table.FindAll(name), met = table.FindAll(others); });
            // Meeting is mutual: "A": "B, C" gives A the bits of B and C, and gives B and C that
            // of A. Entries add up, so their order doesn't matter.
            for (int layer = 0; layer < k_layerCount; ++layer) {
                if (own & LayerBit(layer)) table.meets[static_cast<size_t>(layer)] |= met;
                if (met & LayerBit(layer)) table.meets[static_cast<size_t>(layer)] |= own;
            }
        }
    });
    return table;
}

const LayerTable& Table() {
    // If reading throws, the table stays unmade and the next call tries again.
    static const LayerTable table = ReadTable();
    return table;
}

}  // namespace

const std::string& LayerName(int layer) {
    assert(layer >= 0 && layer < k_layerCount);
    return Table().names[static_cast<size_t>(layer)];
}

int LayerNumber(std::string_view name) { return Table().Find(name); }

LayerMask LayersMetBy(int layer) {
    assert(layer >= 0 && layer < k_layerCount);
    return Table().meets[static_cast<size_t>(layer)];
}

std::string TextForm<LayerSet>::Format(LayerSet layers) {
    if (layers.mask == k_allLayers) return "All";
    std::string text;
    for (int layer = 0; layer < k_layerCount; ++layer) {
        // Layers without a name are left out, as Parse could not find them again.
        if (layers.Has(layer) && !LayerName(layer).empty()) text += (text.empty() ? "" : ", ") + LayerName(layer);
    }
    return text;
}

LayerSet TextForm<LayerSet>::Parse(std::string_view text) { return {Table().FindAll(text)}; }
