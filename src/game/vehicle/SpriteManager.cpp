/*
 * Finds vehicle pictures by name, as PNG files in the data folder or as built-in resources, and
 * wraps them in sprites on request. Big pictures go through GetTexture and its cache m_dict,
 * thumbnails straight to ResourceManager. The suffix in a cached texture's own name decides
 * whether it may be used again, so marking one dirty is no more than renaming it.
 */
#include "game/vehicle/SpriteManager.h"

#include <filesystem>
#include <span>

#include "engine/base/Files.h"
#include "engine/render/Sprite.h"
#include "engine/render/Texture.h"
#include "foundation/ResourceManager.h"
#include "game/shell/Game.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(SpriteManager)

std::string SpriteManager::GetVehicleResourceName(const std::string& vehicleName, int prestigeLevel,
                                                  ImageSizeType sizeType) {
    switch (sizeType) {
        // The big picture is shared by all prestige levels, so prestigeLevel has no effect here.
        case ImageSizeType::Standard: return vehicleName + "_Big";
        case ImageSizeType::Thumbnail:
            return vehicleName + (prestigeLevel > 0 ? std::to_string(prestigeLevel) : "") + "_Thumb";
    }
    return {};
}

std::shared_ptr<Sprite> SpriteManager::GetVehicleSprite(const std::string& vehicleName, int prestigeLevel,
                                                        ImageSizeType sizeType) {
    auto sprite = Sprite::Whole(GetVehicleTexture(vehicleName, prestigeLevel, sizeType));
    if (!sprite) return nullptr;
    sprite->m_name = GetVehicleResourceName(vehicleName, prestigeLevel, sizeType);
    // A picture 200 pixels wide thus spans 2 units.
    sprite->m_pixelsPerUnit = 100;
    return sprite;
}

std::shared_ptr<Texture> SpriteManager::GetVehicleTexture(const std::string& vehicleName, int prestigeLevel,
                                                          ImageSizeType sizeType) {
    const std::string name = GetVehicleResourceName(vehicleName, prestigeLevel, sizeType);
    if (sizeType != ImageSizeType::Thumbnail) return GetTexture(name, k_vehicleFolder);
    auto texture = ResourceManager::LoadResource<Texture>(name, true);
    if (texture) texture->SetName(name + " (Resource)");
    return texture;
}

std::shared_ptr<Texture> SpriteManager::GetTexture(const std::string& resourceName, const std::string& dataFolderName) {
    if (resourceName.empty()) return nullptr;
    // The reference points into the map, so the assignments below fill the entry directly. Folders
    // are not part of the key, so a resource name has to be unique across them.
    std::shared_ptr<Texture>& cached = m_dict[resourceName];
    const std::string fromData = resourceName + " (Data)", fromResource = resourceName + " (Resource)";

    const std::string file = Game::DataPath() + dataFolderName + "/" + resourceName + ".png";
    std::error_code ignored;
    // With an error code the call does not throw; a path that cannot be examined counts as no
    // file.
    if (std::filesystem::exists(file, ignored)) {
        // A texture cached from the resources fails this test, so a file that turns up later
        // replaces it.
        if (cached && cached->GetName() == fromData) return cached;
        const std::string png = ReadFile(file).value_or("");
        auto read = std::make_shared<Texture>(2, 2);
        if (read->LoadImage(std::as_bytes(std::span(png)))) {
            read->SetName(fromData);
            return cached = read;
        }
        VorlaLoggingController::LogWarning("'" + file + "' is no picture; the built-in one takes its place");
    }
    // Without a usable file, a texture once read from the data folder no longer matches and gives
    // way to the built-in one.
    if (cached && cached->GetName() == fromResource) return cached;
    cached = ResourceManager::LoadResource<Texture>(resourceName);
    if (cached) cached->SetName(fromResource);
    return cached;
}

void SpriteManager::SetVehicleTexturesDirty(const std::string& vehicleName) {
    for (const ImageSizeType size : {ImageSizeType::Standard, ImageSizeType::Thumbnail}) {
        for (int prestige = 0; prestige <= 2; ++prestige)
            SetTextureDirty(GetVehicleResourceName(vehicleName, prestige, size));
    }
}

void SpriteManager::SetTextureDirty(const std::string& resourceName) {
    const auto cached = m_dict.find(resourceName);
    // The entry stays, and whoever holds the texture keeps it; only the next GetTexture finds no
    // matching suffix and loads again.
    if (cached != m_dict.end() && cached->second) cached->second->SetName(resourceName + " (Dirty)");
}
