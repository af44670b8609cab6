#pragma once

#include <map>
#include <memory>
#include <string>

#include "engine/scene/Component.h"

class Texture;
struct Sprite;

// Pictures of the trucks for the menus: `Game::SpriteManager()`. A big picture
// may also lie as a PNG file in the data folder's "Vehicles", where a newer one
// can be put; it wins over the built-in one.
class SpriteManager : public Component {
public:
    MEMBER_ENUM(ImageSizeType, Standard, Thumbnail)
    static constexpr const char* k_vehicleFolder = "Vehicles";

    std::shared_ptr<Sprite> GetVehicleSprite(const std::string& vehicleName, int prestigeLevel, ImageSizeType sizeType);
    std::shared_ptr<Texture> GetVehicleTexture(const std::string& vehicleName, int prestigeLevel,
                                               ImageSizeType sizeType);
    std::shared_ptr<Texture> GetTexture(const std::string& resourceName, const std::string& dataFolderName);
    // "Monster2_Thumb" or "Monster_Big"; empty for any other size.
    static std::string GetVehicleResourceName(const std::string& vehicleName, int prestigeLevel,
                                              ImageSizeType sizeType);

    // The next request reads the files again.
    void SetVehicleTexturesDirty(const std::string& vehicleName);
    void SetTextureDirty(const std::string& resourceName);

private:
    // By resource name. A texture's own name tells where it came from: the
    // resource name with " (Data)", " (Resource)" or " (Dirty)" behind it.
    std::map<std::string, std::shared_ptr<Texture>> m_dict;
};
