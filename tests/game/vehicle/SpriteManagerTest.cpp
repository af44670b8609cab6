/*
 * Checks that a picture in the data folder replaces the built-in one, and that a change to it is
 * noticed only after the vehicle is marked dirty.
 */
#include <gtest/gtest.h>

#include "engine/render/Sprite.h"
#include "engine/render/Texture.h"
#include "engine/scene/World.h"
#include "game/vehicle/SpriteManager.h"
#include "platform/TestPhone.h"

TEST(SpriteManager, PicturesInTheDataFolderWin) {
    using Size = SpriteManager::ImageSizeType;
    TestPhone phone;
    World world;
    SpriteManager& sprites = Object::Create("Game").Add<SpriteManager>();
    const auto width = [&] { return sprites.GetVehicleTexture("Monster", 1, Size::Standard)->Width(); };
    const int builtIn = width();
    // Three pixels wide, so its width tells it apart from the built-in picture.
    const auto png = Texture(3, 2).ToPng();
    const std::string_view bytes(reinterpret_cast<const char*>(png.data()), png.size());

    phone.Write("Vehicles/Monster_Big.png", bytes);
    EXPECT_EQ(width(), 3);
    phone.Write("Vehicles/Monster_Big.png", "torn");
    EXPECT_EQ(width(), 3);  // kept until somebody says that it changed
    sprites.SetVehicleTexturesDirty("Monster");
    // The torn file is read now, can't be decoded, and the built-in picture returns.
    EXPECT_EQ(width(), builtIn);

    EXPECT_EQ(sprites.GetVehicleSprite("Monster", 2, Size::Thumbnail)->m_name, "Monster2_Thumb");
    EXPECT_FALSE(sprites.GetVehicleSprite("Hovercraft", 0, Size::Thumbnail));
}
