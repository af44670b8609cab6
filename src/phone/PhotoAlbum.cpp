/*
 * Simulates the phone's album: a save copies the picture into the phone's photos folder and logs
 * it.
 */
#include "phone/PhotoAlbum.h"

#include <filesystem>

#include "engine/base/Files.h"
#include "engine/device/HostInfo.h"
#include "phone/Phone.h"

namespace {

class SimulatedPhotoAlbum final : public PhotoAlbum {
public:
    explicit SimulatedPhotoAlbum(Phone& phone) : m_phone(phone) {}
    void Save(const std::string& file, const std::string& title) override {
        const std::string copy = TheHost().phoneFolder + "/photos/" + std::filesystem::path(file).filename().string();
        // A file that can't be read gives no copy, yet the log still names where it would be.
        if (const auto picture = ReadFile(file)) WriteFile(copy, *picture);
        m_phone.Log("PhotoAlbum", {{"file", copy}, {"title", title}});
    }

private:
    Phone& m_phone;
};

PHONE_SERVICE(PhotoAlbum, SimulatedPhotoAlbum)

}  // namespace
