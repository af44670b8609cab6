/*
 * Finds sprites by name and turns them into pieces of textures. A service of the world reads the
 * atlas lists up front and remembers where each name lies; Sprite::Find then loads the atlas on
 * first use and keeps the result. A name that no list holds is tried as a picture of its own.
 * Parse goes the same way for fields written as text, but throws when nothing is found.
 */
#include "engine/render/Sprite.h"

#include <map>

#include "engine/base/Json.h"
#include "engine/scene/World.h"

namespace {

struct AtlasRow {
    std::string m_name;
    Vec4 m_at{0};
    Vec4 m_border{0};
    FIELDS(m_name, m_at, m_border)
};
struct AtlasList {
    float m_pixelsPerUnit = 1;
    std::vector<AtlasRow> m_sprites;
    FIELDS(m_pixelsPerUnit, m_sprites)
};

// The sprites of one world. The lists are read at once, pictures when a sprite of theirs is wanted.
class Sprites {
public:
    explicit Sprites(World&) {
        for (const std::string& file : AllAssetFiles(".json", "pictures/")) {
            AtlasList list;
            try {
                ReadContentJson(TypeOf<AtlasList>(), &list, ReadText(file), file);
            } catch (const std::exception& error) {
                // One list that can't be read doesn't stop the others.
                LogError(error.what());
            }
            for (const AtlasRow& row : list.m_sprites) {
                // When two lists hold the same name, the one read later wins.
                m_places[row.m_name] = {AssetName(file), row, list.m_pixelsPerUnit};
            }
        }
    }

    std::shared_ptr<Sprite> Find(std::string_view name) {
        const auto known = m_made.find(name);
        if (known != m_made.end()) return known->second;
        std::shared_ptr<Sprite> made;
        if (const auto place = m_places.find(name); place == m_places.end()) {
            made = Sprite::Whole(LoadResource<Texture>(name));
            if (made) made->m_name = name;
        } else if (auto texture = LoadResource<Texture>(place->second.atlas)) {
            const AtlasRow& row = place->second.row;
            // Clamping holds for the whole atlas, so a sprite at its edge doesn't blend with the
            // opposite side.
            texture->SetWrap(TextureWrap::Clamp);
            made = std::make_shared<Sprite>(Sprite{row.m_name,
                                                   texture,
                                                   {row.m_at.x, row.m_at.y, row.m_at.z, row.m_at.w},
                                                   row.m_border,
                                                   Vec2(0.5f),
                                                   place->second.pixelsPerUnit});
        }
        // A failed search is kept as null too, so a missing name is looked for only once.
        return m_made[std::string(name)] = made;
    }
    bool Has(std::string_view name) const {
        return m_places.contains(name) || !FindAssetFile(name, ResourceKind<Texture>::k_extensions).empty();
    }

private:
    struct Place {
        std::string atlas;
        AtlasRow row;
        float pixelsPerUnit;
    };
    std::map<std::string, Place, std::less<>> m_places;
    std::map<std::string, std::shared_ptr<Sprite>, std::less<>> m_made;
};

}  // namespace

Rect Sprite::Uv() const {
    const Vec2 size(m_texture->Width(), m_texture->Height());
    // An area from 64 to 128 in an atlas 256 pixels wide gives u from 0.25 to 0.5.
    return Rect::Between(m_area.Min() / size, m_area.Max() / size);
}

std::shared_ptr<Sprite> Sprite::Find(std::string_view name) { return World::Current().Service<Sprites>().Find(name); }
bool Sprite::Exists(std::string_view name) { return World::Current().Service<Sprites>().Has(name); }

std::shared_ptr<Sprite> Sprite::Whole(std::shared_ptr<Texture> texture) {
    if (!texture) return nullptr;
    // Size and name are taken before the texture is moved into the sprite.
    const Rect area{0, 0, static_cast<float>(texture->Width()), static_cast<float>(texture->Height())};
    const std::string name = texture->GetName();
    return std::make_shared<Sprite>(Sprite{name, std::move(texture), area, Vec4(0), Vec2(0.5f), 1});
}

std::shared_ptr<Sprite> TextForm<std::shared_ptr<Sprite>>::Parse(std::string_view name) {
    // An empty name is a field without a sprite, as Format writes it, and no error.
    if (name.empty()) return nullptr;
    auto sprite = Sprite::Find(name);
    if (!sprite) throw TypeError("no picture '" + std::string(name) + "'");
    return sprite;
}
